#include "wyl/wylbase/peerconnection/description/descriptionobserver.h"

#include <gmock/gmock.h>

#include <memory>

#include "rtc_base/thread.h"

namespace {

using rtcimp::StreamOptCreateSessionDescriptionObserver;
using rtcimp::StreamOptSetSessionDescriptionObserver;

/// As the media engine does it: the caller owns the result.
webrtc::SessionDescriptionInterface* newDescription() {
  constexpr char kEmpty[] = "v=0\r\no=- 0 0 IN IP4 0.0.0.0\r\ns=-\r\nt=0 0\r\n";
  return webrtc::CreateSessionDescription(webrtc::SdpType::kOffer, kEmpty).release();
}

class DescriptionObserverTest : public testing::Test {
 protected:
  DescriptionObserverTest() { engine_->Start(); }

  /// The media engine holds the observer until it has called it.
  void create(rtc::scoped_refptr<webrtc::CreateSessionDescriptionObserver> observer) {
    engine_->PostTask([observer = std::move(observer)] { observer->OnSuccess(newDescription()); });
  }

  const std::unique_ptr<rtc::Thread> engine_ = rtc::Thread::Create();
};

TEST_F(DescriptionObserverTest, WaitsForADescription) {
  const auto observer = StreamOptCreateSessionDescriptionObserver::Create();
  create(observer);

  EXPECT_TRUE(observer->CheckCreateDescSuccess());
  EXPECT_TRUE(observer->GetDescription());
}

TEST_F(DescriptionObserverTest, TellsWhatWentWrong) {
  const auto created = StreamOptCreateSessionDescriptionObserver::Create();
  const auto set = StreamOptSetSessionDescriptionObserver::Create();
  webrtc::CreateSessionDescriptionObserver& creation = *created;
  webrtc::SetSessionDescriptionObserver& setting = *set;
  engine_->PostTask([&] {
    creation.OnFailure(webrtc::RTCError(webrtc::RTCErrorType::INTERNAL_ERROR, "closed"));
    setting.OnFailure(webrtc::RTCError(webrtc::RTCErrorType::INVALID_PARAMETER, "no candidates"));
  });

  EXPECT_FALSE(created->CheckCreateDescSuccess());
  EXPECT_FALSE(created->GetDescription());
  EXPECT_EQ(created->GetError(), "closed");
  EXPECT_FALSE(set->CheckSetDescSuccess());
  EXPECT_EQ(set->GetError(), "no candidates");
}

TEST_F(DescriptionObserverTest, KeepsWhatComesTooLate) {
  const auto given = StreamOptCreateSessionDescriptionObserver::Create(webrtc::TimeDelta::Zero());
  const auto fetched = StreamOptCreateSessionDescriptionObserver::Create(webrtc::TimeDelta::Zero());
  EXPECT_FALSE(given->CheckCreateDescSuccess());
  EXPECT_FALSE(fetched->GetDescription());

  create(given);
  create(fetched);
  engine_->BlockingCall([] {});

  EXPECT_TRUE(fetched->GetDescription());  // The other one goes with its observer.
}

}  // namespace
