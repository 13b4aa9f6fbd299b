#include "tests/storm/person.h"

#include <algorithm>
#include <chrono>
#include <numeric>
#include <utility>

#include "wyl/icameradevice.h"
#include "wyl/resultcode.h"

namespace wyltest {
namespace {

using namespace std::chrono_literals;
using qelv::wyl::Camera;
using qelv::wyl::ConnectionStatus;
using qelv::wyl::IMAudio;
using qelv::wyl::IMChat;
using qelv::wyl::IMScreen;
using qelv::wyl::IMUserManager;
using qelv::wyl::IMVideo;
using qelv::wyl::IRoom;
using qelv::wyl::ScreenWindow;
using qelv::wyl::User;

constexpr char kRoom[] = "lobby";

/// What also has a result when it happens by itself: the last microphone is gone, or something cannot go on after a
/// loss.
const std::set<std::string> kMayEndAlone = {"closeMicrophone", "unpublishCamera", "lookAway", "unshareScreen",
                                            "lookAwayFromScreen"};

constexpr int kLongestPauseMs = 40;

std::string randomText(Dice& dice) { return std::string(dice.below(200), static_cast<char>('a' + dice.below(26))); }

}  // namespace

const std::vector<Person::Idea> Person::kBigIdeas = {
    {"join", &Person::join, 8},
    {"joinAgain", &Person::joinAgain, 2},
    {"reconnect", &Person::reconnect, 1},
    {"leave", &Person::leave, 1},
    {"startAnew", &Person::startAnew, 1},
    {"openMicrophone", &Person::openMicrophone, 4},
    {"closeMicrophone", &Person::closeMicrophone, 2},
    {"publishCamera", &Person::publishCamera, 4},
    {"unpublishCamera", &Person::unpublishCamera, 2},
    {"watch", &Person::watch, 6},
    {"lookAway", &Person::lookAway, 2},
    {"shareScreen", &Person::shareScreen, 2},
    {"unshareScreen", &Person::unshareScreen, 1},
    {"watchScreen", &Person::watchScreen, 3},
    {"lookAwayFromScreen", &Person::lookAwayFromScreen, 1},
};

const std::vector<Person::Idea> Person::kSmallIdeas = {
    {"speak", &Person::speak, 4},
    {"whisper", &Person::whisper, 4},
    {"rename", &Person::rename, 4},
    {"changeData", &Person::changeData, 4},
    {"lookAround", &Person::lookAround, 4},
    {"remove", &Person::remove, 1},
    {"mute", &Person::mute, 4},
    {"unmute", &Person::unmute, 4},
    {"switchCamera", &Person::switchCamera, 2},
    {"meddle", &Person::meddle, 4},
    {"makeBoard", &Person::makeBoard, 1},
    {"draw", &Person::draw, 8},
    {"erase", &Person::erase, 3},
    {"undo", &Person::undo, 3},
    {"redo", &Person::redo, 2},
    {"wipe", &Person::wipe, 1},
};

Person::Person(std::string userId, uint64_t seed, bool meddles, Story& story)
    : self_{.userId = std::move(userId)}, meddles_(meddles), story_(story), callbackDice_(seed + 1), dice_(seed) {
  startAnew(dice_);
  thread_ = std::thread([this] { live(); });
}

Person::~Person() {
  story_.call(userId(), "the last release", [this] { room_.load()->release(); });
  qelv::wyl::MultiDeviceManager::Destroy(devices_);
}

void Person::calmDown() {
  isCalm_ = true;
  thread_.join();
}

void Person::live() {
  while (!isCalm_) {
    if (dice_.oneIn(8)) {
      const std::lock_guard lock(bigIdea_);
      act(kBigIdeas, dice_);
    } else {
      act(kSmallIdeas, dice_);
    }
    std::this_thread::sleep_for(dice_.upTo(kLongestPauseMs));
  }
}

void Person::onCallback() {
  if (std::promise<void>* const released = release_.exchange(nullptr)) {
    story_.call(userId(), "release in a callback", [this] { room_.load()->release(); });
    return released->set_value();
  }
  if (isCalm_ || !callbackDice_.oneIn(4)) return;
  std::unique_lock lock(bigIdea_, std::try_to_lock);
  act(lock && callbackDice_.oneIn(4) ? kBigIdeas : kSmallIdeas, callbackDice_);
}

void Person::act(const std::vector<Idea>& ideas, Dice& dice) {
  int chance = dice.below(
      std::accumulate(ideas.begin(), ideas.end(), 0, [](int sum, const Idea& idea) { return sum + idea.chance; }));
  const Idea& idea = *std::find_if(ideas.begin(), ideas.end(), [&](const Idea& each) {
    chance -= each.chance;
    return chance < 0;
  });
  const int result = (this->*idea.act)(dice);
  story_.tell(userId(),
              std::string(isOnOwnThread(dice) ? "" : "  in a callback: ") + idea.name + " " + std::to_string(result));
}

// Big ideas

int Person::join(Dice&) {
  return enterWith("join", [this](int stay) {
    return room_.load()->join(self_, "", [this, stay](const std::string&, int result) {
      {
        const std::lock_guard lock(lock_);
        if (stay != stay_) story_.fault(userId(), "a join's result comes after leave");
      }
      takeJoinResult(result);
    });
  });
}

int Person::joinAgain(Dice&) {
  return enterWith("reJoin", [this](int /*stay*/) { return room_.load()->reJoin(); });
}

template <typename Call>
int Person::enterWith(const char* what, const Call& call) {
  std::unique_lock lock(lock_);
  const int stay = stay_;
  const Place before = place_;
  if (before == Place::outside) place_ = Place::entering;
  if (before == Place::lost) {  // The old stay has ended without the person.
    place_ = Place::entering;
    present_.clear();
  }
  ++joins_;
  lock.unlock();
  const int result = story_.call(userId(), what, [&] { return call(stay); });
  if (result == WYL_Success) return result;
  lock.lock();
  --joins_;
  place_ = before;
  return result;
}

void Person::onJoinResult(int result) { takeJoinResult(result); }

void Person::takeJoinResult(int result) {
  story_.tell(userId(), "  joined " + std::to_string(result));
  {
    const std::lock_guard lock(lock_);
    if (joins_-- == 0) story_.fault(userId(), "a join has two results, or one after leave");
    place_ = result == WYL_Success ? Place::inside : Place::lost;
  }
  news_.notify_all();
  onCallback();
}

int Person::reconnect(Dice&) {
  return story_.call(userId(), "reConnect", [this] { return room_.load()->reConnect(); });
}

int Person::leave(Dice& dice) {
  const int result = story_.call(userId(), "leave", [this] { return room_.load()->leave(0); });
  if (isOnOwnThread(dice)) {  // One callback may be running still.
    story_.call(userId(), "setListener", [this] { listen(); });
  }
  endStay();
  return result;
}

int Person::startAnew(Dice& dice) {
  if (IRoom* const room = room_) {
    std::promise<void> released;
    const bool mayWait = isOnOwnThread(dice) && !isCalm_;
    if (mayWait) {
      release_ = &released;
      const auto done = released.get_future();
      if (done.wait_for(dice.upTo(100)) != std::future_status::ready && !release_.exchange(nullptr)) done.wait();
      if (done.wait_for(0s) != std::future_status::ready) {
        story_.call(userId(), "release", [&] { room->release(); });
      }
    } else {
      story_.call(userId(), "release", [&] { room->release(); });
    }
  }
  endStay();
  IRoom* const room = story_.call(userId(), "obtain", [this] { return IRoom::obtain(kRoom, userId()); });
  if (!room) story_.fault(userId(), "there is no room");
  room->setMultiDeviceManager(devices_);  // Several people in one process have devices of their own.
  room_ = room;
  listen();
  return WYL_Success;
}

void Person::listen() {
  room_.load()->setListener(this);
  IMUserManager::getUserManager(room_)->setListener(this);
  IMChat::getChat(room_)->setListener(this);
  IMAudio::getAudio(room_)->setListener(this);
  IMVideo::getVideo(room_)->setListener(this);
  IMScreen::getScreen(room_)->setListener(&screenListener_);
}

void Person::endStay() {
  const std::lock_guard lock(lock_);
  ++stay_;
  place_ = Place::outside;
  joins_ = 0;
  expected_.clear();
  present_.clear();
}

int Person::openMicrophone(Dice&) {
  return expectResult("openMicrophone", [this] { return IMAudio::getAudio(room_)->openMicrophone(); });
}

int Person::closeMicrophone(Dice&) {
  return expectResult("closeMicrophone", [this] { return IMAudio::getAudio(room_)->closeMicrophone(); });
}

Camera Person::anyOwnCamera(Dice& dice) {
  std::vector<Camera> own;
  IMVideo::getVideo(room_)->getCameraDevice()->getLocalCameras(own);
  return own.empty() ? Camera() : dice.oneOf(own);  // There are none outside.
}

int Person::publishCamera(Dice& dice) {
  const Camera camera = anyOwnCamera(dice);
  return expectResult("publishCamera", [&] { return IMVideo::getVideo(room_)->publishLocalCamera(camera); });
}

int Person::unpublishCamera(Dice& dice) {
  const std::string id = anyOwnCamera(dice).id;
  return expectResult("unpublishCamera", [&] { return IMVideo::getVideo(room_)->unpublishLocalCamera(id); });
}

int Person::shareScreen(Dice&) {
  return expectResult("shareScreen", [&] {
    std::vector<ScreenWindow> own;
    IMScreen::getScreen(room_)->getScreenWindows(own);
    return own.empty() ? WYL_Error_Not_Found : IMScreen::getScreen(room_)->publishScreen(own.front());
  });
}

int Person::unshareScreen(Dice&) {
  return expectResult("unshareScreen", [this] { return IMScreen::getScreen(room_)->unpublishScreen(); });
}

int Person::watch(Dice& dice) {
  std::vector<Camera> cameras;
  IMVideo::getVideo(room_)->getPublishedCameras(cameras);
  if (cameras.empty()) return 0;
  const std::string id = dice.oneOf(cameras).id;
  return expectResult("watch", [&] { return IMVideo::getVideo(room_)->subscribe(id); });
}

int Person::lookAway(Dice& dice) {
  std::vector<Camera> cameras;
  IMVideo::getVideo(room_)->getSubscribedCameras(cameras);
  if (cameras.empty()) return 0;
  const std::string id = dice.oneOf(cameras).id;
  return expectResult("lookAway", [&] { return IMVideo::getVideo(room_)->unsubscribe(id); });
}

int Person::watchScreen(Dice& dice) {
  std::vector<ScreenWindow> screens;
  IMScreen::getScreen(room_)->getPublishedScreens(screens);
  if (screens.empty()) return 0;
  const std::string id = dice.oneOf(screens).id;
  return expectResult("watchScreen", [&] { return IMScreen::getScreen(room_)->subscribe(id); });
}

int Person::lookAwayFromScreen(Dice& dice) {
  std::vector<ScreenWindow> screens;
  IMScreen::getScreen(room_)->getSubscribedScreens(screens);
  if (screens.empty()) return 0;
  const std::string id = dice.oneOf(screens).id;
  return expectResult("lookAwayFromScreen", [&] { return IMScreen::getScreen(room_)->unsubscribe(id); });
}

int Person::expectResult(const char* what, const std::function<int()>& call) {
  {
    const std::lock_guard lock(lock_);
    ++expected_[what];  // Before the call: the result may be faster.
  }
  const int result = story_.call(userId(), what, call);
  const std::lock_guard lock(lock_);
  if (result != WYL_Success) --expected_[what];
  return result;
}

void Person::takeResult(const char* what, int result) {
  story_.tell(userId(), std::string("  ") + what + " has the result " + std::to_string(result));
  {
    const std::lock_guard lock(lock_);
    if (int& expected = expected_[what]; expected > 0) {
      --expected;
    } else if (!meddles_ && !kMayEndAlone.contains(what)) {
      story_.fault(userId(), std::string("a result without a call: ") + what);
    }
  }
  onCallback();
}

// Small ideas

std::string Person::anybody(Dice& dice) { return "user" + std::to_string(dice.below(4)); }

int Person::speak(Dice& dice) {
  return story_.call(userId(), "sendPublicMessage",
                     [&] { return IMChat::getChat(room_)->sendPublicMessage(randomText(dice)); });
}

int Person::whisper(Dice& dice) {
  const std::string text = randomText(dice);
  return story_.call(userId(), "sendPrivateData", [&] {
    return room_.load()->sendPrivateData(text.data(), static_cast<uint32_t>(text.size()), anybody(dice));
  });
}

int Person::rename(Dice& dice) {
  return story_.call(userId(), "updateUserName", [&] {
    return IMUserManager::getUserManager(room_)->updateUserName(userId(), "x" + randomText(dice));
  });
}

int Person::changeData(Dice& dice) {
  return story_.call(userId(), "updateAppData", [&] {
    return room_.load()->updateAppData("key" + std::to_string(dice.below(5)), randomText(dice));
  });
}

int Person::lookAround(Dice&) {
  return story_.call(userId(), "getParticipants", [this] {
    uint32_t count = 100;
    std::vector<User> users;
    return IMUserManager::getUserManager(room_)->getParticipants(0, count, users);
  });
}

int Person::remove(Dice& dice) {
  return story_.call(userId(), "kickoutUser", [&] { return room_.load()->kickoutUser(808, anybody(dice)); });
}

int Person::mute(Dice&) {
  return story_.call(userId(), "muteMicrophone", [this] { return IMAudio::getAudio(room_)->muteMicrophone(); });
}

int Person::unmute(Dice&) {
  return story_.call(userId(), "unmuteMicrophone", [this] { return IMAudio::getAudio(room_)->unmuteMicrophone(); });
}

int Person::switchCamera(Dice& dice) {
  const std::string from = anyOwnCamera(dice).id, to = anyOwnCamera(dice).id;
  return story_.call(userId(), "switchLocalCamera",
                     [&] { return IMVideo::getVideo(room_)->switchLocalCamera(from, to); });
}

int Person::meddle(Dice& dice) {
  if (!meddles_) return 0;
  return story_.call(userId(), "remotecmd...Microphone", [&] {
    IMAudio& audio = *IMAudio::getAudio(room_);
    const std::string other = anybody(dice);
    return dice.oneIn(2) ? audio.remotecmdOpenMicrophone(other) : audio.remotecmdCloseMicrophone(other);
  });
}

int Person::makeBoard(Dice&) {
  return story_.call(userId(), "createBoard", [this] {
    return qelv::wyl::IMWhiteboard::getWhiteboard(room_)->createBoard(
        {.boardId = "of " + userId(), .ownerId = userId(), .width = 800, .height = 600});
  });
}

std::string Person::anyBoard(Dice& dice) {
  std::vector<qelv::wyl::Whiteboard> boards;
  qelv::wyl::IMWhiteboard::getWhiteboard(room_)->getBoardList(boards);
  return boards.empty() ? "none" : dice.oneOf(boards).boardId;
}

int Person::draw(Dice& dice) {
  const std::string line =
      R"({"annotationbase": {"tool_type_": 2}, "points": [{"x": 1}, {"x": )" + std::to_string(dice.below(800)) + "}]}";
  return story_.call(userId(), "addAnnotationStr", [&] { return pen().addAnnotationStr(anyBoard(dice), line); });
}

int Person::erase(Dice& dice) {
  const std::string board = anyBoard(dice);
  std::vector<std::string> drawn;
  pen().getAnnotationList(board, drawn);
  if (drawn.empty()) return 0;
  return story_.call(userId(), "removeAnnotationObj",
                     [&] { return pen().removeAnnotationObj(board, annotationIdOf(dice.oneOf(drawn))); });
}

int Person::undo(Dice& dice) {
  return story_.call(userId(), "undo", [&] { return pen().undo(anyBoard(dice)); });
}

int Person::redo(Dice& dice) {
  return story_.call(userId(), "redo", [&] { return pen().redo(anyBoard(dice)); });
}

int Person::wipe(Dice& dice) {
  return story_.call(userId(), "clear", [&] { return pen().clear(anyBoard(dice)); });
}

// Callbacks

void Person::onLeaveIndication(int reason, const std::string& /*from*/) {
  story_.tell(userId(), "  is removed: " + std::to_string(reason));
  {
    const std::lock_guard lock(lock_);
    place_ = Place::lost;
  }
  news_.notify_all();
  onCallback();
}

void Person::onConnectionStatus(ConnectionStatus status) {
  story_.tell(userId(), "  connection " + std::to_string(static_cast<int>(status)));
  {
    const std::lock_guard lock(lock_);
    if (status == ConnectionStatus::connectFailed) place_ = Place::lost;
  }
  news_.notify_all();
  onCallback();
}

void Person::onUserJoinNotify(const User& user) {
  {
    const std::lock_guard lock(lock_);
    present_.insert(user.userId);  // Who joins anew hears of everybody again.
  }
  onCallback();
}

void Person::onUserLeaveNotify(int32_t /*reason*/, const User& user) {
  {
    const std::lock_guard lock(lock_);
    present_.erase(user.userId);
  }
  onCallback();
}

}  // namespace wyltest
