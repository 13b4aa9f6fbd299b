#ifndef TESTS_OBJC_ROOM_ANNASROOM_H_
#define TESTS_OBJC_ROOM_ANNASROOM_H_

#include <gtest/gtest.h>

#include <memory>

#include "objc/values/text.h"
#import "tests/objc/room/guest.h"
#include "tests/service/standinservice.h"
#include "tests/support/participant.h"
#import "wyl/objc/wylroom.h"
#include "wyl/resultcode.h"

namespace wyltest {

/// Anna uses the Objective-C API, and is in the room "lobby".
class WYLRoomTest : public testing::Test {
 protected:
  WYLRoomTest() {
    login(anna_);
    room_ = [WYLRoom obtain:@"lobby"];
    listen(anna_);
    join(anna_);
  }
  ~WYLRoomTest() override {
    [WYLEngine destory];
    [anna_ release];
    [pool_ drain];
  }

  void login(Guest* guest) {
    [[WYLEngine instance] initWithServerUrl:values::toObjC(service_.url())
                                  accessKey:@"demo"
                                  secretKey:@"demo-secret"
                                   delegate:guest];
    EXPECT_TRUE([guest hears:"onInitResult: 0"]);
  }
  void listen(Guest* guest) {
    room_.delegate = guest;
    room_.userManager.delegate = guest;
    chat().delegate = guest;
  }
  void join(Guest* guest) {
    EXPECT_EQ([room_ joinWithUser:anna() delegate:guest], WYL_Success);
    EXPECT_TRUE([guest hears:"onJoinResult: 0"]);
  }

  static WYLUser* anna() {
    return [[[WYLUser alloc] initWithUserId:@"anna" userName:@"Anna" userData:@"tall"] autorelease];
  }
  WYLChat* chat() { return [WYLChat getChat:room_]; }

  /// Bob uses the C++ API.
  Participant& bob() {
    if (!bob_) {
      bob_ = std::make_unique<Participant>("lobby", "bob");
      bob_->join();
      bob_->hears("onUserJoinNotify anna");
      EXPECT_TRUE([anna_ hears:"onUserJoinNotify: bob"]);
    }
    return *bob_;
  }

  NSAutoreleasePool* const pool_ = [[NSAutoreleasePool alloc] init];
  StandInService service_;
  Guest* const anna_ = [[Guest alloc] init];
  WYLRoom* room_;
  std::unique_ptr<Participant> bob_;
};

}  // namespace wyltest

#endif  // TESTS_OBJC_ROOM_ANNASROOM_H_
