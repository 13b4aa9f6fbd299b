#ifndef WYL_OBJC_WYLCHAT_H_
#define WYL_OBJC_WYLCHAT_H_

#import "wyl/objc/wylmessage.h"
#import "wyl/objc/wylmodule.h"

/// What others send; the own messages are in the history only.
@protocol WYLChatDelegate <NSObject>
@optional
- (void)onPublicMessage:(WYLMessage*)message;
- (void)onPrivateMessage:(WYLMessage*)message;
@end

/// Text chat of a room, with everybody or with one participant.
WYL_API
@interface WYLChat : WYLModule {
 @private
  struct WYLChatParts* chat_;
}
@property(nonatomic, assign) id<WYLChatDelegate> delegate;  ///< Weak.

+ (WYLChat*)getChat:(WYLRoom*)room;

/// `WYL_Error_Invalid_Arg` for an empty message, `WYL_Error_Not_Found` for a user who is not in the room.
- (NSInteger)sendPublicMessage:(NSString*)message;
- (NSInteger)sendPrivateMessage:(NSString*)message toUser:(NSString*)userId;

/// At most `count` of what was sent and received since the room was joined (`WYLMessage`). `begin` counts from the
/// newest message when `latestFirst` is set, else from the oldest.
- (NSMutableArray*)getPublicHistoryMessage:(BOOL)latestFirst begin:(NSInteger)begin count:(NSInteger)count;
- (NSMutableArray*)getPrivateHistoryMessage:(BOOL)latestFirst
                                      begin:(NSInteger)begin
                                      count:(NSInteger)count
                                     userId:(NSString*)userId;

#ifdef __cplusplus
@property(nonatomic, readonly) qelv::wyl::IMChat* native;  ///< Its listener is this object's.
#endif
@end

#endif  // WYL_OBJC_WYLCHAT_H_
