#include "tests/service/room.h"

#include <gmock/gmock.h>

#include <thread>
#include <vector>

#include "tests/service/boards.h"
#include "tests/service/standinservice.h"
#include "tests/service/tests/rawclient.h"

namespace wyltest {
namespace {

using namespace std::chrono_literals;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

/// Has an open connection, and asks for room "1".
class Guest : public RawSignalClient {
 public:
  Guest(StandInService& service, const std::string& userId, const std::string& password = "")
      : RawSignalClient(service.ports().room) {
    const std::string accessToken = service.accessToken();
    askToOpen(accessToken);
    openReply();
    askToJoin(accessToken, "1", userId, password);
  }
};

/// Is in the room, and has the list of those who were there before.
class User : public Guest {
 public:
  User(StandInService& service, const std::string& userId) : Guest(service, userId) {
    nodeId = joinReply().node_id();
    others = list();
  }

  std::vector<std::string> list() {
    std::vector<std::string> entries;
    const auto list = receive<room_pdu::UserInfoMsg>(room_pdu::USER_INFO_MSG);
    for (const room_pdu::UserInfo& user : list.user()) entries.push_back(user.user_name() + user.user_data());
    return entries;
  }

  void say(const std::string& text, int dst = 0) {
    room_pdu::TextMsg message;
    message.set_content(text);
    const auto type = dst ? room_pdu::PRIVATE_TEXT_MSG : room_pdu::PUBLIC_TEXT_MSG;
    send(makePdu(type, message, /*src=*/12345, dst));
  }

  /// The next message, which has to be from this user.
  std::string heard(const User& speaker) {
    const room_pdu::Packet pdu = receive();
    EXPECT_EQ(pdu.src(), speaker.nodeId);
    return bodyOf<room_pdu::TextMsg>(pdu).content();
  }

  room_pdu::UserMsg userMessage() { return receive<room_pdu::UserMsg>(room_pdu::USER_MSG); }

  int nodeId = 0;
  std::vector<std::string> others;
};

room_pdu::Packet goodbye(room_pdu::UserMsgOpt how) {
  room_pdu::UserMsg message;
  message.set_node_id(0);
  message.set_opt(how);
  return makePdu(room_pdu::USER_MSG, message);
}

TEST(StandInRoomTest, AnswersJoinsAsItIsTold) {
  StandInService service;
  Room& room = service.room("1");
  room.ignoreJoins(true);
  Guest ignored(service, "alice");
  service.room().next(room_pdu::INVITE_ROOM_REQ1);
  room.ignoreJoins(false);
  EXPECT_THAT(room.users(), IsEmpty());
  EXPECT_FALSE(ignored.hasMore());

  EXPECT_EQ(Guest(service, "").joinReply().result(), 407);
  room.setPassword("sesame");
  EXPECT_EQ(Guest(service, "alice").joinReply().result(), 602);
  room.refuse(507);
  EXPECT_EQ(Guest(service, "alice", "sesame").joinReply().result(), 507);
  room.refuse(0);

  room.delayJoins(50ms);
  const auto start = std::chrono::steady_clock::now();
  EXPECT_EQ(Guest(service, "alice", "sesame").joinReply().result(), 0);
  EXPECT_GE(std::chrono::steady_clock::now() - start, 50ms);
  EXPECT_THAT(room.users(), ElementsAre(testing::Key("alice")));
}

TEST(StandInRoomTest, UsersKnowEachOtherAndTheData) {
  StandInService service;
  User alice(service, "alice");
  User bob(service, "bob");
  EXPECT_THAT(alice.others, IsEmpty());
  EXPECT_THAT(bob.others, ElementsAre("alice"));
  EXPECT_THAT(alice.list(), ElementsAre("bob"));

  room_pdu::UpdateUserName name;
  name.set_node_id(alice.nodeId);
  name.set_new_name("Alice");
  alice.send(makePdu(room_pdu::UPDATE_USER_NAME, name));
  EXPECT_EQ(bob.receive<room_pdu::UpdateUserName>(room_pdu::UPDATE_USER_NAME).new_name(), "Alice");
  room_pdu::UpdateUserDataMsg userData;
  userData.set_node_id(alice.nodeId);
  userData.set_user_data("!");
  alice.send(makePdu(room_pdu::UPDATE_USER_DATA_MSG, userData));
  EXPECT_EQ(bob.receive<room_pdu::UpdateUserDataMsg>(room_pdu::UPDATE_USER_DATA_MSG).user_data(), "!");

  room_pdu::RoomDataInfo roomData;
  roomData.set_room_id("1");
  roomData.add_kvs()->set_key("topic");
  roomData.mutable_kvs(0)->set_value("tea");
  alice.send(makePdu(room_pdu::ROOM_DATA_INFO, roomData));

  User carol(service, "carol");
  EXPECT_THAT(carol.others, ElementsAre("Alice!", "bob"));
  for (User* const user : {&alice, &bob, &carol}) {
    EXPECT_EQ(user->receive<room_pdu::RoomDataInfo>(room_pdu::ROOM_DATA_INFO).kvs(0).value(), "tea");
  }
}

TEST(StandInRoomTest, AListMayBeLongerThanAFrame) {
  StandInService service;
  const std::string name(20000, 'x');
  std::vector<std::unique_ptr<User>> users;
  for (int i = 0; i < 5; ++i) users.push_back(std::make_unique<User>(service, name + std::to_string(i)));
  size_t known = users.back()->others.size();
  EXPECT_LT(known, 4u);
  while (known < 4) known += users.back()->list().size();
}

TEST(StandInRoomTest, HandsOnWhatUsersSayInTheNameOfTheSpeaker) {
  StandInService service;
  User alice(service, "alice");
  User bob(service, "bob");
  User carol(service, "carol");
  bob.list();

  bob.say("hello");
  bob.say("psst", carol.nodeId);
  bob.say("to nobody", 12345);
  bob.send(makePdu(room_pdu::USER_INDICTION, /*src=*/0, carol.nodeId));
  carol.say("bye");
  EXPECT_EQ(carol.heard(bob), "hello");
  EXPECT_EQ(carol.heard(bob), "psst");
  EXPECT_EQ(carol.receive().type(), room_pdu::USER_INDICTION);
  EXPECT_EQ(bob.heard(carol), "bye");
  alice.list();
  alice.list();
  EXPECT_EQ(alice.heard(bob), "hello");
  EXPECT_EQ(alice.heard(carol), "bye");
}

TEST(StandInRoomTest, WhoNeverStopsTalkingKeepsNobodyElseWaiting) {
  StandInService service;
  User alice(service, "alice");
  std::vector<std::jthread> floods;
  for (const char* const name : {"mallory", "trudy", "eve"}) {
    floods.emplace_back([&service, name](const std::stop_token& end) {
      for (User user(service, name); !end.stop_requested();) user.say("hi");
    });
  }
  for (int i = 0; i < 100'000; ++i) alice.receive();
  EXPECT_THAT(User(service, "bob").others, Contains("alice"));
}

TEST(StandInRoomTest, WhatSomebodySaysBeforeHeConnectsAnewIsHeard) {
  constexpr int kMany = 40;
  StandInService service;
  User witness(service, "witness");
  const std::string accessToken = service.accessToken();
  RawSignalClient before(service.ports().room), after(service.ports().room);
  before.askToOpen(accessToken);
  const std::string signalToken = before.openReply().signal_tocken();
  before.askToJoin(accessToken, "1", "alice");
  before.joinReply();
  witness.list();
  room_pdu::TextMsg message;
  message.set_content(std::string(50'000, 'x'));
  for (int i = 0; i < kMany; ++i) before.send(makePdu(room_pdu::PUBLIC_TEXT_MSG, message));
  after.askToOpen(accessToken, signalToken);
  for (int i = 0; i < kMany; ++i) EXPECT_EQ(witness.receive().type(), room_pdu::PUBLIC_TEXT_MSG);
}

TEST(StandInRoomTest, TheOthersLearnWhoIsGoneAndWhy) {
  StandInService service({.grace = 20ms});
  User witness(service, "witness");
  const struct {
    std::function<void(std::unique_ptr<User>& user)> go;
    room_pdu::UserMsgOpt how;
  } cases[] = {
      {[](auto& user) { user->send(goodbye(room_pdu::leave)); }, room_pdu::leave},
      {[](auto& user) { user->send(goodbye(room_pdu::kickoff)); }, room_pdu::kickoff},
      {[](auto& user) { user->send(goodbye(room_pdu::server_kickoff)); }, room_pdu::leave},
      {[](auto& user) { user.reset(); }, room_pdu::timeout},
      {[&](auto& user) {
         service.room("1").remove("alice", 808);
         EXPECT_EQ(user->userMessage().opt(), room_pdu::server_kickoff);
       },
       room_pdu::kickoff},
  };
  for (const auto& [go, how] : cases) {
    auto alice = std::make_unique<User>(service, "alice");
    const int nodeId = alice->nodeId;
    EXPECT_THAT(witness.list(), ElementsAre("alice"));
    go(alice);
    const room_pdu::UserMsg message = witness.userMessage();
    EXPECT_EQ(message.opt(), how);
    EXPECT_EQ(message.node_id(), nodeId);
    EXPECT_THAT(service.room("1").users(), SizeIs(1));
  }
}

TEST(StandInRoomTest, TellsLateParticipantsWhatIsDrawnOnWhichBoards) {
  StandInService service;
  User alice(service, "alice");
  User bob(service, "bob");
  alice.list();
  const auto change = [&](uint32_t operation, const std::string& boardId) {
    room_pdu::UpdateBoardMsg message;
    message.set_opertype(operation);
    message.set_operuserid("alice");
    message.set_boardid(boardId);
    alice.send(makePdu(room_pdu::UPDATE_BOARD_MSG, message));
  };
  const auto draw = [&](User& user, const std::string& boardId) {
    room_pdu::UpdateAnnotationMsg message;
    message.set_operuserid("alice");
    message.set_objectid(boardId);
    user.send(makePdu(room_pdu::UPDATE_ANNOTATION_MSG, message));
  };
  draw(bob, "notes");  // Not in his own name.
  change(1, "plan");
  change(1, "notes");
  draw(alice, "plan");
  draw(alice, "notes");
  change(2, "plan");
  for (int i = 0; i < 5; ++i) EXPECT_EQ(bob.receive().src(), alice.nodeId);

  User carol(service, "carol");
  EXPECT_EQ(carol.receive<room_pdu::UpdateBoardMsg>(room_pdu::UPDATE_BOARD_MSG).boardid(), "notes");
  EXPECT_EQ(carol.receive<room_pdu::UpdateAnnotationMsg>(room_pdu::UPDATE_ANNOTATION_MSG).objectid(), "notes");
  EXPECT_EQ(carol.receive<room_pdu::UpdateBoardMsg>(room_pdu::UPDATE_BOARD_MSG).opertype(), 2u);
}

TEST(StandInRoomTest, NobodyDrawsSoMuchThatLateParticipantsHaveToWait) {
  constexpr size_t kStroke = 60'000, kMost = 64 << 20;
  Boards boards;
  room_pdu::UpdateAnnotationMsg message;
  message.set_operuserid("mallory");
  message.set_objectid("plan");
  message.set_opertype(1);
  const auto draw = [&](int number, int src) {
    message.set_annotationid(std::string(kStroke, 'x') + std::to_string(number));
    boards.add(makePdu(room_pdu::UPDATE_ANNOTATION_MSG, message, src), "mallory");
  };
  for (int i = 0; i < 2000; ++i) draw(i, /*src=*/1);
  EXPECT_LT(boards.story().size(), kMost / kStroke + 1);
  const size_t before = boards.story().size();
  draw(2000, /*src=*/2);
  EXPECT_EQ(boards.story().size(), before + 1) << "others are free to draw";
}

TEST(StandInRoomTest, AUserWhoJoinsAgainTakesTheFormerOnesPlace) {
  StandInService service;
  User witness(service, "witness");
  User former(service, "alice");
  User alice(service, "alice");
  const room_pdu::UserMsg message = former.userMessage();
  EXPECT_EQ(message.opt(), room_pdu::server_kickoff);
  EXPECT_EQ(message.reason(), 804);

  former.send(goodbye(room_pdu::leave));
  former.say("still here?");
  alice.say("yes");
  witness.list();
  EXPECT_THAT(witness.list(), ElementsAre("alice"));
  EXPECT_EQ(witness.heard(alice), "yes");
}

TEST(StandInRoomTest, ClosesForEverybody) {
  StandInService service;
  User alice(service, "alice");
  User bob(service, "bob");
  alice.list();
  bob.send(makePdu(room_pdu::CLOSE_ROOM_REQ));
  EXPECT_EQ(bob.receive().type(), room_pdu::CLOSE_ROOM_REP);
  for (User* const user : {&alice, &bob}) {
    const auto message = user->receive<room_pdu::CloseRoomMsg>(room_pdu::CLOSE_ROOM_MSG);
    EXPECT_EQ(message.room_id(), "1");
    EXPECT_EQ(message.reason(), 810);
  }
  EXPECT_THAT(User(service, "carol").others, IsEmpty());
}

TEST(StandInRoomTest, OnlyAServiceThatForgetsLosesItsUsers) {
  StandInService service;
  const User alice(service, "alice");
  service.restart();
  EXPECT_THAT(service.room("1").users(), SizeIs(1));
  service.room().forget();
  EXPECT_THAT(service.room("1").users(), IsEmpty());
}

TEST(StandInRoomTest, ALongWayCostsEveryRoundTrip) {
  StandInService service({.signalLatency = 10ms});
  const auto start = std::chrono::steady_clock::now();
  const User alice(service, "alice");
  EXPECT_GE(std::chrono::steady_clock::now() - start, 60ms) << "for connecting, opening and joining";
}

}  // namespace
}  // namespace wyltest
