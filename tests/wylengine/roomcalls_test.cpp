#include <absl/strings/str_join.h>
#include <gmock/gmock.h>

#include <future>

#include "tests/service/standinservice.h"
#include "tests/support/arrivals.h"
#include "tests/support/loggedlines.h"
#include "tests/support/patience.h"
#include "wyl/iwylengine.h"
#include "wyl/resultcode.h"

namespace qelv::wyl {
namespace {

using wyltest::HttpRequest;

/// Writes down what the service answered: "<what> <call> <result> <value>".
class Listener : public IWYLEngine::IListener {
 public:
  void hears(const std::string& what) {
    heard_.next([&](const std::string& heard) { return heard == what; }, what);
  }

 private:
  template <typename... Words>
  void add(const Words&... words) {
    heard_.add(absl::StrJoin(std::make_tuple(words...), " "));
  }
  void onInitResult(int result) override { add("init", result); }
  void onGetRoomResult(uint32_t id, int result, const RoomInfo& room) override {
    add("room", id, result, room.roomId, room.roomTopic, room.maxAudio, room.roomMode >> 31);
  }
  void onScheduleRoomResult(uint32_t id, int result, const std::string& room) override { add("new", id, result, room); }
  void onCancelRoomResult(uint32_t id, int result, const std::string& room) override { add("gone", id, result, room); }
  void onGetUsersCountResult(uint32_t id, int result, uint32_t count, const std::string& room) override {
    add("users", id, result, count, room);
  }
  void onCallOutgoingDevice(uint32_t id, int result, const std::string& user) override {
    add("call", id, result, user);
  }
  void onStartMixRecord(uint32_t id, int result) override { add("start", id, result); }
  void onStopMixRecord(uint32_t id, int result) override { add("stop", id, result); }

  wyltest::Arrivals<std::string> heard_;
};

class RoomCallsTest : public testing::Test {
 protected:
  RoomCallsTest() {
    engine().init(&listener_, service_.url(), "demo", "demo-secret");
    listener_.hears("init 0");
  }
  ~RoomCallsTest() override { engine().release(); }

  static IWYLEngine& engine() { return *IWYLEngine::Instance(); }
  /// The number that the call gives itself, as text.
  template <typename Call>
  std::string numbered(Call call) {
    uint32_t callId = 0;
    EXPECT_EQ(call(callId), WYL_Success);
    EXPECT_NE(callId, 0u);
    return std::to_string(callId);
  }

  wyltest::StandInService service_;
  Listener listener_;
};

TEST_F(RoomCallsTest, RoomsAreMadeFoundAndDeleted) {
  const wyltest::LoggedLines log;
  for (const char* useGet : {"true", "false"}) {
    engine().setOption(eo_rest_use_get, useGet);
    RoomInfo room;
    room.roomId = "a/b&c=d";
    room.appRoomId = "50% ours";
    room.roomTopic = "Caf\xc3\xa9 \"Ost\"";
    room.startTime = 4'294'967'000;
    room.duration = 3600;
    room.maxAudio = 7;
    room.confPassword = room.hostPassword = "sesame";
    room.roomMode = 1u << 31;
    const std::string id = room.roomId, about = " 0 " + id + " " + room.roomTopic + " 7 1";

    listener_.hears("new " + numbered([&](auto& call) { return engine().scheduleRoom(call, room); }) + " 0 " + id);
    const HttpRequest request = service_.rest().nextRequest("/sdkapi/v2/room/create");
    EXPECT_EQ(request.parameters.at("end_time"), "4294970600");
    EXPECT_EQ(request.body.find("\"max_audio\" : 7") != std::string::npos, useGet == std::string("false"));

    listener_.hears("room " + numbered([&](auto& call) { return engine().getRoomByRoomId(call, id); }) + about);
    listener_.hears("room " + numbered([&](auto& call) { return engine().getRoomByAppRoomId(call, room.appRoomId); }) +
                    about);
    listener_.hears("users " + numbered([&](auto& call) { return engine().getUsersCount(call, id); }) + " 0 0 " + id);
    EXPECT_EQ(engine().startMixRecord(0, id), WYL_Success);
    listener_.hears("start 0 0");
    EXPECT_EQ(engine().stopMixRecord(5, id), WYL_Success);
    listener_.hears("stop 5 0");
    const auto call = [&](auto& call) { return engine().callOutgoingDevice(call, "Phone", id, "sip:1@x?y", "p"); };
    listener_.hears("call " + numbered(call) + " 0 p");
    EXPECT_EQ(service_.rest().nextRequest("/sdkapi/v2/device/call").parameters.at("uri"), "sip:1@x?y");
    listener_.hears("gone " + numbered([&](auto& call) { return engine().cancelRoom(call, id); }) + " 0 " + id);
    listener_.hears("room " + numbered([&](auto& call) { return engine().getRoomByRoomId(call, id); }) + " 404   0 0");
  }
  EXPECT_THAT(log.with("sesame"), testing::IsEmpty());
}

TEST_F(RoomCallsTest, AnswersGoToTheirFunctions) {
  service_.rest().delay("/rtc/room/get", std::chrono::milliseconds(100));
  std::promise<std::string> found;
  const auto function = [&](uint32_t callId, int result, const RoomInfo& room) {
    found.set_value(std::to_string(callId) + " " + std::to_string(result) + room.roomId);
  };
  ASSERT_EQ(engine().getRoomByRoomId(7, "nowhere", function), WYL_Success);
  EXPECT_EQ(engine().getRoomByAppRoomId(7, "nowhere", function), WYL_Error_Invalid_Arg) << "7 is awaited.";
  EXPECT_EQ(engine().getRoomByRoomId(0, "nowhere", function), WYL_Error_Invalid_Arg);
  EXPECT_EQ(engine().getRoomByRoomId(8, "nowhere", nullptr), WYL_Error_Invalid_Arg);
  EXPECT_EQ(found.get_future().get(), "7 404");

  std::promise<std::string> made;
  ASSERT_EQ(engine().scheduleRoom(7, {}, [&](uint32_t, int, const std::string& id) { made.set_value(id); }), 0);
  EXPECT_NE(made.get_future().get(), "");
  EXPECT_EQ(service_.rest().nextRequest("/sdkapi/v2/room/create").parameters.at("topic"), "room_Topic");
}

TEST_F(RoomCallsTest, WhatCannotBeReadIsATimeOut) {
  const struct {
    int status;
    std::string body;
    const char* answer;
  } cases[] = {
      {200, R"({"ret": 0, "user_count_list": [{"user_count": 70000, "room_id": "r"}]})", "0 70000 r"},
      {200, R"({"ret": 0, "user_count_list": []})", "0 0 "},
      {200, R"({"ret": 0, "user_count_list": {"user_count": 1}})", "1014 0 "},
      {200, R"({"ret": 0, "user_count_list": [{"user_count": "many"}]})", "1014 0 "},
      {200, R"({"ret": 0, "user_count_list": [7]})", "1014 0 "},
      {200, "[]", "1014 0 "},
      {200, R"({"ret": 508, "msg": {}})", "508 0 "},
      {200, R"({"ret": 508, "msg": "no"})", "508 0 "},
      {500, R"({"ret": 0})", "1014 0 "},
      {200, R"({"ret": 0, "user_count_list": []})" + std::string(1024 * 1024, ' '), "1014 0 "},
  };
  for (const auto& c : cases) {
    service_.rest().answer("/rtc/room/get_user_number", c.status, c.body);
    listener_.hears("users " + numbered([&](auto& call) { return engine().getUsersCount(call, "r"); }) + " " +
                    c.answer);
  }
}

TEST_F(RoomCallsTest, TheNextOneIsAnsweredWhenTheServiceHasForgottenTheLogin) {
  uint32_t callId = 0;
  const auto ask = [&] {
    std::promise<int> answer;
    const auto tell = [&](uint32_t, int result, const RoomInfo&) { answer.set_value(result); };
    EXPECT_EQ(engine().getRoomByRoomId(++callId, "r", tell), WYL_Success);
    return answer.get_future().get();
  };
  const int usual = ask();
  service_.forgetLogins();
  EXPECT_EQ(ask(), WYL_Error_Unauthorized);
  EXPECT_TRUE(wyltest::comesTrue([&] { return ask() == usual; }));
}

TEST_F(RoomCallsTest, RefusesWhatCannotBeAsked) {
  uint32_t callId = 0;
  EXPECT_EQ(engine().getRoomByRoomId(callId, ""), WYL_Error_Invalid_Arg);
  EXPECT_EQ(engine().findRooms(callId, "any"), WYL_Error_Not_Implemented);
  engine().uninit();
  EXPECT_EQ(engine().getRoomByRoomId(callId, "r"), WYL_Error_Wrong_Status);
  EXPECT_EQ(engine().startMixRecord(1, "r"), WYL_Error_Wrong_Status);
}

}  // namespace
}  // namespace qelv::wyl
