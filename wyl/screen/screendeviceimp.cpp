#include "wyl/screen/screendeviceimp.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "wyl/log/log.h"

namespace rtcimp {

using qelv::wyl::DeviceStatus;
using qelv::wyl::ScreenWindow;

bool isPublished(const ScreenWindow& screen) {
  return screen.status == DeviceStatus::published || screen.status == DeviceStatus::muted;
}

const ScreenWindow* ScreenDeviceImp::find(const std::string& deviceId) const {
  const auto owned = screens_.find(owners_.GetUserId(deviceId));
  if (owned == screens_.end()) return nullptr;
  const auto screen = std::ranges::find(owned->second, deviceId, &ScreenWindow::id);
  return screen == owned->second.end() ? nullptr : &*screen;
}

std::vector<ScreenWindow> ScreenDeviceImp::screensOf(const std::string& userId) const {
  const auto owned = screens_.find(userId);
  return owned == screens_.end() ? std::vector<ScreenWindow>() : owned->second;
}

std::vector<ScreenWindow> ScreenDeviceImp::GetPublishedScreens() const {
  std::vector<ScreenWindow> published;
  for (const auto& [userId, screens] : screens_) {
    std::ranges::copy_if(screens, std::back_inserter(published), isPublished);
  }
  return published;
}

void ScreenDeviceImp::AddScreenDevice(const std::string& userId, const ScreenWindow& screen) {
  if (screen.id.empty()) {
    WYL_LOG_OF(this, ERROR) << "add a screenWnd, but id is empty. userId = " << userId;
    return;
  }
  owners_.AddIdsMap(screen.id, userId);
  ScreenWindow* const known = find(screen.id);
  if (!known) {
    screens_[userId].push_back(screen);
    return;
  }
  known->name = screen.name;
  known->description = screen.description;
  known->level = screen.level;
  if (known->status == DeviceStatus::none) known->status = screen.status;
}

void ScreenDeviceImp::UpdateLocalScreenWnds(const std::string& selfUserId, std::vector<ScreenWindow> screens,
                                            const std::vector<std::string>& shared) {
  std::vector<ScreenWindow>& own = screens_[selfUserId];
  for (const ScreenWindow& known : own) {
    const auto same = std::ranges::find(screens, known.id, &ScreenWindow::id);
    if (same != screens.end()) {
      const std::string title = same->name;
      *same = known;
      same->name = title;
    } else if (std::ranges::find(shared, known.id) != shared.end()) {
      screens.push_back(known);
    }
  }
  for (const ScreenWindow& screen : screens) owners_.AddIdsMap(screen.id, selfUserId);
  own = std::move(screens);
}

void ScreenDeviceImp::RemoveScreenDevice(const std::string& userId) {
  for (const ScreenWindow& screen : screensOf(userId)) owners_.Remove(screen.id);
  screens_.erase(userId);
}

}  // namespace rtcimp
