#include "tests/storm/person.h"

#include <algorithm>
#include <chrono>

#include "wyl/icameradevice.h"
#include "wyl/resultcode.h"

// What a person does in the calm after a storm.

namespace wyltest {
namespace {

using namespace std::chrono_literals;
using qelv::wyl::Camera;
using qelv::wyl::IMAudio;
using qelv::wyl::IMScreen;
using qelv::wyl::IMUserManager;
using qelv::wyl::IMVideo;
using qelv::wyl::ScreenWindow;
using qelv::wyl::User;

constexpr auto kLongestWayBack = 60s;
constexpr auto kLongestWait = 60s;  // For pictures.

std::string listOf(const std::set<std::string>& names) {
  std::string list;
  for (const std::string& name : names) list += " " + name;
  return list;
}

std::string listOf(const Person::Videos& devices) {
  std::string list;
  for (const auto& [owner, device] : devices) list.append(" ").append(owner).append("/").append(device);
  return list;
}

}  // namespace

void Person::enter() {
  const auto end = std::chrono::steady_clock::now() + kLongestWayBack;
  std::unique_lock lock(lock_);
  while (place_ != Place::inside || !room_.load()->isWorking()) {
    if (place_ == Place::outside || place_ == Place::lost) {
      lock.unlock();
      leave(dice_);
      if (const int result = join(dice_)) story_.fault(userId(), "cannot join: " + std::to_string(result));
      lock.lock();
    }
    news_.wait_for(lock, 100ms);
    if (std::chrono::steady_clock::now() > end) story_.fault(userId(), "does not get back into the room");
  }
}

Person::Videos Person::videos() {
  Videos found;
  std::vector<Camera> cameras;
  IMVideo::getVideo(room_)->getPublishedCameras(cameras);
  for (const Camera& camera : cameras) found.emplace(IMVideo::getVideo(room_)->getOwnerId(camera.id), camera.id);
  std::vector<ScreenWindow> screens;
  IMScreen::getScreen(room_)->getPublishedScreens(screens);
  for (const ScreenWindow& screen : screens)
    found.emplace(IMScreen::getScreen(room_)->getOwnerId(screen.id), screen.id);
  return found;
}

std::map<std::string, std::vector<std::string>> Person::drawings() {
  std::map<std::string, std::vector<std::string>> found;
  std::vector<qelv::wyl::Whiteboard> boards;
  qelv::wyl::IMWhiteboard::getWhiteboard(room_)->getBoardList(boards);
  for (const qelv::wyl::Whiteboard& board : boards) {
    std::vector<std::string> drawn;
    pen().getAnnotationList(board.boardId, drawn);
    for (const std::string& json : drawn) found[board.boardId].push_back(annotationIdOf(json));
  }
  return found;
}

void Person::show() {
  const auto end = std::chrono::steady_clock::now() + kLongestWait;
  const auto publish = [&](Idea idea, const auto& isThere) {
    while (!isThere()) {
      if (std::chrono::steady_clock::now() > end) story_.fault(userId(), std::string("cannot ") + idea.name);
      (this->*idea.act)(dice_);
      std::this_thread::sleep_for(100ms);
    }
  };
  publish({"publishCamera", &Person::publishCamera, 1}, [this] {
    std::vector<Camera> own;
    IMVideo::getVideo(room_)->getCameraDevice()->getLocalCameras(own);
    return std::any_of(own.begin(), own.end(),
                       [this](const Camera& camera) { return IMVideo::getVideo(room_)->isCameraPublished(camera.id); });
  });
  publish({"shareScreen", &Person::shareScreen, 1}, [this] {
    std::vector<ScreenWindow> shared;
    IMScreen::getScreen(room_)->getPublishedScreens(shared);
    return std::any_of(shared.begin(), shared.end(), [this](const ScreenWindow& screen) {
      return IMScreen::getScreen(room_)->isSelfDevice(screen.id);
    });
  });
}

void Person::seeAll() {
  const auto see = [&](auto& module, const std::string& id, const auto& isWatched, const char* watch,
                       const char* lookAway) {
    if (module.isSelfDevice(id)) return;
    const auto end = std::chrono::steady_clock::now() + kLongestWait;
    bool isAttached = false;
    for (View view; !view.hasPicture(); std::this_thread::sleep_for(50ms)) {
      if (std::chrono::steady_clock::now() > end) story_.fault(userId(), "has no picture of " + id);
      // On a crowded machine connections get lost in the calm, too, and the room refuses meanwhile.
      if (!isAttached) isAttached = module.attachRender(id, &view) == WYL_Success;
      if (!isWatched(id)) expectResult(watch, [&] { return module.subscribe(id); });
    }
    expectResult(lookAway, [&] { return module.unsubscribe(id); });  // One after the other is work enough.
  };
  IMVideo& video = *IMVideo::getVideo(room_);
  std::vector<Camera> cameras;
  video.getPublishedCameras(cameras);
  const auto isCameraWatched = [&](const std::string& id) { return video.isCameraSubscribed(id); };
  for (const Camera& camera : cameras) see(video, camera.id, isCameraWatched, "watch", "lookAway");
  IMScreen& screen = *IMScreen::getScreen(room_);
  std::vector<ScreenWindow> screens;
  screen.getPublishedScreens(screens);
  const auto isScreenWatched = [&](const std::string& id) { return screen.isScreenSubscribed(id); };
  for (const ScreenWindow& shared : screens) {
    see(screen, shared.id, isScreenWatched, "watchScreen", "lookAwayFromScreen");
  }
}

std::string Person::misses(const Truth& truth) {
  if (!truth.users.contains(userId())) return "is not in the room";
  uint32_t count = 100;
  std::vector<User> found;
  IMUserManager::getUserManager(room_)->getParticipants(0, count, found);
  std::set<std::string> seen;
  for (const User& user : found) seen.insert(user.userId);
  std::set<std::string> others = truth.users;
  others.erase(userId());
  if (seen != others) return "the others are" + listOf(others) + ", and it sees" + listOf(seen);

  std::vector<std::string> heard;
  IMAudio::getAudio(room_)->getPubAudioUsers(heard);
  IMAudio::getAudio(room_)->getSubAudioUsers(heard);
  const std::set<std::string> speakers(heard.begin(), heard.end());
  if (speakers != truth.speakers) return "speaking are" + listOf(truth.speakers) + ", and heard" + listOf(speakers);

  Videos published = truth.videos, known = videos();
  // The room may know an own camera by the id of another one, from which it has taken over.
  const auto isOwn = [this](const auto& video) { return video.first == userId(); };
  if (std::erase_if(published, isOwn) != std::erase_if(known, isOwn) || known != published) {
    return "the videos are" + listOf(truth.videos) + ", and it sees" + listOf(videos());
  }

  const std::lock_guard lock(lock_);
  if (present_ != others) return "the others are" + listOf(others) + ", and the callbacks told of" + listOf(present_);
  for (const auto& [what, missing] : expected_) {
    if (missing > 0) return std::to_string(missing) + " results are missing for " + what;
  }
  return "";
}

}  // namespace wyltest
