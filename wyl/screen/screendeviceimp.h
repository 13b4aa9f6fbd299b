#ifndef WYL_SCREEN_SCREENDEVICEIMP_H_
#define WYL_SCREEN_SCREENDEVICEIMP_H_

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "wyl/device.h"
#include "wyl/wylcommon/module/roomservices.h"

namespace rtcimp {

/// What is known of the screens and windows in a room. On "SDKThread".
///
/// It keeps what their owners say of them. How far their videos have come, the room's media know: copies tell it.
class ScreenDeviceImp {
 public:
  using ScreenWindow = qelv::wyl::ScreenWindow;

  explicit ScreenDeviceImp(RoomServices& room) : room_(room) {}

  /// Valid until the next change, and null when there is no such screen.
  const ScreenWindow* find(const std::string& deviceId) const;
  ScreenWindow* find(const std::string& deviceId) {
    return const_cast<ScreenWindow*>(std::as_const(*this).find(deviceId));
  }

  /// Empty when there is no such screen.
  ScreenWindow getScreen(const std::string& deviceId) const;
  std::vector<ScreenWindow> screensOf(const std::string& userId) const;
  std::vector<ScreenWindow> GetPublishedScreens() const;  ///< Of everybody.

  /// Of a known screen, only what its owner may say of it changes.
  void AddScreenDevice(const std::string& userId, const ScreenWindow& screen);

  /// The screens and windows of this machine that are there now. What is shared stays, and so does what is known of a
  /// window.
  void UpdateLocalScreenWnds(std::vector<ScreenWindow> screens);

  void RemoveScreenDevice(const std::string& userId);
  void clear() { screens_.clear(); }

 private:
  ScreenWindow copyOf(const std::string& userId, const ScreenWindow& screen) const;

  RoomServices& room_;
  std::map<std::string, std::vector<ScreenWindow>> screens_;  // By the id of their user.
};

/// Whether the others can see it.
bool isPublished(const qelv::wyl::ScreenWindow& screen);

}  // namespace rtcimp

#endif  // WYL_SCREEN_SCREENDEVICEIMP_H_
