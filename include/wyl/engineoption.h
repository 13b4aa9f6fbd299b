#ifndef WYL_ENGINEOPTION_H_
#define WYL_ENGINEOPTION_H_

#ifdef __cplusplus
#include <cstdint>

namespace qelv::wyl {
#endif

/// Options of `IWYLEngine::setOption` and `getOption`. The comment names the type that the value pointer points to, and
/// the value until one is set. Those marked with "*" stay set when the engine is released.
///
/// As texts, options are "true" or "false", a number, or the text itself. A VideoQuality is "normal", "low" or "high",
/// a VideoRatio "4_3", "16_9" or "cif", a VideoCodec "vp8", "h264", "vp9" or "h265"; any other text counts as false, as
/// 0, or as the first of these. A CameraCapability is JSON: {"width": 1280, "height": 720, "maxFPS": 30}.
///
/// Cameras are small and slow until the application asks for more:
///
///   const qelv::wyl::CameraCapability size = {.width = 1280, .height = 720, .maxFPS = 30};
///   engine->setOption(qelv::wyl::eo_camera_capability_default, &size);
#ifdef __cplusplus
enum EngineOption : int32_t {
#else
enum EngineOption {
#endif
  /// bool, false: one camera is sent at a time, the front or the back one. Whichever is named to
  /// `unpublishLocalCamera`, the one that is sent ends.
  eo_default_camera_by_type = 0,

  /// CameraCapability, 320x240 at 10 frames a second: what cameras are published with.
  /// `WYL_Error_Video_NotSupportResolution` for a size that imvideo.h does not list. Sets 2 and 3, too; when one of
  /// those is set later, it chooses the size in place of this.
  eo_camera_capability_default = 1,

  eo_video_quality_default = 2,            ///< int32_t, that of the capability: a VideoQuality
  eo_video_ratio_default = 3,              ///< int32_t, that of the capability: a VideoRatio
  eo_video_subscribe_quality_default = 4,  ///< int32_t, 1: a VideoQuality
  eo_video_publish_assist_streams = 5,     ///< bool, false: cameras that are not small have a small second stream
  eo_video_codec_priority = 6,             ///< int32_t, 0: a VideoCodec
  eo_rest_uri = 7,                         ///< std::string, read only
  eo_media_connect_type = 8,               ///< bool, false
  eo_reserved_9 = 9,                       ///< bool, true: look for the system's proxy before connecting
  eo_video_capability_16byte_align = 10,   ///< bool, false
  eo_video_swap_size_by_rotation = 11,     ///< bool, true: a turned camera captures with width and height exchanged
  eo_reserved_12 = 12,                     ///< bool, true: 26 and 27 together
  eo_reserved_13 = 13,                     ///< not supported
  eo_reserved_14 = 14,                     ///< not supported

  eo_audio_agc_PlayoutGainMultipleValue = 15,  ///< float, 1 *: 0.2 to 10
  eo_audio_agc_RecordGainMultipleValue = 16,   ///< float, 1 *: 0.2 to 10
  eo_audio_aec_AudioDelayOffset = 17,          ///< not supported
  eo_audio_aec_Enable = 18,                    ///< bool, true *
  eo_audio_aec_DAEcho_Enable = 19,             ///< not supported
  eo_audio_noiseSuppression_Enable = 20,       ///< bool, true *
  eo_audio_autoGainControl_Enable = 21,        ///< bool, true *
  eo_audio_highpassFilter_Enable = 22,         ///< bool, true *

  eo_mcu_region = 23,                       ///< std::string, ""
  eo_media_server_host = 24,                ///< std::string, "": used in place of the media server's address
  eo_media_server_port = 25,                ///< int32_t, 0: used in place of the media server's port
  eo_reserved_26 = 26,                      ///< bool, true
  eo_reserved_27 = 27,                      ///< bool, true
  eo_video_renderusecapture = 28,           ///< bool, false *
  eo_audio_noiseSuppression_Level = 29,     ///< not supported
  eo_dump_audio_pcm_record = 30,            ///< not supported
  eo_video_resolution_lowNosupported = 31,  ///< bool, false *
  eo_video_localrender_lowfps = 32,         ///< int32_t, 3 *: 1 to 3

  /// bool, false: own cameras are sent in up to three sizes, and each viewer gets the one that he asks for. Not those
  /// with assist streams, nor in H.265.
  eo_video_enable_simulcast = 33,

  eo_rest_use_get = 34,  ///< bool, true: false sends requests to the service as POST

  eo_auto_change_resolution = 101,  ///< bool, true *: viewers can change the one size of an own camera
  eo_use_magnification = 102,       ///< bool, accepted but never on
  eo_reserved_1000 = 1000,          ///< bool, true
  eo_test_rtc_string_1 = 2000,      ///< std::string, "" *
  eo_test_rtc_int_1 = 2001,         ///< int32_t, 0 *

  eo_hardware_identifier = 2002,          ///< std::string, ""
  eo_listener_call_on_new_thread = 2003,  ///< bool, write only: true starts the thread of callbacks now
  eo_network_ignore_mask = 2004,  ///< int32_t, 0x10 *, write only: kinds of network adapters that media never use
  eo_auto_drop_frame = 2005,      ///< bool, true *: leave out pictures where a network is too slow for all of them
  eo_auto_drop_frame_limit_bitrate_times = 2006,  ///< int32_t, 1 *, write only: so much more than it takes is sent
  eo_auto_drop_frame_target_framerate = 2007,     ///< int32_t, 10 *, write only: so many a second remain; -1: any few
};

#ifdef __cplusplus
}  // namespace qelv::wyl
#endif

#endif  // WYL_ENGINEOPTION_H_
