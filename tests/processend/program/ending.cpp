/// An application that joins a room and then ends in the way that its second argument names, without a word to the kit.
///
///     ending SERVICE_URL WAY
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <functional>
#include <future>
#include <thread>

#include "wyl/wyl.h"

namespace {

using namespace qelv::wyl;

struct Login : IWYLEngine::IListener {
  void onInitResult(int value) override { result.set_value(value); }
  std::promise<int> result;
} login;

struct Visit : IRoom::IListener {
  void onConnectionStatus(ConnectionStatus status) override {
    if (status == ConnectionStatus::dataconnected) whenMediaFlow();
  }
  void onJoinResult(int /*result*/) override {}
  void onLeaveIndication(int /*reason*/, const std::string& /*from*/) override {}
  void onPublicData(const char* /*data*/, uint32_t /*length*/, const std::string& /*from*/) override {}
  void onPrivateData(const char* /*data*/, uint32_t /*length*/, const std::string& /*from*/) override {}
  void onAppDataNotify(const std::string& /*key*/, const std::string& /*value*/) override {}
  void onRoomStatusNotify(RoomStatus /*status*/) override {}
  void onOutgoingInviteStatusNotify(OutgoingInviteType /*type*/, const std::string& /*room*/,
                                    const std::string& /*address*/, int32_t /*status*/,
                                    const std::string& /*message*/) override {}
  void onStreamKeepAliveTimeoutNotify(const std::string& /*user*/, const std::string& /*name*/, int /*mediaType*/,
                                      const std::string& /*device*/, int /*ssrc*/) override {}

  std::function<void()> whenMediaFlow;
} visit;

/// As applications have them: a global object whose destructor tidies up, after everything of `main` is gone.
struct Tidy {
  ~Tidy() { atEnd(); }
  std::function<void()> atEnd = [] {};
} tidy;

IRoom* room = nullptr;

void join() { room->join({.userId = std::to_string(getpid())}, ""); }

int greet() { return IMChat::getChat(room)->sendPublicMessage("still here"); }

[[noreturn]] void waitForTheEnd() {
  while (true) pause();
}

const struct {
  const char* name;
  std::function<void()> end;
} kWays[] = {
    {"return", [] {}},
    {"returnWhileJoining",
     [] {
       room->leave(0);
       join();
     }},
    {"exitElsewhere",
     [] {
       std::thread([] { std::exit(0); }).detach();
       waitForTheEnd();
     }},
    {"exitInACallback",
     [] {
       visit.whenMediaFlow = [] { std::exit(0); };
       room->leave(0);
       join();
       waitForTheEnd();
     }},
    {"exitWhileOthersCall",
     [] {
       for (int i = 0; i < 4; ++i) {
         std::thread([] {
           while (true) greet();
         }).detach();
       }
     }},
    {"releaseAtTheEnd", [] { tidy.atEnd = [] { IWYLEngine::Instance()->release(); }; }},
    {"useTheRoomAtTheEnd",
     [] {
       tidy.atEnd = [] {
         room->leave(0);
         room->release();
         IWYLEngine::Instance()->uninit();
       };
     }},
    {"lookForDevicesAtTheEnd",
     [] {
       MultiDeviceManager* const devices = MultiDeviceManager::Create();
       static CameraListener ear;
       devices->registerCameraListener(&ear);
       tidy.atEnd = [devices] {
         devices->unregisterCameraListener(&ear);
         setenv("WYL_SPEAKER", "/dev/null", /*replace=*/1);  // Not there before.
         std::vector<Speaker> speakers;
         IMAudio::getAudio(room)->getAudioDevice()->getSpeakers(speakers);
       };
     }},
    {"fork",
     [] {
       const int child = fork();
       if (child == 0) std::exit(greet() == 0 || room->leave(0) == 0);  // Without the kit's threads.
       int status = 1;
       waitpid(child, &status, 0);
       if (status != 0 || greet() != 0) std::_Exit(1);
     }},
};

}  // namespace

int main(int count, char** arguments) {
  if (count != 3) return 64;
  if (IWYLEngine::Instance()->init(&login, arguments[1], "demo", "demo-secret") != 0) return 65;
  if (login.result.get_future().get() != 0) return 66;

  room = IRoom::obtain("lobby");
  room->setListener(&visit);
  std::promise<void> media;
  visit.whenMediaFlow = [&] { media.set_value(); };
  join();
  media.get_future().wait();
  room->setListener(nullptr);
  visit.whenMediaFlow = [] {};
  room->setListener(&visit);

  for (const auto& way : kWays) {
    if (std::strcmp(way.name, arguments[2]) != 0) continue;
    way.end();
    return 0;
  }
  return 67;
}
