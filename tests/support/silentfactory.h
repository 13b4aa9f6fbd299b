#ifndef TESTS_SUPPORT_SILENTFACTORY_H_
#define TESTS_SUPPORT_SILENTFACTORY_H_

#include "api/task_queue/default_task_queue_factory.h"
#include "tests/support/mediapair.h"
#include "wyl/mediaext/peerfactorybuilder.h"

namespace wyltest {

/// The kit's factory on threads of the test's own, without sound.
inline rtc::scoped_refptr<webrtc::PeerConnectionFactoryInterface> silentFactory(rtcimp::ThreadManager& threads) {
  const auto silence = threads.getWorkerThread()->BlockingCall([] {
    const auto queues = webrtc::CreateDefaultTaskQueueFactory();
    return webrtc::AudioDeviceModule::Create(webrtc::AudioDeviceModule::kDummyAudio, queues.get());
  });
  return withLoopback(rtcimp::BuildPeerFactory(threads, silence));
}

}  // namespace wyltest

#endif  // TESTS_SUPPORT_SILENTFACTORY_H_
