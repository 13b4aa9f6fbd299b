#include "wyl/thread/listeners.h"

#include <gmock/gmock.h>

#include <functional>
#include <string>
#include <vector>

#include "tests/support/fakedevices.h"

namespace {

using qelv::wyl::Microphone;

class Ear : public qelv::wyl::MicrophoneListener {
 public:
  void OnMicrophonePlugin(const Microphone& microphone) override {
    heard.push_back(microphone.id);
    whenCalled();
  }

  std::vector<std::string> heard;
  std::function<void()> whenCalled = [] {};
};

TEST(ListenersTest, EachIsCalledOnceUntilItIsRemoved) {
  const auto thread = rtc::Thread::Create();
  thread->Start();
  wyltest::FakeDevices devices(thread.get());
  Ear first, second;
  devices.registerMicrophoneListener(&first);
  devices.registerMicrophoneListener(&first);
  devices.registerMicrophoneListener(&second);
  devices.registerMicrophoneListener(nullptr);
  first.whenCalled = [&] { devices.unregisterMicrophoneListener(&first); };  // From within its callback.

  devices.plugMicrophone("usb");
  devices.plugMicrophone("headset");
  thread->BlockingCall([] {});

  EXPECT_THAT(first.heard, testing::ElementsAre("usb"));
  EXPECT_THAT(second.heard, testing::ElementsAre("usb", "headset"));

  thread->PostTask([&] { devices.plugMicrophone("late"); });
  devices.unregisterMicrophoneListener(&second);
  const std::vector<std::string> heard = second.heard;
  thread->BlockingCall([] {});
  EXPECT_EQ(second.heard, heard);
}

}  // namespace
