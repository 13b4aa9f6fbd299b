/*
 * Flattens the kit's records and result codes into members of a JSON object, for callbacks and for
 * the answers of commands alike. The addFields overloads append to the object they are given and
 * return it, so they chain with add(). The templates in records.h pick the overload by the
 * record's type, so a new kind of record needs an overload here before it can be listed.
 */
#include "records.h"

#include "wyl/iwylengine.h"

using namespace qelv::wyl;

JsonObject& addFields(JsonObject& object, const User& user) {
  return object.add("userId", user.userId)
      .add("userName", user.userName)
      .add("userData", user.userData)
      .add("userAgent", user.userAgent)
      .add("status", user.status.status)
      .add("nodeId", user.nodeId);
}

JsonObject& addFields(JsonObject& object, const Message& message) {
  return object.add("timestamp", message.timestamp)
      .add("fromId", message.fromId)
      .add("fromName", message.fromName)
      .add("message", message.message);
}

// A field that is new in RoomInfo is not printed until it is named here.
JsonObject& addFields(JsonObject& object, const RoomInfo& room) {  // But for its passwords.
  return object.add("roomId", room.roomId)
      .add("roomName", room.roomName)
      .add("appRoomId", room.appRoomId)
      .add("roomTopic", room.roomTopic)
      .add("ownerId", room.ownerId)
      .add("hostId", room.hostId)
      .add("startTime", room.startTime)
      .add("duration", room.duration)
      .add("bandwidth", room.bandwidth)
      .add("maxAttendee", room.maxAttendee)
      .add("maxAudio", room.maxAudio)
      .add("maxVideo", room.maxVideo)
      .add("roomMode", room.roomMode)
      .add("enable_voice_activated", room.enable_voice_activated)
      .add("enable_cloud_record", room.enable_cloud_record)
      .add("status", static_cast<int>(room.status));
}

// Also the common first part of cameras and screens. The id is called "deviceId" as in the
// callbacks, so both can be matched.
JsonObject& addFields(JsonObject& object, const Device& device) {
  return object.add("deviceId", device.id)
      .add("realId", device.realid)
      .add("name", device.name)
      .add("status", static_cast<int>(device.status));
}

namespace {

// Serves cameras and screens, which have these members under the same names.
template <typename Video>
JsonObject& addVideoFields(JsonObject& object, const Video& video) {
  // The printed size is that of the main stream, whatever other qualities are published.
  const CameraCapability size = video.publishedQualities.getStreamCapability(StreamType::main);
  // The cast selects the overload for Device. Without it the call would pick the one for Camera or
  // ScreenWindow, which calls this template again, without end.
  return addFields(object, static_cast<const Device&>(video))
      .add("type", static_cast<int>(video.type))
      .add("level", video.level)
      .add("description", video.description)
      .add("width", size.width)
      .add("height", size.height);
}

}  // namespace

JsonObject& addFields(JsonObject& object, const Camera& camera) { return addVideoFields(object, camera); }

JsonObject& addFields(JsonObject& object, const ScreenWindow& screen) { return addVideoFields(object, screen); }

JsonObject& addFields(JsonObject& object, const CameraCapability& capability) {
  return object.add("width", capability.width).add("height", capability.height).add("fps", capability.maxFPS);
}

JsonObject& addFields(JsonObject& object, const AudioInfo::Stream& stream) {
  return object.add("userId", stream.userId).add("level", stream.level);
}

JsonObject& addFields(JsonObject& object, const Whiteboard& board) {
  return object.add("boardId", board.boardId)
      .add("ownerId", board.ownerId)
      .add("title", board.title)
      .add("desc", board.desc)
      .add("bgUrl", board.bgUrl)
      .add("width", board.width)
      .add("height", board.height);
}

JsonObject resultOf(int result) {
  JsonObject object;
  object.add("result", result);
  // Where the kit has no message for the code, "meaning" is left out rather than printed empty.
  const std::string meaning = IWYLEngine::getErrorMessage(result);
  return meaning.empty() ? object : object.add("meaning", meaning);
}

// Handed to files as their `whenCut`, so a loss shows up as an error line of its own and not in
// the result of a command.
void printCut(const std::string& path) { JsonLine("error", "the rest is not written").add("file", path); }

// Lets a list of plain user ids pass through objectsOf() like a list of records. printCall()
// leaves strings out of this on purpose: getSelfUserId prints its answer as "result", not as
// "userId".
JsonObject& addFields(JsonObject& object, const std::string& userId) { return object.add("userId", userId); }
