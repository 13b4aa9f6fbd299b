#import "objc/room/streamfactory.h"

#include "wyl/stream/videohardware.h"

@implementation StreamFactory

+ (void)InitPeerFactory {
  qelv::wyl::useVideoHardware();
}

@end
