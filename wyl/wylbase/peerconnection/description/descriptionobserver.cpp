#include "wyl/wylbase/peerconnection/description/descriptionobserver.h"

#include <utility>

#include "api/make_ref_counted.h"
#include "wyl/log/log.h"

namespace rtcimp {

std::string SynchronizeObserver::GetError() { return Wait() ? error_ : "the media engine has not answered"; }

bool SynchronizeObserver::Wait() { return done_.Wait(std::exchange(patience_, webrtc::TimeDelta::Zero())); }

void SynchronizeObserver::Succeed() {
  success_ = true;
  done_.Set();
}

void SynchronizeObserver::Fail(std::string error) {
  error_ = std::move(error);
  done_.Set();
}

rtc::scoped_refptr<StreamOptCreateSessionDescriptionObserver> StreamOptCreateSessionDescriptionObserver::Create(
    webrtc::TimeDelta limit) {
  return rtc::make_ref_counted<StreamOptCreateSessionDescriptionObserver>(limit);
}

std::unique_ptr<webrtc::SessionDescriptionInterface> StreamOptCreateSessionDescriptionObserver::GetDescription() {
  return Wait() ? std::move(description_) : nullptr;
}

void StreamOptCreateSessionDescriptionObserver::OnSuccess(webrtc::SessionDescriptionInterface* description) {
  if (!description) return Fail("no description");
  WYL_LOG_OF(this, INFO) << "create session desciption success! desc = " << LoggedObject{description};
  description_.reset(description);
  Succeed();
}

void StreamOptCreateSessionDescriptionObserver::OnFailure(webrtc::RTCError error) {
  WYL_LOG_OF(this, ERROR) << "create session desciption failed: " << error.message();
  Fail(error.message());
}

rtc::scoped_refptr<StreamOptSetSessionDescriptionObserver> StreamOptSetSessionDescriptionObserver::Create(
    webrtc::TimeDelta limit) {
  return rtc::make_ref_counted<StreamOptSetSessionDescriptionObserver>(limit);
}

void StreamOptSetSessionDescriptionObserver::OnSuccess() {
  WYL_LOG_OF(this, INFO) << "set session desciption success!";
  Succeed();
}

void StreamOptSetSessionDescriptionObserver::OnFailure(webrtc::RTCError error) {
  WYL_LOG_OF(this, INFO) << "set session desciption failed: " << error.message();
  Fail(error.message());
}

}  // namespace rtcimp
