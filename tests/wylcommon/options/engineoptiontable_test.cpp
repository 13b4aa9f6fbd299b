#include "wyl/wylcommon/options/engineoptiontable.h"

#include <gmock/gmock.h>

#include "wyl/resultcode.h"
#include "wyl/wylcommon/options/rtcoption.h"
#include "wyl/wylcommon/values/capabilitytable.h"

namespace rtcimp {
namespace {

using namespace qelv::wyl;

TEST(EngineOptionTableTest, HasAWordOrANumberForEachValue) {
  RTCOption options;
  const struct {
    EngineOption option;
    const char* usual;
    const char* set;
    const char* read;
  } cases[] = {
      {eo_rest_use_get, "true", "FALSE", "false"},
      {eo_reserved_12, "true", "false", "false"},
      {eo_audio_aec_Enable, "true", "true", "true"},
      {eo_video_codec_priority, "vp8", "H265", "h265"},
      {eo_video_subscribe_quality_default, "low", "high", "high"},
      {eo_video_ratio_default, "cif", "16_9", "16_9"},
      {eo_video_quality_default, "low", "whatever", "normal"},
      {eo_mcu_region, "", "north", "north"},
      {eo_media_server_port, "0", "3478", "3478"},
      {eo_audio_agc_RecordGainMultipleValue, "1.000000", "2.5", "2.500000"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(options.getText(c.option), c.usual) << c.option;
    EXPECT_EQ(options.setText(c.option, c.set), WYL_Success) << c.option;
    EXPECT_EQ(options.getText(c.option), c.read) << c.option;
  }
  EXPECT_EQ(options.get<int32_t>(eo_video_codec_priority), static_cast<int32_t>(VideoCodec::h265));
  for (const EngineOption refused : {eo_rest_uri, eo_reserved_13, static_cast<EngineOption>(500)}) {
    EXPECT_EQ(options.setText(refused, "x"), WYL_Error_Not_Implemented);
    EXPECT_EQ(options.getText(refused), "");
  }
}

TEST(EngineOptionTableTest, SaysWhatOutlivesTheEngine) {
  RTCOption options;
  options.setText(eo_mcu_region, "north");
  options.setText(eo_audio_aec_Enable, "false");
  options.setText(eo_network_ignore_mask, "3");
  options.beginAnew();
  EXPECT_EQ(options.getText(eo_mcu_region), "");
  EXPECT_EQ(options.getText(eo_audio_aec_Enable), "false");
  EXPECT_EQ(options.get<int32_t>(eo_network_ignore_mask), 3);
  EXPECT_EQ(options.getText(eo_network_ignore_mask), "") << "Applications cannot read it.";
}

TEST(EngineOptionTableTest, TheDefaultCapabilityQualityAndRatioFollowEachOther) {
  const auto table = CapabilityTable::Current();
  RTCOption options;
  EXPECT_EQ(toString(options.capability()), "[ 320 * 240, 10,:0,0,0,0]");

  const auto set = [&](const CameraCapability& capability) {
    return options.setOption(eo_camera_capability_default, &capability);
  };
  EXPECT_EQ(set({.width = 1280, .height = 720}), WYL_Success);
  EXPECT_EQ(toString(options.capability()), "[ 1280 * 720, 10,:0,0,0,0]");
  EXPECT_EQ(options.getText(eo_video_quality_default), "high");
  EXPECT_EQ(options.getText(eo_video_ratio_default), "16_9");

  options.setText(eo_video_quality_default, "normal");
  EXPECT_EQ(toString(options.capability()), "[ 640 * 360, 10,:0,0,0,0]");
  for (const CameraCapability& refused : {CameraCapability{.width = 1281, .height = 720}, CameraCapability{}}) {
    EXPECT_EQ(set(refused), WYL_Error_Video_NotSupportResolution);
  }
  SetDefaultCapability(table.rows[table.defaultRow]);
}

}  // namespace
}  // namespace rtcimp
