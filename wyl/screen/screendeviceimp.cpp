#include "wyl/screen/screendeviceimp.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "wyl/log/log.h"
#include "wyl/wylbase/peerconnection/streams/streams.h"

namespace rtcimp {

using qelv::wyl::DeviceStatus;
using qelv::wyl::ScreenWindow;

bool isPublished(const ScreenWindow& screen) { return screen.status == DeviceStatus::published; }

ScreenWindow ScreenDeviceImp::copyOf(const std::string& userId, const ScreenWindow& screen) const {
  const Publications& publications = room_.streams().publications();
  const MediaId media = {.userId = userId, .deviceId = screen.id};
  ScreenWindow copy = screen;
  copy.status = publications.isPublished(media) ? DeviceStatus::published : DeviceStatus::ready;
  const bool isPreview = !isPublished(copy) && room_.streams().localVideo().isPreviewing(media);
  if (!isPreview) copy.publishedQualities = publications.optionsOf(media);  // Nobody has chosen that of a preview.
  return copy;
}

const ScreenWindow* ScreenDeviceImp::find(const std::string& deviceId) const {
  const auto owned = screens_.find(room_.getDeviceId2UserId().GetUserId(deviceId));
  if (owned == screens_.end()) return nullptr;
  const auto screen = std::ranges::find(owned->second, deviceId, &ScreenWindow::id);
  return screen == owned->second.end() ? nullptr : &*screen;
}

ScreenWindow ScreenDeviceImp::getScreen(const std::string& deviceId) const {
  const ScreenWindow* const screen = find(deviceId);
  return screen ? copyOf(room_.getDeviceId2UserId().GetUserId(deviceId), *screen) : ScreenWindow();
}

std::vector<ScreenWindow> ScreenDeviceImp::screensOf(const std::string& userId) const {
  std::vector<ScreenWindow> copies;
  const auto owned = screens_.find(userId);
  if (owned == screens_.end()) return copies;
  for (const ScreenWindow& screen : owned->second) copies.push_back(copyOf(userId, screen));
  return copies;
}

std::vector<ScreenWindow> ScreenDeviceImp::GetPublishedScreens() const {
  std::vector<ScreenWindow> published;
  for (const auto& owned : screens_) {
    std::ranges::copy_if(screensOf(owned.first), std::back_inserter(published), isPublished);
  }
  return published;
}

void ScreenDeviceImp::AddScreenDevice(const std::string& userId, const ScreenWindow& screen) {
  if (screen.id.empty()) {
    WYL_LOG_OF(this, ERROR) << "add a screenWnd, but id is empty. userId = " << userId;
    return;
  }
  room_.getDeviceId2UserId().AddIdsMap(screen.id, userId);
  ScreenWindow* const known = find(screen.id);
  if (!known) {
    screens_[userId].push_back(screen);
    return;
  }
  known->name = screen.name;
  known->description = screen.description;
  known->level = screen.level;
}

void ScreenDeviceImp::UpdateLocalScreenWnds(std::vector<ScreenWindow> screens) {
  const std::string& self = room_.getSelfUser().userId;
  const Publications& publications = room_.streams().publications();
  std::vector<ScreenWindow>& own = screens_[self];
  for (const ScreenWindow& known : own) {
    const MediaId media = {.userId = self, .deviceId = known.id};
    const auto same = std::ranges::find(screens, known.id, &ScreenWindow::id);
    if (same != screens.end()) {
      const std::string title = same->name;
      *same = known;
      same->name = title;
    } else if (publications.isWanted(media) || publications.isPublished(media)) {
      screens.push_back(known);
    }
  }
  for (const ScreenWindow& screen : screens) room_.getDeviceId2UserId().AddIdsMap(screen.id, self);
  own = std::move(screens);
}

void ScreenDeviceImp::RemoveScreenDevice(const std::string& userId) {
  const auto owned = screens_.extract(userId);
  if (owned.empty()) return;
  for (const ScreenWindow& screen : owned.mapped()) room_.getDeviceId2UserId().Remove(screen.id);
}

}  // namespace rtcimp
