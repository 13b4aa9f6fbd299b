#import "wyl/objc/wylchat.h"

#include <vector>

#include "objc/room/calls.h"
#import "objc/room/module.h"
#include "objc/values/copier.h"

using qelv::wyl::IMChat;
using qelv::wyl::Message;
using values::toCpp;
using values::toObjC;

namespace wylimp {

class WYLChatObserver final : public platform::Observer<WYLChat*, id<WYLChatDelegate>>, public IMChat::IListener {
 public:
  using Observer::Observer;

  void onPublicMessage(const Message& message) override {
    tell(@selector(onPublicMessage:), [=](auto delegate) { [delegate onPublicMessage:toObjC<WYLMessage>(message)]; });
  }
  void onPrivateMessage(const Message& message) override {
    tell(@selector(onPrivateMessage:), [=](auto delegate) { [delegate onPrivateMessage:toObjC<WYLMessage>(message)]; });
  }
};

}  // namespace wylimp

struct WYLChatParts : wylimp::Listening<IMChat, wylimp::WYLChatObserver> {
  using Listening::Listening;
};

@implementation WYLChat

+ (WYLChat*)getChat:(WYLRoom*)room {
  return (WYLChat*)[room getModule:WYLModuleChat];
}

- (instancetype)initWithRoom:(WYLRoom*)room {
  self = [super initWithRoom:room type:WYLModuleChat];
  if (self) chat_ = new WYLChatParts([room listeners], room.nativeChat, self);
  return self;
}

- (void)dealloc {
  delete chat_;
  [super dealloc];
}

- (IMChat*)native {
  return chat_->native();
}

- (id<WYLChatDelegate>)delegate {
  return chat_->observer.delegate();
}
- (void)setDelegate:(id<WYLChatDelegate>)delegate {
  chat_->observer.setDelegate(delegate);
}

- (NSInteger)sendPublicMessage:(NSString*)message {
  return wylimp::call(self.native, &IMChat::sendPublicMessage, message);
}

- (NSInteger)sendPrivateMessage:(NSString*)message toUser:(NSString*)userId {
  if (!self.native) return WYL_Error_NoNativeobject;
  if (!message || !userId) return -1;
  return self.native->sendPrivateMessage(toCpp(message), toCpp(userId));
}

- (NSMutableArray*)getPublicHistoryMessage:(BOOL)latestFirst begin:(NSInteger)begin count:(NSInteger)count {
  if (!self.native) return nil;
  std::vector<Message> messages;
  auto found = static_cast<uint32_t>(count);
  self.native->getPublicHistoryMessage(latestFirst, static_cast<uint32_t>(begin), found, messages);
  return toObjC<WYLMessage>(messages);
}

- (NSMutableArray*)getPrivateHistoryMessage:(BOOL)latestFirst
                                      begin:(NSInteger)begin
                                      count:(NSInteger)count
                                     userId:(NSString*)userId {
  if (!self.native || !userId) return nil;
  std::vector<Message> messages;
  auto found = static_cast<uint32_t>(count);
  self.native->getPrivateHistoryMessage(toCpp(userId), latestFirst, static_cast<uint32_t>(begin), found, messages);
  return toObjC<WYLMessage>(messages);
}

@end
