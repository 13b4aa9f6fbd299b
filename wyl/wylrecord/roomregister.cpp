#include "wyl/wylrecord/roomregister.h"

#include <memory>
#include <utility>

#include "wyl/resultcode.h"
#include "wyl/wylcommon/module/pduconvert.h"

namespace rtcimp {
namespace {

using qelv::wyl::RoomInfo;

RoomInfo readRoom(const Json::Value& reply) {
  RoomInfo room;
  room.roomId = reply["room_id"].asString();
  room.roomName = room.roomTopic = reply["topic"].asString();
  room.appRoomId = reply["room_extend_id"].asString();
  room.ownerId = reply["owner_id"].asString();
  room.hostId = reply["host_id"].asString();
  room.hostPassword = reply["host_password"].asString();
  room.maxAttendee = reply["attendee_max"].asUInt();
  room.maxAudio = reply["max_audio"].asUInt();
  room.maxVideo = reply["max_video"].asUInt();
  const uint32_t mode = reply["room_mode"].asUInt();
  SetRoomModeFlag(mode, room);
  SetRoomModeBits(mode, room);
  return room;
}

std::string readNothing(const Json::Value& /*reply*/) { return {}; }
std::string readRoomId(const Json::Value& reply) { return reply["room_id"].asString(); }
std::string readUserId(const Json::Value& reply) { return reply["user_id"].asString(); }

/// The list has one entry for the one room that was asked for, or none.
RoomRegister::UsersCount readCount(const Json::Value& reply) {
  const Json::Value& list = reply["user_count_list"];
  if (list.empty()) return {};
  return {list[0]["user_count"].asUInt(), list[0]["room_id"].asString()};
}

const char* flag(bool isOn) { return isOn ? "true" : "false"; }

}  // namespace

template <typename Value>
void RoomRegister::ask(const std::string& path, const RestFulClient::Parameters& parameters,
                       Value (*read)(const Json::Value& reply), Tell<Value> tell) {
  const auto value = std::make_shared<Value>();
  const auto call = calls_.emplace(calls_.end());
  const auto finish = [this, call, value, token = client_.getToken(), tell = std::move(tell)](int result) {
    const RestFulClient::Call finished = std::move(*call);
    calls_.erase(call);
    if (result == WYL_Error_Unauthorized) client_.renewToken(token);  // For the next call.
    tell(result, result == WYL_Success ? *value : Value());
  };
  *call = client_.call(
      path, parameters, [value, read](const Json::Value& reply) { *value = read(reply); }, finish);
}

void RoomRegister::getRoom(const std::string& roomId, Tell<RoomInfo> tell) {
  ask("/rtc/room/get", {{"access_token", client_.getToken()}, {"room_id", roomId}}, readRoom, std::move(tell));
}

void RoomRegister::getRoomByAppRoomId(const std::string& appRoomId, Tell<RoomInfo> tell) {
  ask("/rtc/room/get_by_room_extend_id", {{"access_tocken", client_.getToken()}, {"room_extend_id", appRoomId}},
      readRoom, std::move(tell));
}

void RoomRegister::schedule(const RoomInfo& room, Tell<std::string> tell) {
  RestFulClient::Parameters parameters = {
      {"token", client_.getToken()},
      {"topic", room.roomTopic.empty() ? "room_Topic" : room.roomTopic},
      {"user_id", room.ownerId},
      {"enable_voice_activated", flag(room.enable_voice_activated)},
      {"enable_auto_cloud_recording", flag(room.enable_cloud_record)},
      {"topic", room.roomName},
      {"room_extend_id", room.appRoomId},
      {"password", room.confPassword},
      {"owner_id", room.ownerId},
      {"host_id", room.hostId},
      {"start_time", room.startTime},
      {"end_time", Json::UInt64{room.startTime} + room.duration},
      {"room_mode", RoomModeToRoomType(room)},
      {"max_audio", room.maxAudio},
      {"max_video", room.maxVideo},
      {"attendee_max", room.maxAttendee},
      {"host_password", room.hostPassword},
      {"room_type", RoomModeBits(room)},
  };
  if (!room.roomId.empty()) parameters.emplace_back("room_id", room.roomId);
  ask("/sdkapi/v2/room/create", parameters, readRoomId, std::move(tell));
}

void RoomRegister::cancel(const std::string& roomId, Tell<std::string> tell) {
  ask("/rtc/room/del", {{"access_tocken", client_.getToken()}, {"room_id", roomId}}, readRoomId, std::move(tell));
}

void RoomRegister::countUsers(const std::string& roomId, Tell<UsersCount> tell) {
  ask("/rtc/room/get_user_number", {{"access_tocken", client_.getToken()}, {"room_id", roomId}}, readCount,
      std::move(tell));
}

void RoomRegister::callDevice(const std::string& name, const std::string& roomId, const std::string& uri,
                              const std::string& userId, Tell<std::string> tell) {
  const RestFulClient::Parameters parameters = {
      {"token", client_.getToken()}, {"name", name}, {"room_id", roomId}, {"user_id", userId}, {"uri", uri}};
  ask("/sdkapi/v2/device/call", parameters, readUserId, std::move(tell));
}

void RoomRegister::startMixRecord(const std::string& roomId, std::function<void(int result)> tell) {
  const RestFulClient::Parameters parameters = {
      {"token", client_.getToken()},         {"room_id", roomId},
      {"enable_realtime_transcode", "true"}, {"enable_audio_record", "true"},
      {"video_resolution", "1280*720"},      {"video_framerate", "25"},
      {"enable_save_mix", "true"},           {"enable_backup", "true"},
  };
  ask<std::string>("/sdkapi/v2/room/mix_record/start", parameters, readNothing,
                   [tell = std::move(tell)](int result, const std::string&) { tell(result); });
}

void RoomRegister::stopMixRecord(const std::string& roomId, std::function<void(int result)> tell) {
  ask<std::string>("/sdkapi/v2/room/mix_record/stop", {{"token", client_.getToken()}, {"room_id", roomId}}, readNothing,
                   [tell = std::move(tell)](int result, const std::string&) { tell(result); });
}

}  // namespace rtcimp
