#ifndef OBJC_PLATFORM_RTCVIDEOFRAME_H_
#define OBJC_PLATFORM_RTCVIDEOFRAME_H_

#import "wyl/objc/rtcvideoframe.h"

#include <memory>

#include "wyl/ivideoframe.h"

/// The picture of a frame of the kit, which has to have planes.
@interface RTCI420Buffer : NSObject <RTCI420Buffer> {
 @private
  std::unique_ptr<const qelv::wyl::IVideoFrame> frame_;
}
- (instancetype)initWithFrame:(std::unique_ptr<const qelv::wyl::IVideoFrame>)frame;
@end

namespace platform {

/// Shares the picture, unless that is in memory of the graphics card. Nil when it cannot be read.
RTCVideoFrame* toRTCVideoFrame(const qelv::wyl::IVideoFrame& frame);

}  // namespace platform

#endif  // OBJC_PLATFORM_RTCVIDEOFRAME_H_
