/*
 * Turns the engine's calls into console commands and prints what they return as JSON, while the
 * listener methods print what the engine reports later as callback lines. The init commands hand
 * this object to the engine as its listener, so it must live for as long as the engine may call
 * back. Commands about rooms share one wrapper that prints the call's id beside its result. The
 * callbacks for rooms print the id they are given in the same way, so that a reader can match an
 * answer to its command.
 */
#include "enginecalls.h"

#include <utility>

#include "records.h"

using qelv::wyl::EngineOption;
using qelv::wyl::IWYLEngine;
using qelv::wyl::RoomInfo;

namespace {

// The cast does not check that the enumeration has such a value, so a number it does not name
// reaches the engine as typed.
EngineOption optionOf(const std::string& text) { return static_cast<EngineOption>(number(text)); }

/// What the service said to a call about rooms.
JsonObject answer(uint32_t callId, int result) {
  // The members of the result are merged into the same object rather than nested, so a line stays
  // flat, with `callId` before them.
  return JsonObject().add("callId", callId).addMembersOf(resultOf(result));
}

}  // namespace

// The commands that log in read `service_` through `this` when they are typed, long after this
// constructor has ended. The object must therefore exist for as long as the console runs commands.
EngineCalls::EngineCalls(Console& console, Service service) : service_(std::move(service)) {
  console.add("version", "the kit's version",
              [](const Console::Arguments&) { printCall("version", IWYLEngine::getVersion()); });
  console.add("log LEVEL [FILE]", "logs from verbose, info, warning or error on to a file",
              [](const Console::Arguments& arguments) {
                // FILE may be left out but is read all the same, which relies on the console
                // having an element for it.
                printCall("log", IWYLEngine::setLogParams(arguments[0], arguments[1]));
              });
  console.add("init", "logs in with the keys of the command line", [this](const Console::Arguments&) {
    // What is printed below is the return value of the call itself. The engine's report on the
    // login arrives through `onInitResult`, as a line of its own.
    const int result = IWYLEngine::Instance()->init(this, service_.url, service_.accessKey, service_.secretKey);
    printCall("init", result);
  });
  console.add("initWithToken TOKEN", "takes a token of the service", [this](const Console::Arguments& arguments) {
    // The token takes the place of both keys; the address is still the one from the command line.
    const int result = IWYLEngine::Instance()->init(this, service_.url, arguments[0]);
    printCall("initWithToken", result);
  });
  console.add("isWorking", "whether the engine is logged in",
              [](const Console::Arguments&) { printCall("isWorking", IWYLEngine::Instance()->isWorking()); });
  console.add("setOption NUMBER TEXT", "sets an engine option; engineoption.h has the numbers",
              [](const Console::Arguments& arguments) {
                const int result = IWYLEngine::Instance()->setOption(optionOf(arguments[0]), arguments[1]);
                printCall("setOption", result);
              });
  console.add("getOption NUMBER", "reads an engine option", [](const Console::Arguments& arguments) {
    printCall("getOption", IWYLEngine::Instance()->getOption(optionOf(arguments[0])));
  });
  console.add("setProxy TYPE HOST PORT [USER] [PASSWORD]", "connects through HTTPS (1) or SOCKS5 (2), or directly (0)",
              [](const Console::Arguments& arguments) {
                IWYLEngine::Instance()->setProxy(number(arguments[0]), arguments[1], number(arguments[2]), arguments[3],
                                                 arguments[4]);
                // No result of `setProxy` is used, so the constant 0 says just that the call was
                // made.
                printCall("setProxy", 0);
              });
  console.add("getErrorMessage CODE", "what a result means", [](const Console::Arguments& arguments) {
    printCall("getErrorMessage", IWYLEngine::getErrorMessage(number(arguments[0])));
  });
  addRoomCalls(console);
  console.add("uninit", "shuts the engine down; it can be started again",
              [](const Console::Arguments&) { printCall("uninit", IWYLEngine::Instance()->uninit()); });
}

void EngineCalls::addRoomCalls(Console& console) {
  // Prints the number of the call, which its answer will have.
  const auto add = [&console](const std::string& usage, const char* help, auto call) {
    // The name is the usage up to its first space: "cancelRoom ROOM" gives "cancelRoom". A usage
    // without a space would be taken whole, as `find` then returns npos.
    const std::string name = usage.substr(0, usage.find(' '));
    // Name and call are captured by copy, because the command runs after `add` and its parameters
    // are gone. `console` is needed only while registering, so a reference does for it.
    console.add(usage, help, [name, call](const Console::Arguments& arguments) {
      // Stays 0 in the printed line unless the call sets it through its reference.
      uint32_t callId = 0;
      const int result = call(*IWYLEngine::Instance(), callId, arguments);
      printCall(name, resultOf(result).add("callId", callId));
    });
  };
  using Arguments = Console::Arguments;
  add("getRoomByRoomId ROOM", "asks the service for a room",
      [](IWYLEngine& e, uint32_t& id, const Arguments& a) { return e.getRoomByRoomId(id, a[0]); });
  add("getRoomByAppRoomId ID", "the same by the application's id",
      [](IWYLEngine& e, uint32_t& id, const Arguments& a) { return e.getRoomByAppRoomId(id, a[0]); });
  add("findRooms TEXT", "not supported",
      [](IWYLEngine& e, uint32_t& id, const Arguments& a) { return e.findRooms(id, a[0]); });
  add("scheduleRoom TOPIC [ID]", "makes a room, which may have an id of the application",
      [](IWYLEngine& e, uint32_t& id, const Arguments& a) {
        RoomInfo room;
        // One argument serves as both topic and name.
        room.roomTopic = room.roomName = a[0];
        room.appRoomId = a[1];
        // Sets the highest of 32 bits, 0x80000000. The unsigned literal keeps the shift out of the
        // sign bit of an int.
        room.roomMode = 1u << 31;
        return e.scheduleRoom(id, room);
      });
  add("cancelRoom ROOM", "deletes a room",
      [](IWYLEngine& e, uint32_t& id, const Arguments& a) { return e.cancelRoom(id, a[0]); });
  add("getUsersCount ROOM", "how many are in a room",
      [](IWYLEngine& e, uint32_t& id, const Arguments& a) { return e.getUsersCount(id, a[0]); });
  // The order of the arguments changes on the way: NAME is typed last but passed first, before
  // ROOM, URI and USER.
  add("callOutgoingDevice ROOM URI USER NAME", "calls a device into a room",
      [](IWYLEngine& e, uint32_t& id, const Arguments& a) { return e.callOutgoingDevice(id, a[3], a[0], a[1], a[2]); });
  add("startMixRecord ROOM", "records a room",
      [](IWYLEngine& e, uint32_t& id, const Arguments& a) { return e.startMixRecord(id, a[0]); });
  add("stopMixRecord ROOM", "ends the recording",
      [](IWYLEngine& e, uint32_t& id, const Arguments& a) { return e.stopMixRecord(id, a[0]); });
}

// Releases the engine, which may still have this object as its listener. In `main` the room
// commands are constructed later and so destroyed earlier, which means they are gone before this
// runs.
EngineCalls::~EngineCalls() { IWYLEngine::Instance()->release(); }

void EngineCalls::onInitResult(int result) { JsonLine("callback", "onInitResult").addMembersOf(resultOf(result)); }

void EngineCalls::onGetRoomResult(uint32_t callId, int result, const RoomInfo& room) {
  // A named object rather than a temporary, since `addFields` needs one to add to. The line is
  // printed at the closing brace.
  JsonLine line("callback", "onGetRoomResult");
  line.addMembersOf(answer(callId, result));
  addFields(line, room);
}

void EngineCalls::onScheduleRoomResult(uint32_t callId, int result, const std::string& roomId) {
  JsonLine("callback", "onScheduleRoomResult").addMembersOf(answer(callId, result)).add("roomId", roomId);
}

void EngineCalls::onCancelRoomResult(uint32_t callId, int result, const std::string& roomId) {
  JsonLine("callback", "onCancelRoomResult").addMembersOf(answer(callId, result)).add("roomId", roomId);
}

void EngineCalls::onGetUsersCountResult(uint32_t callId, int result, uint32_t count, const std::string& roomId) {
  // The count is added to the answer before that is merged, so it stands between the result and
  // `roomId`.
  JsonLine("callback", "onGetUsersCountResult")
      .addMembersOf(answer(callId, result).add("count", count))
      .add("roomId", roomId);
}

void EngineCalls::onCallOutgoingDevice(uint32_t callId, int result, const std::string& userId) {
  JsonLine("callback", "onCallOutgoingDevice").addMembersOf(answer(callId, result)).add("userId", userId);
}

void EngineCalls::onStartMixRecord(uint32_t callId, int result) {
  JsonLine("callback", "onStartMixRecord").addMembersOf(answer(callId, result));
}

void EngineCalls::onStopMixRecord(uint32_t callId, int result) {
  JsonLine("callback", "onStopMixRecord").addMembersOf(answer(callId, result));
}
