#include "wyl/mediaext/patientice.h"

#include <algorithm>
#include <string>
#include <utility>

#include "api/make_ref_counted.h"
#include "api/transport/field_trial_based_config.h"
#include "p2p/base/basic_ice_controller.h"
#include "p2p/base/default_ice_transport_factory.h"
#include "rtc_base/time_utils.h"
#include "wyl/wylcommon/values/returntimes.h"

namespace rtcimp {
namespace {

using cricket::Connection;

/// Chooses the way that media take, and which to try next. On "rtc network_thread".
class PatientIceController final : public cricket::BasicIceController {
 public:
  using BasicIceController::BasicIceController;

 private:
  // In milliseconds.
  static constexpr int kDoubt = 250;
  static constexpr int kPauseInDoubt = 50;
  static constexpr int kPauseWhileSilent = 200;
  static constexpr int kMostSilence = returning::kSilentWay.ms<int>();

  void SetSelectedConnection(const Connection* connection) override {
    selected_ = connection;
    BasicIceController::SetSelectedConnection(connection);
  }
  void OnConnectionDestroyed(const Connection* connection) override {
    if (selected_ == connection) selected_ = nullptr;
    BasicIceController::OnConnectionDestroyed(connection);
  }

  /// Whoever joins is in a hurry; whoever waits is not. A way on which nothing comes is asked more often, since checks
  /// and answers get lost on the best of them.
  PingResult SelectConnectionToPing(int64_t lastSent) override {
    const int64_t now = rtc::TimeMillis();
    const bool isInDoubt = selected_ && selected_->receiving() && now - selected_->last_received() > kDoubt;
    if (isInDoubt && now - lastSent >= kPauseInDoubt) return {selected_, kPauseInDoubt};
    const bool isWaiting = !isAnswered_ && (wasAnswered_ || now - begun_ > kMostSilence);
    if (isWaiting && now - lastSent < kPauseWhileSilent) return {nullptr, kPauseWhileSilent / 4};
    return BasicIceController::SelectConnectionToPing(lastSent);
  }

  /// Is called whenever a way begins or ends to work, and after `recheck_event`.
  SwitchResult SortAndSwitchConnection(cricket::IceSwitchReason reason) override {
    SwitchResult result = BasicIceController::SortAndSwitchConnection(reason);
    const auto ways = connections();
    const auto works = [](const Connection* way) { return way->writable() && way->receiving(); };
    const auto working = std::find_if(ways.begin(), ways.end(), works);
    const bool isSelectedSilent = selected_ && !selected_->receiving();
    if (working != ways.end() && isSelectedSilent) result.connection = *working;  // The engine would wait for that one.

    const bool isReceiving =
        std::any_of(ways.begin(), ways.end(), [](const Connection* way) { return way->receiving(); });
    const bool wasAnswered = std::exchange(isAnswered_, isAnswered_ ? isReceiving : working != ways.end());
    wasAnswered_ |= isAnswered_;
    if (!isAnswered_) forgetFailures(/*isNew=*/wasAnswered, reason, result);
    return result;
  }

  /// A way that has forgotten its past does not count as lost. It is not used either, so that no media are sent into
  /// the void and the estimate of the bandwidth survives.
  void forgetFailures(bool isNew, cricket::IceSwitchReason reason, SwitchResult& result) {
    const int64_t now = rtc::TimeMillis();
    if (isNew || now - silentSince_ >= kMostSilence) {
      silentSince_ = now;
      for (const Connection* const way : connections()) {
        // One that is not active, nor given up for a better one, timed out while this thread stood still.
        if (way->active() || !way->pruned()) result.connections_to_forget_state_on.push_back(way);
      }
    }
    if (!result.recheck_event) result.recheck_event.emplace(reason, kMostSilence);
  }

  const Connection* selected_ = nullptr;
  bool isAnswered_ = false;
  bool wasAnswered_ = false;
  const int64_t begun_ = rtc::TimeMillis();
  int64_t silentSince_ = begun_;  // Or since the ways last forgot.
};

/// Those of the process, but a way that is not answered is kept for a day, and not for 30 s.
class PatientTrials final : public webrtc::FieldTrialsView {
 public:
  PatientTrials() = default;

  std::string Lookup(absl::string_view key) const override {
    return key == "WebRTC-IceFieldTrials" ? "dead_connection_timeout_ms:86400000" : trials_.Lookup(key);
  }

 private:
  webrtc::FieldTrialBasedConfig trials_;
};

class PatientIceFactory final : public webrtc::IceTransportFactory, private cricket::IceControllerFactoryInterface {
  rtc::scoped_refptr<webrtc::IceTransportInterface> CreateIceTransport(const std::string& name, int component,
                                                                       webrtc::IceTransportInit parts) override {
    static const PatientTrials trials{};
    parts.set_field_trials(&trials);
    parts.set_ice_controller_factory(this);
    return rtc::make_ref_counted<webrtc::DefaultIceTransport>(
        cricket::P2PTransportChannel::Create(name, component, std::move(parts)));
  }

  std::unique_ptr<cricket::IceControllerInterface> Create(const cricket::IceControllerFactoryArgs& arguments) override {
    return std::make_unique<PatientIceController>(arguments);
  }
};

}  // namespace

std::unique_ptr<webrtc::IceTransportFactory> CreatePatientIce() { return std::make_unique<PatientIceFactory>(); }

}  // namespace rtcimp
