#include "wyl/stream/fieldtrials.h"

#include <gtest/gtest.h>

#include "rtc_base/experiments/quality_rampup_experiment.h"
#include "rtc_base/experiments/quality_scaler_settings.h"
#include "system_wrappers/include/field_trial.h"
#include "tests/support/foreignuser.h"

namespace {

TEST(FieldTrialsTest, OneTrialIsSwitchedAndTheOthersStay) {
  std::string trials = "A/Enabled/B/Enabled/";
  const struct {
    std::string trial;
    bool enable;
    std::string expected;
  } steps[] = {
      {"A", false, "A/Disabled/B/Enabled/"},
      {"A", false, "A/Disabled/B/Enabled/"},
      {"A", true, "A/Enabled/B/Enabled/"},
      {"C", false, "A/Enabled/B/Enabled/C/Disabled/"},
  };
  for (const auto& step : steps) {
    rtcimp::SetFieldTrialEnabled(trials, step.trial, step.enable);
    EXPECT_EQ(trials, step.expected);
  }
}

TEST(FieldTrialsTest, ForwardErrorCorrectionCanBeSwitchedOff) {
  EXPECT_TRUE(rtcimp::IsFieldTrialEnabled("WebRTC-RsFEC"));
  EXPECT_FALSE(rtcimp::IsFieldTrialEnabled("RsFEC"));

  rtcimp::EnableRsFecFieldTrial(false);
  EXPECT_FALSE(rtcimp::IsFieldTrialEnabled("WebRTC-RsFEC"));

  rtcimp::EnableRsFecFieldTrial(true);
  EXPECT_TRUE(rtcimp::IsFieldTrialEnabled("WebRTC-RsFEC"));
}

TEST(FieldTrialsTest, TheMediaEngineHasThemFromTheStart) {
  EXPECT_TRUE(webrtc::field_trial::IsEnabled("UseTwccPlrForAna"));

  const wyltest::ForeignUser german("de_DE");
  EXPECT_EQ(webrtc::QualityScalerSettings::ParseFromFieldTrials().InitialBitrateFactor(), 0.7);
  EXPECT_EQ(webrtc::QualityRampupExperiment::ParseSettings().MaxBitrateFactor(), 0);
}

}  // namespace
