#ifndef WYL_ROOMOPTION_H_
#define WYL_ROOMOPTION_H_

#include <cstdint>

namespace qelv::wyl {

/// Options of `IRoom::setOption` and `getOption`. The comment names the type that the value pointer points to. Most
/// count from the next join on.
enum RoomOption : int32_t {
  ro_drop_received_media = 0,   ///< bool; 1 is the same option
  ro_use_dtls = 2,              ///< bool: media are always keyed by DTLS, false is refused
  ro_reconnect_times = 3,       ///< int32_t: how often the room tries to reconnect when `ro_reconnect_timeout` is over
  ro_reconnect_timeout = 4,     ///< int32_t, milliseconds
  ro_audio_auto_subscribe = 5,  ///< bool
  ro_audio_codec = 6,           ///< std::string
  ro_buffered_mixer = 7,        ///< bool
  ro_camera_facing = 8,         ///< int32_t, a CameraType
  ro_auto_rejoin = 9,           ///< bool: join anew when reconnecting has failed
  ro_rejoin_window = 10,        ///< int32_t, milliseconds since the connection was lost in which to do so; -1: no end
  ro_use_websocket = 14,        ///< bool: signalling over WebSocket where the service has it
  ro_encrypt_signalling = 15,   ///< bool: with the key of the service
  ro_custom_server_address = 100,  ///< std::string: used in place of the service's room server
};

}  // namespace qelv::wyl

#endif  // WYL_ROOMOPTION_H_
