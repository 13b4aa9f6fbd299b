#include "wyl/wylcommon/options/rtcoption.h"

#include <gmock/gmock.h>

#include <limits>

#include "tests/support/foreignuser.h"
#include "tests/support/loggedlines.h"
#include "wyl/resultcode.h"

namespace rtcimp {
namespace {

using namespace qelv::wyl;
using testing::SizeIs;

class RTCOptionTest : public testing::Test {
 protected:
  template <typename Value>
  int set(EngineOption option, Value value) {
    return store_.setOption(option, &value);
  }
  template <typename Value>
  Value get(EngineOption option) {
    Value value{};
    EXPECT_EQ(store_.getOption(option, &value), WYL_Success) << option;
    return value;
  }

  const wyltest::LoggedLines log_;
  RTCOption store_;
};

TEST_F(RTCOptionTest, KeepsAValueOfEachType) {
  EXPECT_TRUE(get<bool>(eo_audio_aec_Enable));
  EXPECT_EQ(set(eo_audio_aec_Enable, false), WYL_Success);
  EXPECT_FALSE(get<bool>(eo_audio_aec_Enable));
  EXPECT_THAT(log_.with(": setOption: type=18eo_audio_aec_Enable, value=0\n"), SizeIs(1));

  EXPECT_EQ(set(eo_test_rtc_string_1, std::string("text")), WYL_Success);
  EXPECT_EQ(get<std::string>(eo_test_rtc_string_1), "text");
  EXPECT_EQ(set(eo_test_rtc_int_1, -7), WYL_Success);
  EXPECT_EQ(get<int32_t>(eo_test_rtc_int_1), -7);
}

TEST_F(RTCOptionTest, RefusesGainsOutOfRangeAndKeepsTheOldOne) {
  for (float gain : {0.2f, 10.0f}) {
    EXPECT_EQ(set(eo_audio_agc_RecordGainMultipleValue, gain), WYL_Success);
    EXPECT_EQ(get<float>(eo_audio_agc_RecordGainMultipleValue), gain);
  }
  for (float gain : {0.19f, 10.5f, std::numeric_limits<float>::quiet_NaN()}) {
    EXPECT_EQ(set(eo_audio_agc_RecordGainMultipleValue, gain), WYL_Error_Invalid_Arg) << gain;
  }
  EXPECT_EQ(get<float>(eo_audio_agc_RecordGainMultipleValue), 10.0f);
  EXPECT_EQ(get<float>(eo_audio_agc_PlayoutGainMultipleValue), 1.0f);
  EXPECT_THAT(log_.with(": setOption: invalid value: [0.2, 10.0], curr=10.5\n"), SizeIs(1));
}

TEST_F(RTCOptionTest, TextsAreTheSameInEveryLanguage) {
  const wyltest::ForeignUser german("de_DE");
  EXPECT_EQ(store_.setText(eo_audio_agc_RecordGainMultipleValue, "0.5"), WYL_Success);
  EXPECT_EQ(get<float>(eo_audio_agc_RecordGainMultipleValue), 0.5f);
  EXPECT_EQ(store_.setText(eo_audio_agc_RecordGainMultipleValue, " +1.5"), WYL_Success);
  EXPECT_EQ(store_.getText(eo_audio_agc_RecordGainMultipleValue), "1.500000");
  EXPECT_EQ(store_.setText(eo_audio_agc_RecordGainMultipleValue, "louder"), WYL_Error_Invalid_Arg);
}

TEST_F(RTCOptionTest, RefusesLocalRenderRatesOutOfRange) {
  for (int rate : {0, 4}) EXPECT_EQ(set(eo_video_localrender_lowfps, rate), WYL_Error_Invalid_Arg);
  EXPECT_EQ(get<int32_t>(eo_video_localrender_lowfps), 3);
  EXPECT_EQ(set(eo_video_localrender_lowfps, 1), WYL_Success);
  EXPECT_EQ(get<int32_t>(eo_video_localrender_lowfps), 1);
}

TEST_F(RTCOptionTest, LeavesWhatItDoesNotSupportAlone) {
  for (EngineOption option : {eo_audio_aec_AudioDelayOffset, eo_dump_audio_pcm_record, eo_rest_uri}) {
    int untouched = 5;
    EXPECT_EQ(store_.setOption(option, &untouched), WYL_Error_Not_Implemented);
    EXPECT_EQ(store_.getOption(option, &untouched), WYL_Error_Not_Implemented);
    EXPECT_EQ(untouched, 5);
  }
  EXPECT_THAT(log_.with("This param is not supported."), SizeIs(2));
}

TEST_F(RTCOptionTest, TakesMagnificationWithoutEverTurningItOn) {
  EXPECT_EQ(set(eo_use_magnification, true), WYL_Success);
  bool on = true;
  EXPECT_EQ(store_.getOption(eo_use_magnification, &on), WYL_Success);
  EXPECT_FALSE(on);
}

}  // namespace
}  // namespace rtcimp
