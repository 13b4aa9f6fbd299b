#include "wyl/stream/fieldtrials.h"

#include "absl/strings/match.h"
#include "absl/strings/str_replace.h"
#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"
#include "system_wrappers/include/field_trial.h"

namespace rtcimp {
namespace {

/// The media engine knows "WebRTC-RsFEC" by the name of its own scheme, see `CreateRsfecCallFactory`.
///
/// The last two are for the beginning of a call. Pictures get small at once when the rate first falls to such a share
/// of what it began with: a thin link would be busy for many seconds with large key frames, of which none gets through.
/// If it is no thin link, they are large again as soon as small ones look good, in one step and not in five.
constexpr char kTrials[] =
    "WebRTC-RsFEC/Enabled/WebRTC-Audio-SendSideBwe/Enabled/UseTwccPlrForAna/Enabled/"
    "WebRTC-FlexFEC-03/Enabled/WebRTC-FlexFEC-03-Advertised/Enabled/"
    "WebRTC-Video-QualityScalerSettings/initial_bitrate_interval_ms:86400000,initial_bitrate_factor:70%/"
    "WebRTC-Video-QualityRampupSettings/min_pixels:0,min_duration_ms:0,max_bitrate_factor:0/";

/// The media engine keeps the pointer and reads it on all its threads: it is set before there are any, and what changes
/// later is kept apart. Only the kit asks for the trials that change.
[[maybe_unused]] const bool givenToEngineAtLoad = [] {
  webrtc::field_trial::InitFieldTrialsFromString(kTrials);
  return true;
}();

struct Trials {
  webrtc::Mutex lock;
  std::string text RTC_GUARDED_BY(lock) = kTrials;
};

Trials& current() {
  static auto& trials = *new Trials;
  return trials;
}

}  // namespace

bool IsFieldTrialEnabled(const std::string& name) {
  webrtc::MutexLock lock(&current().lock);
  return absl::StrContains("/" + current().text, "/" + name + "/Enabled");
}

void EnableRsFecFieldTrial(bool enable) {
  webrtc::MutexLock lock(&current().lock);
  SetFieldTrialEnabled(current().text, "WebRTC-RsFEC", enable);
}

void SetFieldTrialEnabled(std::string& trials, const std::string& trial, bool enable) {
  std::string wanted = trial + "/Enabled/", other = trial + "/Disabled/";
  if (!enable) wanted.swap(other);
  if (absl::StrContains(trials, trial)) {
    absl::StrReplaceAll({{other, wanted}}, &trials);
  } else {
    trials += wanted;
  }
}

}  // namespace rtcimp
