#include "wyl/mediaext/call/iceroundtrip.h"

#include <map>

#include "logging/rtc_event_log/events/rtc_event_ice_candidate_pair.h"
#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"

namespace rtcimp {
namespace {

using webrtc::IceCandidatePairEventType;

/// Later answers tell nothing.
constexpr int64_t kPatienceMs = 5'000;

class IceRoundTrip final : public webrtc::RtcEventLog {
 public:
  std::optional<int64_t> ms() const {
    webrtc::MutexLock lock(&lock_);
    return ms_;
  }

  bool StartLogging(std::unique_ptr<webrtc::RtcEventLogOutput> /*output*/, int64_t /*periodMs*/) override {
    return false;
  }
  void StopLogging() override {}
  void Log(std::unique_ptr<webrtc::RtcEvent> event) override {
    if (event->GetType() != webrtc::RtcEventIceCandidatePair::kType) return;
    const auto& check = static_cast<const webrtc::RtcEventIceCandidatePair&>(*event);
    const int64_t now = check.timestamp_ms();
    webrtc::MutexLock lock(&lock_);
    if (check.type() == IceCandidatePairEventType::kCheckSent) {
      std::erase_if(sent_, [now](const auto& entry) { return now - entry.second > kPatienceMs; });
      sent_[check.transaction_id()] = now;
    } else if (check.type() == IceCandidatePairEventType::kCheckResponseReceived) {
      if (const auto sent = sent_.extract(check.transaction_id())) ms_ = now - sent.mapped();
    }
  }

 private:
  mutable webrtc::Mutex lock_;
  std::map<uint32_t, int64_t> sent_ RTC_GUARDED_BY(lock_);  ///< When, by transaction.
  std::optional<int64_t> ms_ RTC_GUARDED_BY(lock_);
};

class IceRoundTrips final : public webrtc::RtcEventLogFactoryInterface {
  std::unique_ptr<webrtc::RtcEventLog> Create(webrtc::RtcEventLog::EncodingType /*encoding*/) const override {
    return std::make_unique<IceRoundTrip>();
  }
  std::unique_ptr<webrtc::RtcEventLog> CreateRtcEventLog(webrtc::RtcEventLog::EncodingType encoding) override {
    return Create(encoding);
  }
};

}  // namespace

std::unique_ptr<webrtc::RtcEventLogFactoryInterface> CreateIceRoundTrips() { return std::make_unique<IceRoundTrips>(); }

std::optional<int64_t> iceRoundTripMs(const webrtc::RtcEventLog* log) {
  const auto* const checks = dynamic_cast<const IceRoundTrip*>(log);
  return checks ? checks->ms() : std::nullopt;
}

}  // namespace rtcimp
