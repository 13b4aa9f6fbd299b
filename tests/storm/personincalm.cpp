/*
 * Asks a person what the calm should have brought and often does what is still missing: joins,
 * publishes, unmutes. An empty answer means that all is well; any other says what is not. As
 * actions take effect only later, `Scene::rest` puts the same question through `Story::hold` with
 * some patience. Other functions collect what this person's engine knows, to be compared with the
 * service or with other people. What the person remembers, such as `place_` and `present_`, is
 * read under `lock_`.
 */
#include <algorithm>
#include <chrono>

#include "tests/storm/person.h"
#include "wyl/icameradevice.h"
#include "wyl/imannotationinternal.h"
#include "wyl/imwhiteboard.h"
#include "wyl/resultcode.h"

// What a person does and sees in the calm after a storm.

namespace wyltest {
namespace {

using namespace std::chrono_literals;
using qelv::wyl::Camera;
using qelv::wyl::DeviceStatus;
using qelv::wyl::IMAnnotationInternal;
using qelv::wyl::IMAudio;
using qelv::wyl::IMScreen;
using qelv::wyl::IMUserManager;
using qelv::wyl::IMVideo;
using qelv::wyl::ScreenWindow;
using qelv::wyl::StreamType;
using qelv::wyl::User;
using qelv::wyl::VideoCodec;

bool isPretender(const std::string& userId) { return !isHonest(userId); }

}  // namespace

// Only who is outside or lost leaves and joins anew; who is inside with a room that does not work
// just now is left to come back. Even after `join` the answer is a complaint, as only a later
// question can find him inside.
std::string Person::isInside() {
  std::unique_lock lock(lock_);
  if (place_ == Place::inside && room()->isWorking()) return "";
  if (place_ == Place::outside || place_ == Place::lost) {
    lock.unlock();
    leave();
    join();
  }
  return userId() + " is on the way";
}

// Asks for the first thing that is missing, reports it and leaves the rest to later questions.
// Somebody inside who shows nothing and has no film needs three for microphone, camera and screen,
// so the fourth is the earliest with an empty answer.
std::string Person::isSeenAndHeard() {
  if (const std::string missing = isInside(); !missing.empty()) return missing;
  IMAudio& audio = *IMAudio::getAudio(room());
  if (!audio.isAudioPublished(userId())) {
    expectResult("openMicrophone", [&] { return audio.openMicrophone(); });
    return userId() + " is not heard";
  }
  IMVideo& video = *IMVideo::getVideo(room());
  Camera camera;
  camera.id = ownCameraOf(userId());
  if (!video.isCameraPublished(camera.id)) {
    if (userId() == "user1") {  // Damaged pictures differ from codec to codec.
      camera.publishedQualities.setStreamOptions(StreamType::main, {320, 240, 10}, VideoCodec::vp9);
    }
    expectResult("publishCamera", [&] { return video.publishLocalCamera(camera, camera_.capturer); });
    return userId() + " shows no camera";
  }
  // Published does not mean unmuted: a camera left muted by the storm would keep `seeAll` waiting
  // for its colour.
  video.unmuteLocalCamera(camera.id);
  if (video.isCameraPublished(filmOf(userId()))) {
    expectResult("unpublishCamera", [&] { return video.unpublishLocalCamera(filmOf(userId())); });
    return userId() + " shows a film of which nothing is left";
  }
  IMScreen& screen = *IMScreen::getScreen(room());
  std::vector<ScreenWindow> shared, screens;
  screen.getPublishedScreens(shared);
  if (std::ranges::any_of(shared, [&](const ScreenWindow& each) { return screen.isSelfDevice(each.id); })) return "";
  screen.getScreenWindows(screens);
  if (screens.empty()) return userId() + " has no screen";
  expectResult("shareScreen", [&] { return screen.publishScreen(screens.front()); });
  return userId() + " shows no screen";
}

// Empty when the connection has held, that is, when `lostAt_` is more than `kToSettle` ago. Time
// alone mends this.
std::string Person::losesConnections() {
  const std::lock_guard lock(lock_);
  return Clock::now() - lostAt_ > kToSettle ? "" : userId() + " has just lost its connection";
}

std::string Person::previews() {
  IMVideo& video = *IMVideo::getVideo(room());
  std::vector<Camera> own;
  video.getCameraDevice()->getLocalCameras(own);
  for (const Camera& camera : own) {
    const bool isBoth = video.isCameraPublished(camera.id) && video.isLocalCameraInPreview(camera.id);
    if (isBoth) return userId() + " has a preview of " + camera.id + ", which is published";
  }
  return "";
}

// Makes a board only while the list has none of his, so repeated questions do not pile them up. An
// accepted `makeBoard` is enough, even before the list shows the board.
std::string Person::hasBoard() {
  std::vector<qelv::wyl::Whiteboard> boards;
  qelv::wyl::IMWhiteboard::getWhiteboard(room())->getBoardList(boards);
  const bool isThere =
      std::ranges::any_of(boards, [this](const auto& each) { return each.boardId == boardOf(userId()); });
  if (isThere || makeBoard() == WYL_Success) return "";
  return userId() + " has no whiteboard";
}

// Meant for the time when the service's room has disappeared. The loss must have been noticed
// first, or the drawing would go out over a working connection and prove nothing about drawing
// without one.
std::string Person::canDrawAlone() {
  // The guard lives only as long as this `if`, so `draw` runs without the lock.
  if (const std::lock_guard lock(lock_); place_ != Place::inside) return "";  // It has been given up already.
  if (room()->isWorking()) return userId() + " is still connected";
  return draw(boardOf(userId()), 100) == WYL_Success ? "" : userId() + " cannot draw";
}

// Watches one camera or screen after the other, with up to 60 seconds for its picture. Each list
// is fetched once, so what is published later under a new id is not looked at.
void Person::seeAll(const std::function<std::string()>& areAllReady) {
  const auto see = [&](auto& module, const std::string& id, const auto& isWatched, const char* watch,
                       const char* lookAway) {
    const std::string publisher = module.getOwnerId(id);
    if (module.isSelfDevice(id) || !isHonest(publisher) || id == filmOf(publisher)) return;  // Damaged films end soon.
    View view;
    story_.hold("everybody sees what others show", 60s, [&] {
      // Asked at each try, since a publisher may lose his connection meanwhile, and the question
      // itself makes him join and publish again.
      if (const std::string missing = areAllReady(); !missing.empty()) return missing;
      const std::string owner = module.getOwnerId(id);
      if (owner.empty()) return std::string();  // Has come back under another id.
      module.attachRender(id, &view);           // Again, if its owner has joined once more.
      if (!isWatched(id)) expectResult(watch, [&] { return module.subscribe(id); });
      // A person's own camera must show its owner's colour, so somebody else's picture does not
      // pass; of other cameras and screens any picture will do.
      const bool isSeen = id == ownCameraOf(owner) ? view.shows(colourOf(owner)) : view.hasPicture();
      return isSeen ? std::string() : userId() + " does not see " + id;
    });
    expectResult(lookAway, [&] { return module.unsubscribe(id); });  // One after the other is work enough.
  };
  IMVideo& video = *IMVideo::getVideo(room());
  std::vector<Camera> cameras;
  video.getPublishedCameras(cameras);
  const auto isCameraWatched = [&](const std::string& id) { return video.isCameraSubscribed(id); };
  for (const Camera& camera : cameras) see(video, camera.id, isCameraWatched, "watch", "lookAway");
  IMScreen& screen = *IMScreen::getScreen(room());
  std::vector<ScreenWindow> screens;
  screen.getPublishedScreens(screens);
  const auto isScreenWatched = [&](const std::string& id) { return screen.isScreenSubscribed(id); };
  for (const ScreenWindow& shared : screens) {
    see(screen, shared.id, isScreenWatched, "watchScreen", "lookAwayFromScreen");
  }
}

std::string Person::hasHeard(const std::string& speaker) {
  const std::lock_guard lock(lock_);
  return speaker == userId() || speakers_.contains(speaker) ? "" : userId() + " hears no word of " + speaker;
}

DeviceStatus Person::microphoneOf(const std::string& userId) {
  IMAudio& audio = *IMAudio::getAudio(room());
  return userId == this->userId() ? audio.getMicrophoneStatus() : audio.getRemoteMicrophoneStatus(userId);
}

// Calls only while the status is not the wanted one, as every repeated question comes through here
// again.
void Person::speak(bool isLoud) {
  IMAudio& audio = *IMAudio::getAudio(room());
  if (audio.getMicrophoneStatus() == (isLoud ? DeviceStatus::published : DeviceStatus::muted)) return;
  call(isLoud ? "unmuteMicrophone" : "muteMicrophone",
       [&] { return isLoud ? audio.unmuteMicrophone() : audio.muteMicrophone(); });
}

// If user2 speaks, user0 must see user2 published and hear him, and must see user1 and user3 muted
// and hear neither. The speaker himself has to hear nobody.
std::string Person::hearsOnly(const std::string& speaker) {
  std::vector<std::string> heard;
  IMAudio& audio = *IMAudio::getAudio(room());
  // The storm may have muted the loudspeaker or single voices here, and then silence would say
  // nothing about the others' microphones.
  audio.unmuteSpeaker();
  audio.getSubAudioUsers(heard);
  for (const std::string& other : heard) audio.unmuteAudio(other);
  // The loop below judges only those in `heard` and would not notice that the speaker is absent.
  if (speaker != userId() && std::ranges::find(heard, speaker) == heard.end()) {
    return userId() + " does not listen to " + speaker;
  }
  for (const std::string& other : heard) {
    if (!isHonest(other) || other == userId()) continue;
    // The engine gets the ear's address, so the ear lives in `ears_`, whose elements must stay in
    // place, and not in this call. `isNew` keeps later questions from registering it twice.
    const auto [ear, isNew] = ears_.try_emplace(other);
    if (isNew) audio.registerPCMDataListener(other, &ear->second, /*sampleRate=*/16000, /*channels=*/1);
    const DeviceStatus status = audio.getRemoteMicrophoneStatus(other);
    if (status != (other == speaker ? DeviceStatus::published : DeviceStatus::muted)) {
      return userId() + " sees the microphone of " + other + " as " + toString(status);
    }
    if (ear->second.hears() == (other == speaker)) continue;
    return userId() + (other == speaker ? " does not hear " : " still hears ") + other;
  }
  return "";
}

// `Scene::play` compares this text before and after a siege, so all that nobody else may change
// has to be in it. Pretenders are left out, or their mere coming and going would look like such a
// change.
std::string Person::view() {
  IMUserManager& users = *IMUserManager::getUserManager(room());
  uint32_t count = 100;
  std::vector<User> found = {users.getSelfUser()};
  users.getParticipants(0, count, found);
  std::string view = room()->isWorking() ? "inside" : "outside";
  for (const User& user : found) {
    if (!isHonest(user.userId)) continue;
    const bool isSelf = user.userId == userId();
    IMAudio& audio = *IMAudio::getAudio(room());
    const auto voice = isSelf ? audio.getMicrophoneStatus() : audio.getRemoteMicrophoneStatus(user.userId);
    view += "; " + user.userId + ", voice " + toString(voice);
  }
  return view + ";" + listOf(videos());
}

// Reports the first difference from the service's truth, and at last any between what he was told
// and what the engine answers now. `truth` holds no pretenders, so they are removed on this side
// before comparing.
std::string Person::misses(const Truth& truth) {
  if (!truth.users.contains(userId())) return userId() + " is not in the room";
  uint32_t count = 100;
  std::vector<User> found;
  IMUserManager::getUserManager(room())->getParticipants(0, count, found);
  std::set<std::string> seen;
  for (const User& user : found) seen.insert(user.userId);
  std::erase_if(seen, isPretender);
  std::set<std::string> others = truth.users;
  others.erase(userId());
  if (seen != others) return "beside " + userId() + " are" + listOf(others) + ", and it sees" + listOf(seen);

  std::vector<std::string> heard;
  IMAudio::getAudio(room())->getPubAudioUsers(heard);
  IMAudio::getAudio(room())->getSubAudioUsers(heard);
  std::set<std::string> speakers(heard.begin(), heard.end());
  std::erase_if(speakers, isPretender);
  if (speakers != truth.speakers) {
    return "speaking are" + listOf(truth.speakers) + ", and " + userId() + " hears" + listOf(speakers);
  }

  if (videos() != truth.videos) {
    return "the videos are" + listOf(truth.videos) + ", and " + userId() + " sees" + listOf(videos());
  }

  std::map<std::string, DeviceStatus> microphones;
  // Asked before the lock is taken: with it held, a callback that waits for it could keep the
  // engine from answering.
  for (const std::string& user : truth.users) microphones[user] = microphoneOf(user);
  const std::lock_guard lock(lock_);
  std::set<std::string> told = present_;
  std::erase_if(told, isPretender);
  if (told != others) return "beside " + userId() + " are" + listOf(others) + ", and it was told of" + listOf(told);
  for (const auto& [user, status] : microphones) {
    // For a microphone that he was never told of, `[]` puts in a value-initialized status, which
    // is then compared like any other.
    if (microphones_[user] == status) continue;
    return "the microphone of " + user + " is " + toString(status) + ", and " + userId() + " was told that it is " +
           toString(microphones_[user]);
  }
  return "";
}

std::string Person::awaits() {
  const std::lock_guard lock(lock_);
  for (const auto& [what, missing] : expected_) {
    if (missing > 0) return userId() + " waits for " + std::to_string(missing) + " of " + what;
  }
  return "";
}

// One camera and one screen of the same owner make 2. `Scene::truth` counts in the same way, so
// `misses` can compare the two directly.
Videos Person::videos() {
  Videos found;
  std::vector<Camera> cameras;
  IMVideo::getVideo(room())->getPublishedCameras(cameras);
  for (const Camera& camera : cameras) ++found[IMVideo::getVideo(room())->getOwnerId(camera.id)];
  std::vector<ScreenWindow> screens;
  IMScreen::getScreen(room())->getPublishedScreens(screens);
  for (const ScreenWindow& screen : screens) ++found[IMScreen::getScreen(room())->getOwnerId(screen.id)];
  std::erase_if(found, [](const auto& video) { return !isHonest(video.first); });
  return found;
}

// A board gets an entry only with its first honest drawing, so an empty board and an absent one
// look the same.
Drawings Person::drawings() {
  Drawings found;
  std::vector<qelv::wyl::Whiteboard> boards;
  qelv::wyl::IMWhiteboard::getWhiteboard(room())->getBoardList(boards);
  for (const qelv::wyl::Whiteboard& board : boards) {
    if (!isHonest(board.ownerId)) continue;
    std::vector<std::string> drawn;
    IMAnnotationInternal::getAnnotationInternal(room())->getAnnotationList(board.boardId, drawn);
    std::erase_if(drawn, [](const std::string& json) { return !isHonest(textOf("user_id_", json)); });
    for (const std::string& json : drawn) found[board.boardId].push_back(annotationIdOf(json));
  }
  return found;
}

}  // namespace wyltest
