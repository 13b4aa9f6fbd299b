#ifndef WYL_ROOMOPTION_H_
#define WYL_ROOMOPTION_H_

#ifdef __cplusplus
#include <cstdint>

namespace qelv::wyl {
#endif

/// Options of `IRoom::setOption` and `getOption`. The comment names the type that the value pointer points to, and the
/// value of a new room. Most count from the next join on.
#ifdef __cplusplus
enum RoomOption : int32_t {
#else
enum RoomOption {
#endif
  ro_drop_received_media = 0,   ///< bool, false; 1 is the same option
  ro_use_dtls = 2,              ///< bool, true: media are keyed by DTLS, else by `ro_media_key`
  ro_reconnect_times = 3,       ///< int32_t, 3: how often to try again at least, also when the time below is over
  ro_reconnect_timeout = 4,     ///< int32_t, 15000 ms: how long to try
  ro_audio_auto_subscribe = 5,  ///< bool, true
  ro_audio_codec = 6,           ///< std::string, "opus"
  ro_buffered_mixer = 7,        ///< bool, true
  ro_camera_facing = 8,         ///< int32_t, 1: a `CameraType`
  ro_auto_rejoin = 9,           ///< bool, true: join anew when reconnecting has failed

  /// int32_t, 0: a minute is left for joining anew once reconnecting has failed, so that a lost room is given up after
  /// some 70 s. Or the time for both, in milliseconds since the connection was lost; -1: no end.
  ro_rejoin_window = 10,

  ro_sound_processing = 11,  ///< std::string, "": "audio_options" applies the engine's options about sound at once
  ro_screen_rate = 12,       ///< int32_t, 15: frames a second that screens are captured with at least, 1 to 31
  ro_mix_speaker = 13,       ///< not supported

  /// bool: signalling over WebSocket where the service has it. As long as it is not set, only when both the service and
  /// its WebSocket address are protected by TLS. When nobody answers there, the kit tries the service's TCP address if
  /// the service has a key, and enciphers as with the next option. A cluster chooses by itself.
  ro_use_websocket = 14,

  ro_encrypt_signalling = 15,  ///< bool, false: with the key of the service

  /// std::string, "": what media are enciphered with where the service speaks no DTLS. 30 bytes in base64, which both
  /// ends have to know; `WYL_Error_Invalid_Arg` for anything else. The cipher is AES-128, or SM4 after
  /// `setDataCryptoType(3)`. Without a key there are no media: `connectFailed`.
  ro_media_key = 16,

  ro_custom_server_address = 100,  ///< std::string, "": used in place of the service's room server, until `leave`
};

#ifdef __cplusplus
}  // namespace qelv::wyl
#endif

#endif  // WYL_ROOMOPTION_H_
