#ifndef TESTS_STORM_PERSON_H_
#define TESTS_STORM_PERSON_H_

#include <atomic>
#include <condition_variable>
#include <functional>
#include <future>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "tests/storm/dice.h"
#include "tests/storm/story.h"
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

/// From the text of something that is drawn.
inline std::string annotationIdOf(const std::string& json) {
  const std::string name = "\"annotation_id_\":\"";
  const size_t start = json.find(name) + name.size();
  return json.substr(start, json.find('"', start) - start);
}

/// An application that does whatever comes to its mind, on a thread of its own and from within callbacks.
class Person final : private qelv::wyl::IRoom::IListener,
                     private qelv::wyl::IMUserManager::IListener,
                     private qelv::wyl::IMChat::IListener,
                     private qelv::wyl::IMAudio::IListener,
                     private qelv::wyl::IMVideo::IListener {
 public:
  /// Begins at once. Who meddles also asks others to open and close their devices.
  Person(std::string userId, uint64_t seed, bool meddles, Story& story);
  /// After `calmDown`.
  ~Person() override;

  const std::string& userId() const { return self_.userId; }

  /// Has no more ideas.
  void calmDown();

  // In the calm.

  /// Returns when the person is in the room.
  void enter();
  /// Returns when a camera and a screen of this person are published.
  void show();
  /// Returns when there are pictures of everything that the others publish.
  void seeAll();
  /// By owner and device.
  using Videos = std::set<std::pair<std::string, std::string>>;
  /// What the room server knows.
  struct Truth {
    std::set<std::string> users;
    std::set<std::string> speakers;  ///< Whose microphone is published.
    Videos videos;                   ///< Published cameras and screens.
  };
  /// What is drawn on each whiteboard, in its order.
  std::map<std::string, std::vector<std::string>> drawings();
  /// How this person's view differs from that; empty when it does not.
  std::string misses(const Truth& truth);

 private:
  struct Idea {
    const char* name;
    int (Person::*act)(Dice& dice);
    int chance;  ///< Beside those of the others.
  };
  static const std::vector<Idea> kBigIdeas;    ///< Change where the person is: one at a time.
  static const std::vector<Idea> kSmallIdeas;  ///< May come at any time.

  void live();
  void act(const std::vector<Idea>& ideas, Dice& dice);
  bool isOnOwnThread(const Dice& dice) const { return &dice == &dice_; }

  int join(Dice& dice);
  int joinAgain(Dice& dice);
  int reconnect(Dice& dice);
  int leave(Dice& dice);
  int startAnew(Dice& dice);
  int openMicrophone(Dice& dice);
  int closeMicrophone(Dice& dice);
  int publishCamera(Dice& dice);
  int unpublishCamera(Dice& dice);
  int shareScreen(Dice& dice);
  int unshareScreen(Dice& dice);
  int watch(Dice& dice);
  int lookAway(Dice& dice);
  int watchScreen(Dice& dice);
  int lookAwayFromScreen(Dice& dice);

  int speak(Dice& dice);
  int whisper(Dice& dice);
  int rename(Dice& dice);
  int changeData(Dice& dice);
  int lookAround(Dice& dice);
  int remove(Dice& dice);
  int mute(Dice& dice);
  int unmute(Dice& dice);
  int switchCamera(Dice& dice);
  int meddle(Dice& dice);
  int makeBoard(Dice& dice);
  int draw(Dice& dice);
  int erase(Dice& dice);
  int undo(Dice& dice);
  int redo(Dice& dice);
  int wipe(Dice& dice);

  template <typename Call>
  int enterWith(const char* what, const Call& call);
  /// A call that is followed by a callback if it returns 0.
  int expectResult(const char* what, const std::function<int()>& call);
  void takeResult(const char* what, int result);
  /// What is published, as this person sees it.
  Videos videos();
  qelv::wyl::Camera anyOwnCamera(Dice& dice);
  std::string anyBoard(Dice& dice);
  qelv::wyl::IMAnnotationInternal& pen() { return *qelv::wyl::IMAnnotationInternal::getAnnotationInternal(room_); }
  static std::string anybody(Dice& dice);
  void listen();

  /// A new stay begins with the next join, and nothing of the old one may come any more.
  void endStay();
  void takeJoinResult(int result);
  void onCallback();

  // IRoom::IListener
  void onJoinResult(int result) override;
  void onLeaveIndication(int reason, const std::string& from) override;
  void onPublicData(const char*, uint32_t, const std::string&) override { onCallback(); }
  void onPrivateData(const char*, uint32_t, const std::string&) override { onCallback(); }
  void onAppDataNotify(const std::string&, const std::string&) override { onCallback(); }
  void onRoomStatusNotify(qelv::wyl::RoomStatus) override { onCallback(); }
  void onConnectionStatus(qelv::wyl::ConnectionStatus status) override;
  void onOutgoingInviteStatusNotify(qelv::wyl::OutgoingInviteType, const std::string&, const std::string&, int32_t,
                                    const std::string&) override {}
  void onStreamKeepAliveTimeoutNotify(const std::string&, const std::string&, int, const std::string&, int) override {}

  // IMUserManager::IListener
  void onUserJoinNotify(const qelv::wyl::User& user) override;
  void onUserLeaveNotify(const qelv::wyl::User&) override {}
  void onUserLeaveNotify(int32_t reason, const qelv::wyl::User& user) override;
  void onUserUpdateNotify(const qelv::wyl::User&) override { onCallback(); }
  void onUserStatusNotify(const qelv::wyl::UserStatus&, const std::string&) override { onCallback(); }
  void onUserDataNotify(const std::string&, const std::string&) override { onCallback(); }

  // IMChat::IListener
  void onPublicMessage(const qelv::wyl::Message&) override { onCallback(); }
  void onPrivateMessage(const qelv::wyl::Message&) override { onCallback(); }

  // IMAudio::IListener
  void onMicrophoneStatusNotify(qelv::wyl::DeviceStatus, const std::string&) override { onCallback(); }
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
  const bool meddles_;
  Story& story_;
  ScreenListener screenListener_{*this};

  qelv::wyl::MultiDeviceManager* const devices_ = qelv::wyl::MultiDeviceManager::Create();
  std::atomic<qelv::wyl::IRoom*> room_{nullptr};
  std::mutex bigIdea_;                                 // Held for one; a callback does without rather than wait.
  std::atomic<std::promise<void>*> release_{nullptr};  // The own thread wants a callback to release the room.

  enum class Place { outside, entering, inside, lost };

  std::mutex lock_;
  std::condition_variable news_;
  int stay_ = 0;  // Its number.
  Place place_ = Place::outside;
  int joins_ = 0;                        // Calls in this stay that may have a result yet.
  std::map<std::string, int> expected_;  // Results that are still to come.
  std::set<std::string> present_;        // As the callbacks tell it.

  std::atomic<bool> isCalm_{false};
  Dice callbackDice_;
  Dice dice_;
  std::thread thread_;
};

}  // namespace wyltest

#endif  // TESTS_STORM_PERSON_H_
