/*
 * Turns typed commands into calls of a room, its users and its chat, and sets up and ends the room
 * that all commands share. The constructor registers the commands; obtain() makes a room the
 * current one and connects the listeners, and release() lets it go. The shared state is `roomId_`:
 * the room is looked up by it for every command, and an empty id means that there is none.
 * Commands registered through add() print an error until "obtain" or "join" has set a room, and
 * otherwise print what their call returned.
 */
#include "roomcalls.h"

#include <utility>

#include "wyl/devicemanager.h"
#include "wyl/resultcode.h"

using namespace qelv::wyl;
using Arguments = Console::Arguments;

namespace {

// add() wants a function that gets a module from a room. For the room's own calls the room is that
// module, so it is returned as it is.
IRoom* theRoom(IRoom* room) { return room; }

}  // namespace

// The registered commands capture `this`, so the console must not run any of them after this
// object is gone.
RoomCalls::RoomCalls(Console& console, User self) : console_(console), self_(std::move(self)) {
  addRoomCalls();
  addUserCalls();
  addChatCalls();
  addAudioCalls();
  addAudioDeviceCalls();
  addAudioDataCalls();
  addFileCalls();
  addRecorderCalls();
  addVideoCalls();
  addCameraCalls();
  addScreenCalls();
  addBoardCalls();
  addAnnotationCalls();
  addStatsCalls();
}

RoomCalls::~RoomCalls() {
  // Comes before the members are destroyed, since the listeners are among them and the kit holds
  // pointers to those.
  release();
  // Takes the audio interface back while `microphone_` still exists; members are destroyed after
  // this body.
  if (microphone_) GlobalDeviceManager::SetAudioInterface(nullptr, nullptr);
}

// Looks the room up anew each time, so no pointer is kept that could outlive the room. The check
// for an empty id matters after release(): IRoom::obtain is the call that gets rooms in the first
// place.
IRoom* RoomCalls::room() const { return roomId_.empty() ? nullptr : IRoom::obtain(roomId_); }

// Makes `roomId` the current room. With "a" current, obtaining "b" releases "a" first, while
// obtaining "a" again keeps it and just sets the listeners once more.
IRoom* RoomCalls::obtain(const std::string& roomId) {
  if (roomId != roomId_) release();  // No command would reach it any more, and it would go on writing files.
  // Must precede room(), which reads it. The id stays set even if no room is obtained, so later
  // commands try the lookup again.
  roomId_ = roomId;
  IRoom* const obtained = room();
  if (!obtained) return nullptr;
  obtained->enableStats(true);  // So that there are some whenever "stats" is typed.
  // The listeners are in place before this returns, and so before "join" calls join(): no callback
  // of joining is missed.
  callbacks_.listenTo(obtained);
  mediaCallbacks_.listenTo(obtained);
  screenCallbacks_.listenTo(obtained);
  boardCallbacks_.listenTo(obtained);
  annotationCallbacks_.listenTo(obtained);
  return obtained;
}

// Without a current room this does nothing, so obtain() and the destructor need not check. The id
// is cleared last, as room() needs it.
void RoomCalls::release() {
  if (IRoom* const current = room()) current->release();
  roomId_.clear();
}

void RoomCalls::addRoomCalls() {
  // This command and the next two go to the console directly, because they have to work without a
  // current room, where add() would just print an error.
  console_.add("obtain ROOM", "gets a room, to be joined later",
               [this](const Arguments& words) { printCall("obtain", obtain(words[0]) != nullptr); });
  console_.add("join ROOM [PASSWORD]", "joins a room as the user of the command line", [this](const Arguments& words) {
    IRoom* const obtained = obtain(words[0]);
    // Prints what the call itself returned; onJoinResult is printed separately when the kit calls
    // it. Without a room there is nothing to call, hence the error code.
    printCall("join", obtained ? obtained->join(self_, words[1]) : WYL_Error_Not_Initialized);
  });
  console_.add("release", "leaves the room and lets it go", [this](const Arguments&) {
    release();
    // The kit's release() gives no result that is used here, so success is printed even if there
    // was no room.
    printCall("release", WYL_Success);
  });

  const auto ofRoom = [this](const char* usage, const char* help, auto call) { add(usage, help, &theRoom, call); };
  ofRoom("leave [REASON]", "leaves the room", [](IRoom& r, const Arguments& a) { return r.leave(number(a[0])); });
  ofRoom("close", "closes the room for everybody", [](IRoom& r, const Arguments&) { return r.close(); });
  ofRoom("reJoin", "joins once more", [](IRoom& r, const Arguments&) { return r.reJoin(); });
  ofRoom("reConnect", "renews the connections", [](IRoom& r, const Arguments&) { return r.reConnect(); });
  // How an answer is printed follows from its type, in printCall(): an int gets its meaning added,
  // a bool or a string is printed as it is, an enum as its number and a record as its fields.
  ofRoom("isRoomWorking", "whether the room is joined", [](IRoom& r, const Arguments&) { return r.isWorking(); });
  // The kit takes the reason first, the command the user first, so the words are swapped.
  ofRoom("kickoutUser USER [REASON]", "removes a participant",
         [](IRoom& r, const Arguments& a) { return r.kickoutUser(number(a[1]), a[0]); });
  ofRoom("updateRoomStatus STATUS", "not supported",
         [](IRoom& r, const Arguments& a) { return r.updateRoomStatus(static_cast<RoomStatus>(number(a[0]))); });
  ofRoom("getRoomStatus", "the room's status", [](IRoom& r, const Arguments&) { return r.getRoomStatus(); });
  ofRoom("getRoomId", "the room's id", [](IRoom& r, const Arguments&) { return r.getRoomId(); });
  ofRoom("getAppRoomId", "the application's id for it", [](IRoom& r, const Arguments&) { return r.getAppRoomId(); });
  ofRoom("getRoomName", "the room's name", [](IRoom& r, const Arguments&) { return r.getRoomName(); });
  ofRoom("getRoomTopic", "the room's topic", [](IRoom& r, const Arguments&) { return r.getRoomTopic(); });
  ofRoom("getRoomInfo", "all about the room", [](IRoom& r, const Arguments&) { return r.getRoomInfo(); });
  // Sends the bytes of the text without a terminating zero: "hello" goes out as 5 bytes, and the
  // receiver has to rely on the length.
  ofRoom("sendPublicData TEXT", "sends data to everybody", [](IRoom& r, const Arguments& a) {
    return r.sendPublicData(a[0].data(), static_cast<uint32_t>(a[0].size()));
  });
  ofRoom("sendPrivateData USER TEXT", "sends data to one participant", [](IRoom& r, const Arguments& a) {
    return r.sendPrivateData(a[1].data(), static_cast<uint32_t>(a[1].size()), a[0]);
  });
  ofRoom("getAppData KEY", "reads the room's data", [](IRoom& r, const Arguments& a) { return r.getAppData(a[0]); });
  ofRoom("updateAppData KEY VALUE", "changes the room's data",
         [](IRoom& r, const Arguments& a) { return r.updateAppData(a[0], a[1]); });
  // Any number but 0 enables them. obtain() has already done so, so this mostly serves to turn
  // them off.
  ofRoom("enableStats 0|1", "collects statistics",
         [](IRoom& r, const Arguments& a) { return r.enableStats(number(a[0]) != 0); });
  ofRoom("getRoomStats", "the media connection's statistics",
         [](IRoom& r, const Arguments&) { return r.getRoomStats(); });
  ofRoom("getMediaStats ID", "those of a camera, a screen or a user's microphone",
         [](IRoom& r, const Arguments& a) { return r.getMediaStats(a[0]); });
  ofRoom("getTotalAudioStats", "those of all sound", [](IRoom& r, const Arguments&) { return r.getTotalAudioStats(); });
  ofRoom("setRoomOption NUMBER TEXT", "sets an option of the room; roomoption.h has the numbers",
         [](IRoom& r, const Arguments& a) { return r.setOption(number(a[0]), a[1]); });
  ofRoom("getRoomOption NUMBER", "reads an option of the room",
         [](IRoom& r, const Arguments& a) { return r.getOption(number(a[0])); });
}

void RoomCalls::addUserCalls() {
  using Users = IMUserManager;
  const auto ofUsers = [this](const char* usage, const char* help, auto call) {
    add(usage, help, &Users::getUserManager, call);
  };
  // The kit takes a whole record here, so the current one is read and just its name replaced.
  // Sending a fresh User instead would carry empty values for the other fields.
  ofUsers("updateUser USER NAME", "renames a user", [](Users& u, const Arguments& a) {
    User user = u.getUser(a[0]);
    user.userName = a[1];
    return u.updateUser(user);
  });
  ofUsers("updateUserName USER NAME", "renames a user",
          [](Users& u, const Arguments& a) { return u.updateUserName(a[0], a[1]); });
  ofUsers("hasUser USER", "whether the user is there", [](Users& u, const Arguments& a) { return u.hasUser(a[0]); });
  ofUsers("getUser USER", "all about a user", [](Users& u, const Arguments& a) { return u.getUser(a[0]); });
  ofUsers("getHost", "all about the host", [](Users& u, const Arguments&) { return u.getHost(); });
  ofUsers("getSelfUser", "all about the own user", [](Users& u, const Arguments&) { return u.getSelfUser(); });
  ofUsers("getSelfUserId", "the own user's id", [](Users& u, const Arguments&) { return u.getSelfUserId(); });
  ofUsers("getSelfUserData", "the own user's data", [](Users& u, const Arguments&) { return u.getSelfUserData(); });
  ofUsers("updateSelfUserData TEXT", "changes them",
          [](Users& u, const Arguments& a) { return u.updateSelfUserData(a[0]); });
  // The braces make a UserStatus of the number.
  ofUsers("updateSelfUserStatus NUMBER", "not supported",
          [](Users& u, const Arguments& a) { return u.updateSelfUserStatus({static_cast<uint32_t>(number(a[0]))}); });
  ofUsers("getParticipantsCount", "how many others there are",
          [](Users& u, const Arguments&) { return u.getParticipantsCount(); });
  ofUsers("getParticipants BEGIN COUNT", "a page of the others", [](Users& u, const Arguments& a) {
    // Holds the wanted page size before the call and is printed as the call leaves it:
    // "getParticipants 0 20" asks for 20 users from position 0.
    uint32_t count = number(a[1]);
    std::vector<User> found;
    const int result = u.getParticipants(number(a[0]), count, found);
    return page(result, count, "users", found);
  });
}

void RoomCalls::addChatCalls() {
  const auto ofChat = [this](const char* usage, const char* help, auto call) {
    add(usage, help, &IMChat::getChat, call);
  };
  ofChat("sendPublicMessage TEXT", "says something to everybody",
         [](IMChat& c, const Arguments& a) { return c.sendPublicMessage(a[0]); });
  // The kit takes the text first and then the user, the other way round than typed.
  ofChat("sendPrivateMessage USER TEXT", "says something to one participant",
         [](IMChat& c, const Arguments& a) { return c.sendPrivateMessage(a[1], a[0]); });
  ofChat("getPublicHistoryMessage LATEST_FIRST BEGIN COUNT", "what was said to everybody",
         [](IMChat& c, const Arguments& a) {
           uint32_t count = number(a[2]);
           std::vector<Message> found;
           // Any number but 0 asks for the latest messages first.
           const int result = c.getPublicHistoryMessage(number(a[0]) != 0, number(a[1]), count, found);
           return page(result, count, "messages", found);
         });
  // The user comes first, so the flag, the beginning and the count are one word further on than in
  // the public call.
  ofChat("getPrivateHistoryMessage USER LATEST_FIRST BEGIN COUNT", "what was said to and by one participant",
         [](IMChat& c, const Arguments& a) {
           uint32_t count = number(a[3]);
           std::vector<Message> found;
           const int result = c.getPrivateHistoryMessage(a[0], number(a[1]) != 0, number(a[2]), count, found);
           return page(result, count, "messages", found);
         });
  ofChat("isSelfUser USER", "whether it is the own user",
         [](IMChat& c, const Arguments& a) { return c.isSelfUser(a[0]); });
  ofChat("isSelfDevice DEVICE", "whether it is a device of this machine",
         [](IMChat& c, const Arguments& a) { return c.isSelfDevice(a[0]); });
  ofChat("getOwnerId DEVICE", "whose device it is", [](IMChat& c, const Arguments& a) { return c.getOwnerId(a[0]); });
  ofChat("getOwnerName DEVICE", "the name of its owner",
         [](IMChat& c, const Arguments& a) { return c.getOwnerName(a[0]); });
}
