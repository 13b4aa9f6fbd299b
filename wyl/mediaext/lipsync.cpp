#include "wyl/mediaext/lipsync.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <utility>
#include <vector>

#include "rtc_base/task_utils/repeating_task.h"
#include "system_wrappers/include/ntp_time.h"
#include "wyl/mediaext/call/calldecorator.h"

namespace rtcimp {
namespace {

constexpr int kLongestWaitMs = 100;
constexpr int kUnnoticedMs = 30;
constexpr int kAheadMs = 90;    // Nobody minds a voice that comes so much before its lips.
constexpr int kFastestMs = 80;  // Faster changes of a voice can be heard.

/// False when nothing has come since the last time, or too little to tell.
bool measure(const absl::optional<webrtc::Syncable::Info>& info,
             std::optional<webrtc::StreamSynchronization::Measurements>& measurements) {
  if (!info) return false;
  const webrtc::NtpTime captured(info->capture_time_ntp_secs, info->capture_time_ntp_frac);
  const webrtc::NtpTime expected = measurements->rtp_to_ntp.Estimate(info->capture_time_source_clock);
  // The clock of a voice stands still while another microphone is opened. What was before would count for a minute.
  if (expected.Valid() && std::abs(expected.ToMs() - captured.ToMs()) > kUnnoticedMs) measurements.emplace();

  const int64_t before = std::exchange(measurements->latest_receive_time_ms, info->latest_receive_time_ms);
  measurements->latest_timestamp = info->latest_received_capture_timestamp;
  const auto result = measurements->rtp_to_ntp.UpdateMeasurements(captured, info->capture_time_source_clock);
  return result != webrtc::RtpToNtpEstimator::kInvalidMeasurement && before != info->latest_receive_time_ms;
}

}  // namespace

void LipSync::update() {
  const auto voice = voice_.GetInfo(), picture = picture_.GetInfo();
  const bool isHeard = measure(voice, heard_), isSeen = measure(picture, seen_);
  if (!isSeen) return wait(0);
  int laterMs = 0;  // Than the voice does the picture come.
  if (!isHeard || !webrtc::StreamSynchronization::ComputeRelativeDelay(*heard_, *seen_, &laterMs)) return;
  laterMs += picture->current_delay_ms - voice->current_delay_ms;
  if (laterMs + voiceMs_ > 0) laterMs = std::max(laterMs - kAheadMs, -voiceMs_);
  if (std::abs(laterMs) < kUnnoticedMs) return;
  wait(std::clamp(voiceMs_ + std::clamp(laterMs / 2, -kFastestMs, kFastestMs), -kLongestWaitMs, kLongestWaitMs));
}

void LipSync::wait(int voiceMs) {
  if (std::exchange(voiceMs_, voiceMs) == voiceMs) return;
  voice_.SetMinimumPlayoutDelay(std::max(0, voiceMs));
  picture_.SetMinimumPlayoutDelay(std::max(0, -voiceMs));
}

namespace {

/// Lives on the media engine's worker thread, like every call.
class LipSyncCall : public CallDecorator {
 public:
  LipSyncCall(webrtc::CallFactoryInterface& innerCalls, const webrtc::CallConfig& config)
      : CallDecorator(innerCalls, config),
        updates_(webrtc::RepeatingTaskHandle::DelayedStart(worker_thread(), kInterval, [this] {
          for (const Voice& voice : voices_) {
            if (voice.lips) voice.lips->update();
          }
          return kInterval;
        })) {}
  ~LipSyncCall() override { updates_.Stop(); }

  webrtc::AudioReceiveStreamInterface* CreateAudioReceiveStream(
      const webrtc::AudioReceiveStreamInterface::Config& config) override {
    webrtc::AudioReceiveStreamInterface::Config own = config;
    std::string person = std::exchange(own.sync_group, "");
    auto* const stream = inner().CreateAudioReceiveStream(own);
    voices_.push_back({dynamic_cast<webrtc::Syncable*>(stream), std::move(person)});
    pair();
    return stream;
  }
  void DestroyAudioReceiveStream(webrtc::AudioReceiveStreamInterface* stream) override {
    std::erase_if(voices_,
                  [gone = dynamic_cast<webrtc::Syncable*>(stream)](const Voice& v) { return v.stream == gone; });
    inner().DestroyAudioReceiveStream(stream);
  }
  void OnUpdateSyncGroup(webrtc::AudioReceiveStreamInterface& stream, absl::string_view person) override {
    for (Voice& voice : voices_) {
      if (voice.stream == dynamic_cast<webrtc::Syncable*>(&stream)) voice.person = std::string(person);
    }
    pair();
  }

  webrtc::VideoReceiveStreamInterface* CreateVideoReceiveStream(
      webrtc::VideoReceiveStreamInterface::Config config) override {
    std::string person = std::exchange(config.sync_group, "");
    auto* const stream = inner().CreateVideoReceiveStream(std::move(config));
    pictures_.push_back({dynamic_cast<webrtc::Syncable*>(stream), std::move(person)});
    pair();
    return stream;
  }
  void DestroyVideoReceiveStream(webrtc::VideoReceiveStreamInterface* stream) override {
    std::erase_if(pictures_,
                  [gone = dynamic_cast<webrtc::Syncable*>(stream)](const Picture& p) { return p.stream == gone; });
    pair();
    inner().DestroyVideoReceiveStream(stream);
  }

 private:
  static constexpr auto kInterval = webrtc::TimeDelta::Seconds(1);

  struct Picture {
    webrtc::Syncable* stream;
    std::string person;
  };
  struct Voice {
    webrtc::Syncable* stream;
    std::string person;
    webrtc::Syncable* picture = nullptr;
    std::unique_ptr<LipSync> lips = nullptr;  ///< With that picture.
  };

  /// Each voice with the first picture of the same person.
  void pair() {
    for (Voice& voice : voices_) {
      const auto found = std::ranges::find(pictures_, voice.person, &Picture::person);
      webrtc::Syncable* const picture = voice.person.empty() || found == pictures_.end() ? nullptr : found->stream;
      if (std::exchange(voice.picture, picture) == picture) continue;
      voice.lips = picture ? std::make_unique<LipSync>(*voice.stream, *picture) : nullptr;
      if (!picture) voice.stream->SetMinimumPlayoutDelay(0);
    }
  }

  std::vector<Voice> voices_;
  std::vector<Picture> pictures_;
  webrtc::RepeatingTaskHandle updates_;
};

}  // namespace

std::unique_ptr<webrtc::CallFactoryInterface> CreateLipSyncCallFactory(
    std::unique_ptr<webrtc::CallFactoryInterface> inner) {
  return std::make_unique<DecoratedCalls<LipSyncCall>>(std::move(inner));
}

}  // namespace rtcimp
