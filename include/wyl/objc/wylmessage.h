#ifndef WYL_OBJC_WYLMESSAGE_H_
#define WYL_OBJC_WYLMESSAGE_H_

#import <Foundation/Foundation.h>

#include "wyl/export.h"

#ifdef __cplusplus
#include "wyl/imchat.h"
#endif

/// A text that somebody has sent. Two from one user at one time are equal.
WYL_API
@interface WYLMessage : NSObject {
 @private
  NSDate* timestamp_;
  NSString* fromId_;
  NSString* fromName_;
  NSString* message_;
}
@property(nonatomic, readonly) NSDate* timestamp;  ///< When it was sent, in whole seconds.
@property(nonatomic, readonly) NSString* fromId;
@property(nonatomic, readonly) NSString* fromName;
@property(nonatomic, readonly) NSString* message;

/// Sent in 1970.
- (instancetype)initWithFromId:(NSString*)fromId fromName:(NSString*)fromName message:(NSString*)message;

#ifdef __cplusplus
- (instancetype)initWithNative:(const qelv::wyl::Message*)message;
#endif
@end

#endif  // WYL_OBJC_WYLMESSAGE_H_
