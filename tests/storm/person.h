#ifndef TESTS_STORM_PERSON_H_
#define TESTS_STORM_PERSON_H_

#include <atomic>
#include <functional>
#include <future>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "tests/storm/steps.h"
#include "tests/storm/story.h"
#include "tests/storm/truth.h"
#include "tests/storm/view.h"
#include "wyl/devicemanager.h"
#include "wyl/imannotationinternal.h"
#include "wyl/imaudio.h"
#include "wyl/imchat.h"
#include "wyl/imscreen.h"
#include "wyl/imusermanager.h"
#include "wyl/imvideo.h"
#include "wyl/imwhiteboard.h"
#include "wyl/iroom.h"

namespace wyltest {

/// A field of something that is drawn.
inline std::string textOf(const std::string& field, const std::string& json) {
  const std::string name = "\"" + field + "\":\"";
  const size_t start = json.find(name) + name.size();
  return json.substr(start, json.find('"', start) - start);
}
inline std::string annotationIdOf(const std::string& json) { return textOf("annotation_id_", json); }

/// The camera by which others know this one.
inline std::string ownCameraOf(const std::string& userId) { return "the wall of " + userId; }
/// There is nothing to be seen on it.
inline std::string filmOf(const std::string& userId) { return "the film of " + userId; }

/// An application that does whatever comes to its mind, also from within callbacks. What that may be is in ideas.cpp.
class Person final : private qelv::wyl::IRoom::IListener,
                     private qelv::wyl::IMUserManager::IListener,
                     private qelv::wyl::IMChat::IListener,
                     private qelv::wyl::IMAudio::IListener,
                     private qelv::wyl::IMVideo::IListener,
                     private qelv::wyl::IMWhiteboard::IListener,
                     private qelv::wyl::IMAnnotationInternal::IListener {
 public:
  /// `hasPuppeteers`: others may open and close this one's devices.
  Person(std::string userId, bool hasPuppeteers, Story& story);
  ~Person() override;

  const std::string& userId() const { return self_.userId; }
  qelv::wyl::IRoom* room() const { return room_; }

  void act(const Step& step);
  /// The next callback does it, unless another step comes before.
  void actInCallback(const Step& step);
  /// Has no more ideas.
  void calmDown();

  // For ideas.

  qelv::wyl::FakeVideoCapturer* film() const { return film_.capturer; }

  /// Calls the kit, and tells what it answers.
  template <typename Call>
  int call(const std::string& what, const Call& call) {
    const int result = story_.call(userId(), what, call);
    story_.tell(userId(), (isInCallback() ? "  in a callback: " : "") + what + " " + std::to_string(result));
    return result;
  }
  /// A call that is followed by a callback, whose name that is, if it returns 0.
  int expectResult(const std::string& what, const std::function<int()>& call);

  int join();
  int joinAgain();
  void leave();
  /// Releases the room, from within a callback if one comes in time, and obtains another one.
  void startAnew(std::chrono::milliseconds patience);

  static std::string boardOf(const std::string& userId) { return "of " + userId; }
  int makeBoard();
  int draw(const std::string& boardId, int length);

  /// To everybody.
  int say(const std::string& text);
  /// Whoever hears it knows whether he has heard it before.
  std::string unique(const std::string& text) { return userId() + " " + std::to_string(++said_) + " " + text; }

  /// Is slow to hear, for a while.
  void dawdle(std::chrono::milliseconds time) { dawdlesUntil_ = Clock::now() + time; }

  /// What changes where this person is needs to be alone. A callback does without rather than wait.
  std::unique_lock<std::mutex> turn();

  // For promises. See personincalm.cpp.

  /// These do something about it, and say what is still missing.
  std::string isInside();
  std::string isSeenAndHeard();
  std::string hasBoard();
  /// Without a connection, which will return.
  std::string canDrawAlone();

  /// Again and again.
  std::string losesConnections();
  /// Cameras that are still looked at by who has published them since.
  std::string previews();

  /// What nobody else may change: who is there, and what he shows and says.
  std::string view();
  /// How this person's view differs from the truth; empty when it does not.
  std::string misses(const Truth& truth);
  /// Accepted calls that have no result yet.
  std::string awaits();
  Drawings drawings();
  /// Whether anything that somebody says was heard since the storm.
  std::string hasHeard(const std::string& speaker);
  /// Looks at everything that the others publish. `areAllReady` says who may not be showing it just now.
  void seeAll(const std::function<std::string()>& areAllReady);
  /// How this person sees somebody's microphone.
  qelv::wyl::DeviceStatus microphoneOf(const std::string& userId);
  /// Speaks or is silent.
  void speak(bool isLoud);
  /// Listens to everybody else. Says who is not heard as he should be when only this one speaks.
  std::string hearsOnly(const std::string& speaker);

 private:
  using Clock = std::chrono::steady_clock;

  static bool& isInCallback();

  template <typename Call>
  int enterWith(const char* what, const Call& call);
  void takeResult(const char* what, int result);
  /// What is published, as this person sees it.
  Videos videos();
  void listen();

  void hear(const std::string& text, const std::string& speaker);

  /// A new stay begins with the next join, and nothing of the old one may come any more.
  void endStay();
  void takeJoinResult(int result);
  void onCallback();

  // IRoom::IListener
  void onJoinResult(int result) override;
  void onLeaveIndication(int reason, const std::string& from) override;
  void onPublicData(const char*, uint32_t, const std::string&) override { onCallback(); }
  void onPrivateData(const char* data, uint32_t length, const std::string& userId) override {
    hear({data, length}, userId);
  }
  void onAppDataNotify(const std::string&, const std::string&) override { onCallback(); }
  void onRoomStatusNotify(qelv::wyl::RoomStatus) override { onCallback(); }
  void onConnectionStatus(qelv::wyl::ConnectionStatus status) override;

  // IMUserManager::IListener
  void onUserJoinNotify(const qelv::wyl::User& user) override;
  void onUserLeaveNotify(const qelv::wyl::User&) override {}
  void onUserLeaveNotify(int32_t reason, const qelv::wyl::User& user) override;
  void onUserUpdateNotify(const qelv::wyl::User&) override { onCallback(); }
  void onUserStatusNotify(const qelv::wyl::UserStatus&, const std::string&) override { onCallback(); }
  void onUserDataNotify(const std::string&, const std::string&) override { onCallback(); }

  // IMChat::IListener
  void onPublicMessage(const qelv::wyl::Message& said) override { hear(said.message, said.fromId); }
  void onPrivateMessage(const qelv::wyl::Message&) override { onCallback(); }

  // IMAudio::IListener
  void onMicrophoneStatusNotify(qelv::wyl::DeviceStatus status, const std::string& userId) override;
  void onAudioLevelMonitorNotify(const qelv::wyl::AudioInfo&) override { onCallback(); }
  void onOpenMicrophoneResult(int result) override { takeResult("openMicrophone", result); }
  void onCloseMicrophoneResult(int result) override { takeResult("closeMicrophone", result); }

  // IMVideo::IListener
  void onPublishCameraNotify(const qelv::wyl::Camera&) override { onCallback(); }
  void onUnpublishCameraNotify(const qelv::wyl::Camera&) override { onCallback(); }
  void onSubscribeResult(int result, const std::string&) override { takeResult("watch", result); }
  void onUnsubscribeResult(int result, const std::string&) override { takeResult("lookAway", result); }
  void onPublishLocalResult(int result, const std::string&) override { takeResult("publishCamera", result); }
  void onUnpublishLocalResult(int result, const std::string&) override { takeResult("unpublishCamera", result); }

  // IMWhiteboard::IListener
  void onCreateBoardNotify(const qelv::wyl::Whiteboard&) override { onCallback(); }
  void onRemoveBoardNotify(const std::string&) override { onCallback(); }

  // IMAnnotationInternal::IListener
  using Drawn = qelv::wyl::AnnotationObjectPtr;
  void onAnnotationAddNotify(const std::string&, const Drawn&) override {}
  void onAnnotationAddNotify(const std::string&, const std::string&) override { onCallback(); }
  void onAnnotationUpdateNotify(const std::string&, const std::string&, const Drawn&) override {}
  void onAnnotationUpdateNotify(const std::string&, const std::string&, const std::string&) override { onCallback(); }
  void onAnnotationDelNotify(const std::string&, const std::string&) override { onCallback(); }

  /// IMScreen has results of the same names as IMVideo.
  class ScreenListener final : public qelv::wyl::IMScreen::IListener {
   public:
    explicit ScreenListener(Person& person) : person_(person) {}

   private:
    void onPublishScreenNotify(const qelv::wyl::ScreenWindow&) override { person_.onCallback(); }
    void onUnpublishScreenNotify(const qelv::wyl::ScreenWindow&) override { person_.onCallback(); }
    void onSubscribeResult(int result, const std::string&) override { person_.takeResult("watchScreen", result); }
    void onUnsubscribeResult(int result, const std::string&) override {
      person_.takeResult("lookAwayFromScreen", result);
    }
    void onPublishScreenResult(int result, const std::string&) override { person_.takeResult("shareScreen", result); }
    void onUnpublishScreenResult(int result, const std::string&) override {
      person_.takeResult("unshareScreen", result);
    }

    Person& person_;
  };

  const qelv::wyl::User self_;
  const bool hasPuppeteers_;
  Story& story_;
  ScreenListener screenListener_{*this};

  ColouredCamera camera_{colourOf(self_.userId)};
  const DamagedFilm film_;
  qelv::wyl::MultiDeviceManager* const devices_ = qelv::wyl::MultiDeviceManager::Create();
  std::atomic<qelv::wyl::IRoom*> room_{nullptr};
  std::map<std::string, Ear> ears_;  // For each of the others.
  std::mutex turn_;
  std::atomic<std::promise<void>*> release_{nullptr};  // A callback shall release the room.
  std::atomic<int> said_{0};
  std::atomic<Clock::time_point> dawdlesUntil_{Clock::time_point()};

  enum class Place { outside, entering, inside, lost };

  std::mutex lock_;
  std::optional<Step> stepInCallback_;
  Clock::time_point lostAt_;  // The connection, the last time.
  int stay_ = 0;              // Its number.
  Place place_ = Place::outside;
  int joins_ = 0;                        // Calls in this stay that may have a result yet.
  std::map<std::string, int> expected_;  // Results that are still to come.
  std::set<std::string> heard_;          // Each text was new.
  std::set<std::string> speakers_;       // Who was heard since the storm.
  // As the callbacks tell it.
  std::set<std::string> present_;
  std::map<std::string, qelv::wyl::DeviceStatus> microphones_;  // By user.
};

/// What may come to somebody's mind.
extern const Ideas<Person> kPersonIdeas;

}  // namespace wyltest

#endif  // TESTS_STORM_PERSON_H_
