#import <Foundation/NSDebug.h>
#include <gmock/gmock.h>
#import <objc/runtime.h>

#include <cstdlib>
#include <map>
#include <string>

#include "objc/platform/mainloop.h"
#include "objc/values/text.h"
#import "tests/objc/room/guest.h"
#include "tests/service/standinservice.h"
#include "tests/support/participant.h"
#include "wyl/resultcode.h"

namespace wyltest {
namespace {

/// Those of the kit's classes that live, and how many of each.
std::map<std::string, int> livingObjects() {
  std::map<std::string, int> objects;
  Class* const classes = GSDebugAllocationClassList();
  for (Class* type = classes; *type; ++type) {
    const std::string name = class_getName(*type);
    const int count = GSDebugAllocationCount(*type);
    if (name.starts_with("WYL") && count > 0) objects[name] = count;
  }
  NSZoneFree(NSDefaultMallocZone(), classes);
  return objects;
}

/// Logs in, joins, leaves and ends, with messages and results on their way each time. WYL_ROUNDS says how often.
TEST(RoundsTest, LeaveNoObjectBehind) {
  const char* const rounds = std::getenv("WYL_ROUNDS");
  StandInService service;
  platform::startMainQueue();  // Which stays.
  GSDebugAllocationActive(YES);
  for (int round = 0; round < (rounds ? std::atoi(rounds) : 20); ++round) {
    @autoreleasepool {
      Guest* const anna = [[[Guest alloc] init] autorelease];
      [[WYLEngine instance] initWithServerUrl:values::toObjC(service.url())
                                    accessKey:@"demo"
                                    secretKey:@"demo-secret"
                                     delegate:anna];
      ASSERT_TRUE([anna hears:"onInitResult: 0"]);
      WYLRoom* const room = [WYLRoom obtain:@"lobby"];
      room.delegate = anna;
      room.userManager.delegate = anna;
      [WYLChat getChat:room].delegate = anna;
      WYLUser* const user = [[[WYLUser alloc] initWithUserId:@"anna" userName:@"Anna" userData:nil] autorelease];
      ASSERT_EQ([room joinWithUser:user delegate:anna], WYL_Success);
      Participant bob("lobby", "bob");
      bob.join();
      if (round % 3 > 0) ASSERT_TRUE([anna hears:"onJoinResult: 0"]);  // Otherwise it ends in the middle of the join.
      if (round % 3 > 1) {
        bob.hears("onUserJoinNotify anna");
        for (int i = 0; i < 20; ++i) bob.chat().sendPublicMessage("?");
        ASSERT_TRUE([anna hears:"onPublicMessage: ? bob"]);
      }
      if (round % 2 > 0) [room leave:0];
      [WYLEngine destory];
    }
    emptyMainQueue();
    ASSERT_THAT(livingObjects(), testing::IsEmpty()) << "in round " << round;
  }
  GSDebugAllocationActive(NO);
}

}  // namespace
}  // namespace wyltest
