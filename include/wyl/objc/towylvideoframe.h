#ifndef WYL_OBJC_TOWYLVIDEOFRAME_H_
#define WYL_OBJC_TOWYLVIDEOFRAME_H_

#include "wyl/export.h"

@class WYLVideoFrame;

namespace webrtc {
class VideoFrame;
}

/// A picture of the media engine in three planes, autoreleased. For Objective-C++ that is built with the engine of this
/// kit.
WYL_API WYLVideoFrame* ToWYLVideoFrame(const webrtc::VideoFrame& frame);

namespace rtcapi {

/// The same.
WYL_API WYLVideoFrame* ToWYLVideoFrame(const webrtc::VideoFrame& frame);

}  // namespace rtcapi

#endif  // WYL_OBJC_TOWYLVIDEOFRAME_H_
