#include "wyl/wylcommon/options/engineoptiontable.h"

#include <algorithm>

#include "wyl/wylcommon/values/codecfacts.h"

namespace rtcimp {

using namespace qelv::wyl;  // Every option's name stands there.

namespace {

constexpr auto kProcess = EngineOptionRow::Life::process;
constexpr auto kWriteOnly = EngineOptionRow::Access::writeOnly;
constexpr auto kNoAccess = EngineOptionRow::Access::none;

OptionWords codecWords() {
  OptionWords words;
  for (const VideoCodec codec : kVideoCodecs) words.emplace_back(factsOf(codec).word, static_cast<int32_t>(codec));
  return words;
}

}  // namespace

const std::vector<EngineOptionRow>& engineOptionTable() {
  static const auto& words = *new std::vector<OptionWords>{
      {{"normal", 2}, {"low", 1}, {"high", 4}},
      {{"4_3", 0}, {"16_9", 1}, {"cif", 2}},
      codecWords(),
  };
  const OptionWords *const qualities = &words[0], *const ratios = &words[1], *const codecs = &words[2];
  const std::string empty;

  static const auto& table = *new std::vector<EngineOptionRow>{
      {eo_default_camera_by_type, {false}},
      {eo_video_quality_default, {1, qualities}},
      {eo_video_ratio_default, {2, ratios}},
      {eo_video_subscribe_quality_default, {1, qualities}},
      {eo_video_publish_assist_streams, {false}},
      {eo_video_codec_priority, {0, codecs}},
      {eo_media_connect_type, {false}},
      {eo_reserved_9, {true}},
      {eo_video_capability_16byte_align, {false}},
      {eo_video_swap_size_by_rotation, {true}},
      {eo_mcu_region, {empty}},
      {eo_media_server_host, {empty}},
      {eo_media_server_port, {0}},
      {eo_reserved_26, {true}},
      {eo_reserved_27, {true}},
      {eo_video_enable_simulcast, {false}},
      {eo_rest_use_get, {true}},
      {eo_reserved_1000, {true}},
      {eo_hardware_identifier, {empty}},

      {eo_audio_agc_PlayoutGainMultipleValue,
       {1.0f, nullptr, 0.2f, 10.0f},
       kProcess,
       "type=15eo_audio_agc_PlayoutGainMultipleValue, value="},
      {eo_audio_agc_RecordGainMultipleValue,
       {1.0f, nullptr, 0.2f, 10.0f},
       kProcess,
       "type=16eo_audio_agc_RecordGainMultipleValue, value="},
      {eo_audio_aec_AudioDelayOffset, {0}, kProcess, "type=17eo_audio_aec_AudioDelayOffset", kNoAccess},
      {eo_audio_aec_Enable, {true}, kProcess, "type=18eo_audio_aec_Enable, value="},
      {eo_audio_aec_DAEcho_Enable, {false}, kProcess, "type=19eo_audio_aec_DAEcho_Enable, value="},
      {eo_audio_noiseSuppression_Enable, {true}, kProcess, "type=20eo_audio_noiseSuppression_Enable, value="},
      {eo_audio_autoGainControl_Enable, {true}, kProcess, "type=21eo_audio_autoGainControl_Enable, value="},
      {eo_audio_highpassFilter_Enable, {true}, kProcess, "type=22eo_audio_highpassFilter_Enable, value="},
      {eo_video_renderusecapture, {false}, kProcess, "type=28eo_video_renderusecapture, value="},
      {eo_audio_noiseSuppression_Level, {0}, kProcess, "type=29eo_audio_noiseSuppression_Level", kNoAccess},
      {eo_dump_audio_pcm_record, {false}, kProcess, "type=30eo_dump_audio_pcm_record", kNoAccess},
      {eo_video_resolution_lowNosupported, {false}, kProcess, "type=31eo_video_resolution_lowNosupported, value="},
      {eo_video_localrender_lowfps, {3, nullptr, 1, 3}, kProcess, "type=32eo_video_localrender_lowfps, value="},
      {eo_auto_change_resolution, {true}, kProcess, "type=101eo_auto_change_resolution, value="},
      {eo_test_rtc_string_1, {empty}, kProcess, "eo_test_rtc_string_1:="},
      {eo_test_rtc_int_1, {0}, kProcess, "eo_test_rtc_int_1:="},

      {eo_network_ignore_mask, {0x10}, kProcess, "type = eo_network_ignore_mask, value=", kWriteOnly},
      {eo_auto_drop_frame, {true}, kProcess, "type = eo_auto_drop_frame, value="},
      {eo_auto_drop_frame_limit_bitrate_times,
       {1},
       kProcess,
       "type = eo_auto_drop_frame_limit_bitrate_times, value=",
       kWriteOnly},
      {eo_auto_drop_frame_target_framerate,
       {10},
       kProcess,
       "type = eo_auto_drop_frame_limit_bitrate_times, value=",
       kWriteOnly},
  };
  return table;
}

const EngineOptionRow* findEngineOption(EngineOption option) {
  const auto& table = engineOptionTable();
  const auto row = std::find_if(table.begin(), table.end(),
                                [option](const EngineOptionRow& candidate) { return candidate.option == option; });
  return row == table.end() ? nullptr : &*row;
}

}  // namespace rtcimp
