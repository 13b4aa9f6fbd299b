#include "wyl/wylengine/engineoptions.h"

#include <gmock/gmock.h>

#include "wyl/resultcode.h"
#include "wyl/wylbase/peerconnection/mediaoptions.h"
#include "wyl/wylcommon/capabilitytable.h"

namespace rtcimp {
namespace {

using namespace qelv::wyl;

TEST(EngineOptionsTest, ReadsAndWritesTexts) {
  EngineOptions options;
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
    EXPECT_EQ(options.getOption(c.option), c.usual) << c.option;
    EXPECT_EQ(options.setOption(c.option, std::string(c.set)), WYL_Success) << c.option;
    EXPECT_EQ(options.getOption(c.option), c.read) << c.option;
  }
  EXPECT_EQ(getPreferredVideoCodecName(), "H265");
  for (const EngineOption refused : {eo_rest_uri, eo_reserved_13, static_cast<EngineOption>(500)}) {
    EXPECT_EQ(options.setOption(refused, std::string("x")), WYL_Error_Not_Implemented);
    EXPECT_EQ(options.getOption(refused), "");
  }
  const float usual = 1.0f;  // These outlive the engine.
  options.setOption(eo_audio_agc_RecordGainMultipleValue, &usual);
}

TEST(EngineOptionsTest, TheDefaultCapabilityQualityAndRatioFollowEachOther) {
  const auto table = CapabilityTable::Current();
  EngineOptions options;
  EXPECT_EQ(toString(options.get<CameraCapability>(eo_camera_capability_default)), "[ 320 * 240, 10,:0,0,0,0]");

  EXPECT_EQ(options.setOption(eo_camera_capability_default, std::string(R"({"width":1280,"height":720})")), 0);
  EXPECT_EQ(toString(options.get<CameraCapability>(eo_camera_capability_default)), "[ 1280 * 720, 10,:0,0,0,0]");
  EXPECT_EQ(options.getOption(eo_video_quality_default), "high");
  EXPECT_EQ(options.getOption(eo_video_ratio_default), "16_9");

  options.setOption(eo_video_quality_default, std::string("normal"));
  EXPECT_EQ(options.getOption(eo_camera_capability_default), "{\"height\":360,\"maxFPS\":10,\"width\":640}\n");

  for (const char* refused : {R"({"width":1281,"height":720})", R"({"width":[],"height":720})", "no json", "7"}) {
    EXPECT_EQ(options.setOption(eo_camera_capability_default, std::string(refused)),
              WYL_Error_Video_NotSupportResolution);
  }
  SetDefaultCapability(table.rows[table.defaultRow]);
}

}  // namespace
}  // namespace rtcimp
