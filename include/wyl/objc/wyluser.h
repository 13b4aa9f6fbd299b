#ifndef WYL_OBJC_WYLUSER_H_
#define WYL_OBJC_WYLUSER_H_

#import <Foundation/Foundation.h>

#include "wyl/export.h"

#ifdef __cplusplus
#include "wyl/user.h"
#endif

/// The user id under which everybody's sound together is delivered.
WYL_API extern NSString* const OC_WYL_userId_allUser;

/// What devices a participant has, and which of them are on.
WYL_API
@interface WYLUserStatus : NSObject {
 @private
  uint64_t status_;
}
@property(nonatomic, readonly) uint64_t status;

- (BOOL)hasMicrophone;
- (BOOL)isMicrophoneOn;
- (BOOL)hasCamera;
- (BOOL)isCameraOn;
- (BOOL)isScreenOn;

- (void)setFlag:(uint64_t)flag;
- (void)clearFlag:(uint64_t)flag;

#ifdef __cplusplus
- (instancetype)initWithNative:(const qelv::wyl::UserStatus*)status;
- (qelv::wyl::UserStatus)toCpp;
#endif
@end

/// A participant of a room. Two with one `userId` are equal.
WYL_API
@interface WYLUser : NSObject {
 @private
  NSString* userId_;
  WYLUserStatus* status_;
  NSString* userName_;
  NSString* userData_;
  NSString* userAgent_;
  int32_t nodeId_;
}
@property(nonatomic, readonly) NSString* userId;
@property(nonatomic, retain) WYLUserStatus* status;
@property(nonatomic, copy) NSString* userName;
@property(nonatomic, copy) NSString* userData;
@property(nonatomic, copy) NSString* userAgent;
@property(nonatomic, assign) int32_t nodeId;  ///< The number by which the room server knows the user.

/// Nil without a `userId`.
- (instancetype)initWithUserId:(NSString*)userId userName:(NSString*)userName userData:(NSString*)userData;

- (BOOL)isValid;

/// For lists that begin with whoever has his camera on, and then his microphone: -1 when this user comes first, 1 when
/// the other does, 0 when neither has anything on.
- (NSInteger)compareStatusVAS:(WYLUser*)other;

#ifdef __cplusplus
- (instancetype)initWithNative:(const qelv::wyl::User*)user;
- (qelv::wyl::User)toCpp;
#endif
@end

#endif  // WYL_OBJC_WYLUSER_H_
