#ifndef WYL_ENGINEFRAME_H_
#define WYL_ENGINEFRAME_H_

#include "wyl/export.h"
#include "wyl/ivideoframe.h"

namespace webrtc {
class VideoFrame;
}

namespace qelv::wyl {

/// A picture of the media engine as a frame of the kit, which shares it. The caller deletes it. For code that is built
/// with the engine of this kit.
WYL_API IVideoFrame* toVideoFrame(const webrtc::VideoFrame& frame);

}  // namespace qelv::wyl

#endif  // WYL_ENGINEFRAME_H_
