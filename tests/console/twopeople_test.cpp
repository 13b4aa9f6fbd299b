#include <gtest/gtest.h>

#include "tests/console/consoleprocess.h"
#include "tests/service/standinservice.h"

namespace wyltest {
namespace {

TEST(TwoPeopleTest, MeetInARoom) {
  StandInService service;
  ConsoleProcess anna(service.url(), "anna"), bob(service.url(), "bob");
  for (ConsoleProcess* console : {&anna, &bob}) {
    console->type("init");
    console->sees({"onInitResult", "\"result\":0"});
    console->type("join lobby");
    console->sees({"onJoinResult", "\"result\":0"});
    console->sees({"onConnectionStatus", "\"status\":5"});  // Media can flow.
  }
  anna.sees({"onUserJoinNotify", "bob"});
  bob.sees({"onUserJoinNotify", "anna"});

  anna.type("sendPublicMessage hello everybody");
  bob.sees({"onPublicMessage", "anna", "hello everybody"});
  bob.type("sendPrivateMessage anna hello \"anna\"");
  anna.sees({"onPrivateMessage", "bob", "hello \\\"anna\\\""});
  anna.type("sendPublicData 1 2 3");
  bob.sees({"onPublicData", "1 2 3", "anna"});
  anna.type("sendPrivateData bob 4 5 6");
  bob.sees({"onPrivateData", "4 5 6", "anna"});

  anna.type("updateUserName anna Anna K.");
  bob.sees({"onUserUpdateNotify", "\"userId\":\"anna\"", "Anna K."});
  anna.type("updateAppData color blue");
  bob.sees({"onAppDataNotify", "color", "blue"});
  bob.type("getAppData color");
  bob.sees({"getAppData", "blue"});

  service.room().disappear();
  for (ConsoleProcess* console : {&anna, &bob}) console->sees({"onConnectionStatus", "\"status\":1"});
  anna.type("sendPublicMessage nobody hears this");
  anna.sees({"sendPublicMessage", "\"result\":1015"});
  service.room().comeBack();
  for (ConsoleProcess* console : {&anna, &bob}) console->sees({"onConnectionStatus", "\"status\":2"});
  bob.type("sendPublicMessage back again");
  anna.sees({"onPublicMessage", "bob", "back again"});

  anna.type("kickoutUser bob 7");
  bob.sees({"onLeaveIndication", "\"reason\":7", "anna"});
  anna.sees({"onUserLeaveNotify", "bob"});
  bob.type("leave");
  bob.type("join lobby");
  bob.sees({"onJoinResult", "\"result\":0"});
  bob.sees({"onUserJoinNotify", "Anna K."});
  anna.type("leave");
  bob.sees({"onUserLeaveNotify", "anna"});

  EXPECT_EQ(anna.quit(), 0);
  EXPECT_EQ(bob.quit(), 0);
}

}  // namespace
}  // namespace wyltest
