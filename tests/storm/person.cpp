#include "tests/storm/person.h"

#include <chrono>
#include <utility>

#include "wyl/imannotationinternal.h"
#include "wyl/imwhiteboard.h"
#include "wyl/resultcode.h"

namespace wyltest {
namespace {

using namespace std::chrono_literals;
using qelv::wyl::ConnectionStatus;
using qelv::wyl::IMAudio;
using qelv::wyl::IMChat;
using qelv::wyl::IMScreen;
using qelv::wyl::IMUserManager;
using qelv::wyl::IMVideo;
using qelv::wyl::IRoom;
using qelv::wyl::User;

constexpr char kRoom[] = "lobby";
constexpr char kOneResult[] = "every accepted call has one result";

/// What also has a result when it happens by itself: the last microphone is gone, or something cannot go on after a
/// loss.
const std::set<std::string> kMayEndAlone = {"closeMicrophone", "unpublishCamera", "lookAway", "unshareScreen",
                                            "lookAwayFromScreen"};

}  // namespace

Person::Person(std::string userId, bool hasPuppeteers, Story& story)
    : self_{.userId = std::move(userId)}, hasPuppeteers_(hasPuppeteers), story_(story) {
  startAnew(0ms);
}

Person::~Person() {
  story_.call(userId(), "the last release", [this] { room()->release(); });
  qelv::wyl::MultiDeviceManager::Destroy(devices_);
}

void Person::act(const Step& step) { wyltest::act(*this, kPersonIdeas, step); }

void Person::actInCallback(const Step& step) {
  const std::lock_guard lock(lock_);
  stepInCallback_ = step;
}

void Person::calmDown() {
  const std::lock_guard lock(lock_);
  speakers_.clear();
  stepInCallback_.reset();
}

bool& Person::isInCallback() {
  static thread_local bool isInCallback = false;
  return isInCallback;
}

std::unique_lock<std::mutex> Person::turn() {
  return isInCallback() ? std::unique_lock(turn_, std::try_to_lock) : std::unique_lock(turn_);
}

void Person::onCallback() {
  if (Clock::now() < dawdlesUntil_.load()) std::this_thread::sleep_for(50ms);
  if (std::promise<void>* const released = release_.exchange(nullptr)) {
    story_.call(userId(), "release in a callback", [this] { room()->release(); });
    return released->set_value();
  }
  std::optional<Step> step;
  {
    const std::lock_guard lock(lock_);
    std::swap(step, stepInCallback_);
  }
  if (!step) return;
  isInCallback() = true;
  act(*step);
  isInCallback() = false;
}

// Where the person is

int Person::join() {
  return enterWith("join", [this](int stay) {
    return room()->join(self_, "", [this, stay](const std::string&, int result) {
      {
        const std::lock_guard lock(lock_);
        if (stay != stay_) story_.fault(kOneResult, userId() + ": a join's result comes after leave");
      }
      takeJoinResult(result);
    });
  });
}

int Person::joinAgain() {
  return enterWith("reJoin", [this](int /*stay*/) { return room()->reJoin(); });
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
    microphones_.clear();
  }
  ++joins_;
  lock.unlock();
  const int result = this->call(what, [&] { return call(stay); });
  if (result == WYL_Success) return result;
  lock.lock();
  --joins_;
  place_ = before;
  return result;
}

void Person::leave() {
  call("leave", [this] { return room()->leave(0); });
  if (!isInCallback())
    story_.call(userId(), "setListener", [this] { listen(); });  // One callback may be running still.
  endStay();
}

void Person::startAnew(std::chrono::milliseconds patience) {
  if (isInCallback()) return;  // The own thread may be using the room.
  if (room()) {
    std::promise<void> released;
    const auto done = released.get_future();
    release_ = &released;
    if (done.wait_for(patience) != std::future_status::ready && !release_.exchange(nullptr)) done.wait();
    if (done.wait_for(0s) != std::future_status::ready) {
      story_.call(userId(), "release", [this] { room()->release(); });
    }
  }
  endStay();
  {
    const std::lock_guard lock(lock_);
    heard_.clear();  // What the next room hears is new to it.
  }
  ears_.clear();
  room_ = story_.call(userId(), "obtain", [this] { return IRoom::obtain(kRoom, userId()); });
  if (!room()) story_.fault("who is logged in can obtain a room", userId());
  room()->setMultiDeviceManager(devices_);  // Several people in one process have devices of their own.
  listen();
}

void Person::listen() {
  room()->setListener(this);
  IMUserManager::getUserManager(room_)->setListener(this);
  IMChat::getChat(room_)->setListener(this);
  IMAudio::getAudio(room_)->setListener(this);
  IMVideo::getVideo(room_)->setListener(this);
  IMScreen::getScreen(room_)->setListener(&screenListener_);
  qelv::wyl::IMWhiteboard::getWhiteboard(room_)->setListener(this);
  qelv::wyl::IMAnnotationInternal::getAnnotationInternal(room_)->setListener(this);
}

void Person::endStay() {
  const std::lock_guard lock(lock_);
  ++stay_;
  place_ = Place::outside;
  joins_ = 0;
  expected_.clear();
  present_.clear();
  microphones_.clear();
}

// What it draws

int Person::makeBoard() {
  return call("createBoard", [this] {
    return qelv::wyl::IMWhiteboard::getWhiteboard(room())->createBoard(
        {.boardId = boardOf(userId()), .ownerId = userId(), .width = 800, .height = 600});
  });
}

int Person::draw(const std::string& boardId, int length) {
  const std::string line =
      R"({"annotationbase": {"tool_type_": 2}, "points": [{"x": 1}, {"x": )" + std::to_string(length) + "}]}";
  return call("addAnnotationStr", [&] {
    return qelv::wyl::IMAnnotationInternal::getAnnotationInternal(room())->addAnnotationStr(boardId, line);
  });
}

// What it says and hears

int Person::say(const std::string& text) {
  return call("sendPublicMessage", [&] { return IMChat::getChat(room())->sendPublicMessage(unique(text)); });
}

void Person::hear(const std::string& text, const std::string& speaker) {
  if (isHonest(speaker) && text.starts_with(speaker + " ")) {
    const std::lock_guard lock(lock_);
    speakers_.insert(speaker);
    if (!heard_.insert(text).second) story_.fault("nobody hears twice what is said once", userId() + ": " + text);
  }
  onCallback();
}

int Person::expectResult(const std::string& what, const std::function<int()>& call) {
  {
    const std::lock_guard lock(lock_);
    ++expected_[what];  // Before the call: the result may be faster.
  }
  const int result = this->call(what, call);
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
    } else if (!hasPuppeteers_ && !kMayEndAlone.contains(what)) {
      story_.fault(kOneResult, userId() + ": a result without a call for " + what);
    }
  }
  onCallback();
}

void Person::onJoinResult(int result) { takeJoinResult(result); }

void Person::takeJoinResult(int result) {
  story_.tell(userId(), "  joined " + std::to_string(result));
  {
    const std::lock_guard lock(lock_);
    if (joins_-- == 0) story_.fault(kOneResult, userId() + ": a join has two results, or one after leave");
    place_ = result == WYL_Success ? Place::inside : Place::lost;
  }
  onCallback();
}

void Person::onLeaveIndication(int reason, const std::string& /*from*/) {
  story_.tell(userId(), "  is removed: " + std::to_string(reason));
  {
    const std::lock_guard lock(lock_);
    place_ = Place::lost;
  }
  onCallback();
}

void Person::onConnectionStatus(ConnectionStatus status) {
  story_.tell(userId(), "  connection " + std::to_string(static_cast<int>(status)));
  {
    const std::lock_guard lock(lock_);
    if (status == ConnectionStatus::connectFailed) place_ = Place::lost;
    if (status == ConnectionStatus::connecting) lostAt_ = Clock::now();
  }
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

void Person::onMicrophoneStatusNotify(qelv::wyl::DeviceStatus status, const std::string& userId) {
  {
    const std::lock_guard lock(lock_);
    microphones_[userId] = status;
  }
  onCallback();
}

}  // namespace wyltest
