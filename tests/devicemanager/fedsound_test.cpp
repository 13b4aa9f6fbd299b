#include "wyl/devicemanager/fedsound.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "tests/support/clock.h"

namespace {

using rtcimp::FedSound;

struct Application {
  std::string name;
  std::function<int(int ms)> piecesAt;  ///< That it feeds at that time.
  bool isAheadOnPurpose;
};

class FedSoundTest : public testing::TestWithParam<Application> {};

TEST_P(FedSoundTest, IsNeitherLateNorIncomplete) {
  const wyltest::Clock::Stop stop;
  FedSound sound;
  int fed = 0, heard = 0, waitedMs = 0;
  int16_t fedAt = 0;
  const auto hears = [&] {
    return sound.ReadRecordedData(FedSound::kSampleRate, FedSound::kChannels, &fedAt, sizeof(fedAt)) != 0;
  };
  for (int ms = 0; ms < 60'000; ms += FedSound::kPieceMs) {
    const auto now = static_cast<int16_t>(ms / FedSound::kPieceMs);
    for (int i = GetParam().piecesAt(ms); i > 0; --i, ++fed) sound.add({now});
    if (hears()) {
      ++heard;
      waitedMs = (now - fedAt) * FedSound::kPieceMs;
    }
    wyltest::Clock::skip(FedSound::kPieceMs);
  }
  if (!GetParam().isAheadOnPurpose) {
    EXPECT_LT(waitedMs, 200);
    return;
  }
  while (hears()) ++heard;
  EXPECT_EQ(heard, fed);
}

INSTANTIATE_TEST_SUITE_P(
    , FedSoundTest,
    testing::Values(Application{"LiveWithAStall", [](int ms) { return ms / 800 == 25 ? 0
                                                                      : ms == 20'800 ? 81
                                                                                     : 1; },
                                false},
                    Application{"LiveWithAFastClock", [](int ms) { return ms % 500 == 0 ? 2 : 1; }, false},
                    Application{"OneSecondAhead", [](int ms) { return ms == 0 ? 101 : 1; }, true},
                    Application{"SentencesAtOnce", [](int ms) { return ms % 5000 == 0 ? 400 : 0; }, true}),
    [](const auto& tested) { return tested.param.name; });

}  // namespace
