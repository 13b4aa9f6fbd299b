#include "objc/platform/rtctexturecache.h"

#include <GL/glext.h>

@implementation RTCI420TextureCache

- (instancetype)init {
  self = [super init];
  if (!self) return nil;
  glGenTextures(3, textures_);
  for (const GLuint texture : textures_) {
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
  }
  return self;
}

- (void)dealloc {
  glDeleteTextures(3, textures_);
  [super dealloc];
}

- (GLuint)yTexture {
  return textures_[0];
}
- (GLuint)uTexture {
  return textures_[1];
}
- (GLuint)vTexture {
  return textures_[2];
}

- (void)uploadFrameToTextures:(RTCVideoFrame*)frame {
  const id<RTCI420Buffer> buffer = [frame.buffer toI420];
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  [self upload:[buffer dataY] stride:[buffer strideY] width:[buffer width] height:[buffer height] plane:0];
  [self upload:[buffer dataU] stride:[buffer strideU] width:[buffer chromaWidth] height:[buffer chromaHeight] plane:1];
  [self upload:[buffer dataV] stride:[buffer strideV] width:[buffer chromaWidth] height:[buffer chromaHeight] plane:2];
}

- (void)upload:(const uint8_t*)data stride:(int)stride width:(int)width height:(int)height plane:(int)plane {
  glBindTexture(GL_TEXTURE_2D, textures_[plane]);
  glPixelStorei(GL_UNPACK_ROW_LENGTH, stride);
  const CGSize size = CGSizeMake(width, height);
  if (CGSizeEqualToSize(size, sizes_[plane])) {
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, width, height, GL_LUMINANCE, GL_UNSIGNED_BYTE, data);
  } else {
    glTexImage2D(GL_TEXTURE_2D, 0, GL_LUMINANCE8, width, height, 0, GL_LUMINANCE, GL_UNSIGNED_BYTE, data);
    sizes_[plane] = size;
  }
}

@end
