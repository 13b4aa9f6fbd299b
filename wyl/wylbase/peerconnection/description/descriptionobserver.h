#ifndef WYL_WYLBASE_PEERCONNECTION_DESCRIPTION_DESCRIPTIONOBSERVER_H_
#define WYL_WYLBASE_PEERCONNECTION_DESCRIPTION_DESCRIPTIONOBSERVER_H_

#include <memory>
#include <string>

#include "api/jsep.h"
#include "api/scoped_refptr.h"
#include "api/units/time_delta.h"
#include "rtc_base/event.h"

namespace rtcimp {

/// One call to the media engine whose outcome arrives on the engine's signalling thread, and one thread that waits for
/// it. The first question waits until the limit, later ones only see what has arrived since.
class SynchronizeObserver {
 public:
  static constexpr webrtc::TimeDelta kLimit = webrtc::TimeDelta::Seconds(5);

  std::string GetError();

 protected:
  explicit SynchronizeObserver(webrtc::TimeDelta limit) : patience_(limit) {}
  ~SynchronizeObserver() = default;

  bool Wait();
  bool IsSuccess() { return Wait() && success_; }

  /// The outcome, and the last thing that its callback does.
  void Succeed();
  void Fail(std::string error);

 private:
  rtc::Event done_{/*manual_reset=*/true, /*initially_signaled=*/false};
  webrtc::TimeDelta patience_;

  // As the results of derived classes: written before `done_` is set, read only after.
  bool success_ = false;
  std::string error_;
};

/// For `CreateOffer` and `CreateAnswer`. A description that nobody fetches goes with its observer.
class StreamOptCreateSessionDescriptionObserver : public webrtc::CreateSessionDescriptionObserver,
                                                  public SynchronizeObserver {
 public:
  static rtc::scoped_refptr<StreamOptCreateSessionDescriptionObserver> Create(webrtc::TimeDelta limit = kLimit);

  bool CheckCreateDescSuccess() { return IsSuccess(); }

  /// Null when there is none, or when it was fetched before.
  std::unique_ptr<webrtc::SessionDescriptionInterface> GetDescription();

 protected:
  using SynchronizeObserver::SynchronizeObserver;

 private:
  void OnSuccess(webrtc::SessionDescriptionInterface* description) override;
  void OnFailure(webrtc::RTCError error) override;

  std::unique_ptr<webrtc::SessionDescriptionInterface> description_;
};

/// For `SetLocalDescription` and `SetRemoteDescription`.
class StreamOptSetSessionDescriptionObserver : public webrtc::SetSessionDescriptionObserver,
                                               public SynchronizeObserver {
 public:
  static rtc::scoped_refptr<StreamOptSetSessionDescriptionObserver> Create(webrtc::TimeDelta limit = kLimit);

  bool CheckSetDescSuccess() { return IsSuccess(); }

 protected:
  using SynchronizeObserver::SynchronizeObserver;

 private:
  void OnSuccess() override;
  void OnFailure(webrtc::RTCError error) override;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_DESCRIPTION_DESCRIPTIONOBSERVER_H_
