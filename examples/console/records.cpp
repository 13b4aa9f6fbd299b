#include "records.h"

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
