#ifndef WYL_WYLBASE_PEERCONNECTION_TRACKS_STREAMLABELFACTORY_H_
#define WYL_WYLBASE_PEERCONNECTION_TRACKS_STREAMLABELFACTORY_H_

#include <string>

#include "wyl/videooption.h"
#include "wyl/wylbase/peerconnection/streams/mediaid.h"

/// What local tracks are called; the room calls their streams the same.
namespace rtcimp {

std::string makeTrackLabel(const MediaId& id, qelv::wyl::StreamType type);
std::string makeAudioLabel(const MediaId& id);

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_TRACKS_STREAMLABELFACTORY_H_
