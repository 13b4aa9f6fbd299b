/*
 * Declares the listener for the screen module of a room. listenTo() is the one public call; the
 * kit reaches the private overrides through the base interface.
 */
#ifndef EXAMPLES_CONSOLE_SCREENCALLBACKS_H_
#define EXAMPLES_CONSOLE_SCREENCALLBACKS_H_

#include <string>

#include "wyl/imscreen.h"

/// Prints every callback about a room's screens.
class ScreenCallbacks final : public qelv::wyl::IMScreen::IListener {
 public:
  // `room` must not be null. The module gets a bare pointer to this object, which therefore has to
  // outlive the room's use of it.
  void listenTo(qelv::wyl::IRoom* room) { qelv::wyl::IMScreen::getScreen(room)->setListener(this); }

 private:
  void onScreenStatusNotify(qelv::wyl::DeviceStatus status, const std::string& deviceId) override;
  void onScreenDataNotify(int level, const std::string& description, const std::string& deviceId) override;
  void onPublishScreenNotify(const qelv::wyl::ScreenWindow& screen) override;
  void onUnpublishScreenNotify(const qelv::wyl::ScreenWindow& screen) override;
  void onSubscribeResult(int result, const std::string& deviceId) override;
  void onUnsubscribeResult(int result, const std::string& deviceId) override;
  void onPublishScreenResult(int result, const std::string& deviceId) override;
  void onUnpublishScreenResult(int result, const std::string& deviceId) override;
};

#endif  // EXAMPLES_CONSOLE_SCREENCALLBACKS_H_
