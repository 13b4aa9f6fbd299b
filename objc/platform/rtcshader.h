#ifndef OBJC_PLATFORM_RTCSHADER_H_
#define OBJC_PLATFORM_RTCSHADER_H_

#import <Foundation/Foundation.h>

#include <GL/gl.h>

/// Draws a picture over the whole viewport of the current context.
@protocol RTCVideoViewShading <NSObject>
- (void)applyShadingForFrameWithWidth:(int)width
                               height:(int)height
                             rotation:(NSInteger)rotation
                               yPlane:(GLuint)yPlane
                               uPlane:(GLuint)uPlane
                               vPlane:(GLuint)vPlane;
@end

/// Shows it as it is, or its mirror image. Belongs to one view.
@interface RTCDefaultShader : NSObject <RTCVideoViewShading> {
 @private
  GLuint program_;
  BOOL mirror_;
}
@property(nonatomic, assign) BOOL mirror;
@end

#endif  // OBJC_PLATFORM_RTCSHADER_H_
