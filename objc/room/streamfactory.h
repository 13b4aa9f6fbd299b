#ifndef OBJC_ROOM_STREAMFACTORY_H_
#define OBJC_ROOM_STREAMFACTORY_H_

#import <Foundation/Foundation.h>

/// What Objective-C applications have beyond those in C++: videos that cost the processor little.
@interface StreamFactory : NSObject
/// To be called before each login. Only the first call does anything.
+ (void)InitPeerFactory;
@end

#endif  // OBJC_ROOM_STREAMFACTORY_H_
