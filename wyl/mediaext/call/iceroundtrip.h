#ifndef WYL_MEDIAEXT_CALL_ICEROUNDTRIP_H_
#define WYL_MEDIAEXT_CALL_ICEROUNDTRIP_H_

#include <cstdint>
#include <memory>
#include <optional>

#include "api/rtc_event_log/rtc_event_log_factory_interface.h"

namespace rtcimp {

/// For `PeerConnectionFactoryDependencies::event_log_factory`. The media engine knows a call's round trip by what is
/// sent, and so never for those who only receive. But it also notes the checks of the way in the log that the
/// connection shares with its call: this one writes nothing, and measures them.
std::unique_ptr<webrtc::RtcEventLogFactoryInterface> CreateIceRoundTrips();

/// Of the last check that was answered. Nothing before that, and for logs from elsewhere. From any thread.
std::optional<int64_t> iceRoundTripMs(const webrtc::RtcEventLog* log);

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CALL_ICEROUNDTRIP_H_
