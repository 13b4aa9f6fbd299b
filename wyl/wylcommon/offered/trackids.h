#ifndef WYL_WYLCOMMON_OFFERED_TRACKIDS_H_
#define WYL_WYLCOMMON_OFFERED_TRACKIDS_H_

#include <string>
#include <string_view>

namespace rtcimp {

/// The tracks of one participant: the main video, up to three smaller ones, and the sound.
struct TrackIds {
  std::string main;
  std::string assistA;
  std::string assistB;
  std::string assistC;
  std::string audio;
};

/// Reads them from the server's list of a participant's modules. What the list lacks stays empty.
///
///   a=video
///   a=t3:main tag=video;msid=alice-camera
///   a=audio
///   a=ssrc:1000 label:alice-microphone
TrackIds pareseTrackid(std::string_view modules);

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_OFFERED_TRACKIDS_H_
