#ifndef WYL_WYLBASE_PEERCONNECTION_DESCRIPTION_STREAMLINES_H_
#define WYL_WYLBASE_PEERCONNECTION_DESCRIPTION_STREAMLINES_H_

#include <string>
#include <string_view>

#include "absl/types/optional.h"
#include "api/media_types.h"
#include "media/base/stream_params.h"

/// How messages of a room describe a published stream: with the SDP lines (RFC 5576) of its sources.
///
///   a=ssrc-group:FID 1000 1001
///   a=ssrc:1000 cname:x7Jq
///   a=ssrc:1000 msid:alice alice-camera_main
///   ...
namespace rtcimp {

std::string writeStreamLines(const cricket::StreamParams& stream);

/// Reads lines from the network. Nothing unless they describe one stream that the media engine can receive.
absl::optional<cricket::StreamParams> readStreamLines(std::string_view lines, cricket::MediaType type);

/// The media engine logs a stream by way of short buffers, and ends the process when one is too short.
bool isLoggable(const cricket::StreamParams& stream);

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_DESCRIPTION_STREAMLINES_H_
