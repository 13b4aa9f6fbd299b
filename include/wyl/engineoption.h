#ifndef WYL_ENGINEOPTION_H_
#define WYL_ENGINEOPTION_H_

#include <cstdint>

namespace qelv::wyl {

/// Options of `IWYLEngine::setOption` and `getOption`. The comment names the type that the value pointer points to.
enum EngineOption : int32_t {
  eo_default_camera_by_type = 0,           ///< bool
  eo_camera_capability_default = 1,        ///< CameraCapability
  eo_video_quality_default = 2,            ///< int32_t, a VideoQuality
  eo_video_ratio_default = 3,              ///< int32_t, a VideoRatio
  eo_video_subscribe_quality_default = 4,  ///< int32_t, a VideoQuality
  eo_video_publish_assist_streams = 5,     ///< bool
  eo_video_codec_priority = 6,             ///< int32_t, a VideoCodec
  eo_rest_uri = 7,                         ///< std::string, read only
  eo_media_connect_type = 8,               ///< bool
  eo_reserved_9 = 9,                       ///< bool: look for the system's proxy before connecting
  eo_video_capability_16byte_align = 10,   ///< bool
  eo_video_swap_size_by_rotation = 11,     ///< bool: a turned camera captures with width and height exchanged
  eo_reserved_12 = 12,                     ///< bool: 26 and 27 together
  eo_reserved_13 = 13,                     ///< not supported
  eo_reserved_14 = 14,                     ///< not supported

  eo_audio_agc_PlayoutGainMultipleValue = 15,  ///< float, 0.2 to 10
  eo_audio_agc_RecordGainMultipleValue = 16,   ///< float, 0.2 to 10
  eo_audio_aec_AudioDelayOffset = 17,          ///< not supported
  eo_audio_aec_Enable = 18,                    ///< bool
  eo_audio_aec_DAEcho_Enable = 19,             ///< bool
  eo_audio_noiseSuppression_Enable = 20,       ///< bool
  eo_audio_autoGainControl_Enable = 21,        ///< bool
  eo_audio_highpassFilter_Enable = 22,         ///< bool

  eo_mcu_region = 23,                       ///< std::string
  eo_media_server_host = 24,                ///< std::string: used in place of the media server's address
  eo_media_server_port = 25,                ///< int32_t: used in place of the media server's port
  eo_reserved_26 = 26,                      ///< bool
  eo_reserved_27 = 27,                      ///< bool
  eo_video_renderusecapture = 28,           ///< bool
  eo_audio_noiseSuppression_Level = 29,     ///< not supported
  eo_dump_audio_pcm_record = 30,            ///< not supported
  eo_video_resolution_lowNosupported = 31,  ///< bool
  eo_video_localrender_lowfps = 32,         ///< int32_t, 1 to 3
  eo_video_enable_simulcast = 33,           ///< bool
  eo_rest_use_get = 34,                     ///< bool: false sends requests to the service as POST

  eo_auto_change_resolution = 101,  ///< bool
  eo_use_magnification = 102,       ///< bool, accepted but never on
  eo_reserved_1000 = 1000,          ///< bool
  eo_test_rtc_string_1 = 2000,      ///< std::string
  eo_test_rtc_int_1 = 2001,         ///< int32_t

  eo_hardware_identifier = 2002,                  ///< std::string
  eo_listener_call_on_new_thread = 2003,          ///< bool, write only
  eo_network_ignore_mask = 2004,                  ///< int32_t, write only
  eo_auto_drop_frame = 2005,                      ///< bool
  eo_auto_drop_frame_limit_bitrate_times = 2006,  ///< int32_t, write only
  eo_auto_drop_frame_target_framerate = 2007,     ///< int32_t, write only
};

}  // namespace qelv::wyl

#endif  // WYL_ENGINEOPTION_H_
