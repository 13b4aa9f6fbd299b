#import "wyl/objc/wylmessage.h"

#include "objc/values/text.h"

@implementation WYLMessage

@synthesize timestamp = timestamp_, fromId = fromId_, fromName = fromName_, message = message_;

- (instancetype)initWithFromId:(NSString*)fromId fromName:(NSString*)fromName message:(NSString*)message {
  self = [super init];
  if (!self) return nil;
  timestamp_ = [[NSDate alloc] initWithTimeIntervalSince1970:0];
  fromId_ = [fromId copy];
  fromName_ = [fromName copy];
  message_ = [message copy];
  return self;
}

- (instancetype)initWithNative:(const qelv::wyl::Message*)message {
  self = [super init];
  if (!self) return nil;
  timestamp_ = [[NSDate alloc] initWithTimeIntervalSince1970:message->timestamp];
  fromId_ = [values::toObjC(message->fromId) retain];
  fromName_ = [values::toObjC(message->fromName) retain];
  message_ = [values::toObjC(message->message) retain];
  return self;
}

- (void)dealloc {
  for (const id part : {(id)timestamp_, (id)fromId_, (id)fromName_, (id)message_}) [part release];
  [super dealloc];
}

- (BOOL)isEqual:(id)other {
  if (other == self) return YES;
  if (![other isKindOfClass:[WYLMessage class]]) return NO;
  WYLMessage* const message = other;
  return [timestamp_ isEqual:message.timestamp] && [fromId_ isEqual:message.fromId];
}
- (NSUInteger)hash {
  return [timestamp_ hash] ^ [fromId_ hash];
}

@end
