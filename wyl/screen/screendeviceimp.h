#ifndef WYL_SCREEN_SCREENDEVICEIMP_H_
#define WYL_SCREEN_SCREENDEVICEIMP_H_

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "wyl/device.h"
#include "wyl/wylcommon/module/deviceid2userid.h"

namespace rtcimp {

/// What is known of the screens and windows in a room. On "SDKThread".
///
/// What `find` gives is valid until the next change, and null when there is no such screen.
class ScreenDeviceImp {
 public:
  using ScreenWindow = qelv::wyl::ScreenWindow;

  /// Whose screen an id names is known to the whole room.
  explicit ScreenDeviceImp(DeviceId2UserId& owners) : owners_(owners) {}

  const ScreenWindow* find(const std::string& deviceId) const;
  ScreenWindow* find(const std::string& deviceId) {
    return const_cast<ScreenWindow*>(std::as_const(*this).find(deviceId));
  }
  std::vector<ScreenWindow> screensOf(const std::string& userId) const;
  std::vector<ScreenWindow> GetPublishedScreens() const;  ///< Of everybody.

  /// Of a known screen, only what its owner may say of it changes.
  void AddScreenDevice(const std::string& userId, const ScreenWindow& screen);

  /// The windows that are there now. Those with an id that is `shared` stay, and what is known of a window, too.
  void UpdateLocalScreenWnds(const std::string& selfUserId, std::vector<ScreenWindow> screens,
                             const std::vector<std::string>& shared);

  void RemoveScreenDevice(const std::string& userId);
  void clear() { screens_.clear(); }

 private:
  DeviceId2UserId& owners_;
  std::map<std::string, std::vector<ScreenWindow>> screens_;  // By the id of their user.
};

/// Whether the others can see it.
bool isPublished(const qelv::wyl::ScreenWindow& screen);

}  // namespace rtcimp

#endif  // WYL_SCREEN_SCREENDEVICEIMP_H_
