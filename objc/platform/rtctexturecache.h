#ifndef OBJC_PLATFORM_RTCTEXTURECACHE_H_
#define OBJC_PLATFORM_RTCTEXTURECACHE_H_

#import "wyl/objc/rtcvideoframe.h"

#include <GL/gl.h>

#include "wyl/objc/geometry.h"

/// The planes of a picture as textures of the context that was current when this was made. That one has to be current
/// in every call, the last release included.
@interface RTCI420TextureCache : NSObject {
 @private
  GLuint textures_[3];
  CGSize sizes_[3];
}
@property(nonatomic, readonly) GLuint yTexture;
@property(nonatomic, readonly) GLuint uTexture;
@property(nonatomic, readonly) GLuint vTexture;

/// Takes a frame in three planes.
- (void)uploadFrameToTextures:(RTCVideoFrame*)frame;
@end

#endif  // OBJC_PLATFORM_RTCTEXTURECACHE_H_
