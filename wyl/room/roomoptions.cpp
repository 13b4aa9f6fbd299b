#include "wyl/room/roomoptions.h"

#include "wyl/log/log.h"
#include "wyl/resultcode.h"
#include "wyl/stream/keys/describedkeys.h"
#include "wyl/wylcommon/values/returntimes.h"

namespace rtcimp {

using namespace qelv::wyl;

std::map<int, OptionForm> RoomOptions::firstValues() {
  static const OptionWords kFacings = {{"back", 2}, {"front", 1}};
  return {
      {ro_drop_received_media, {false}},
      {ro_use_dtls, {true}},
      {ro_reconnect_times, {3}},
      {ro_reconnect_timeout, {returning::kReconnecting.ms<int32_t>()}},
      {ro_audio_auto_subscribe, {true}},
      {ro_audio_codec, {std::string("opus")}},
      {ro_buffered_mixer, {true}},
      {ro_camera_facing, {1, &kFacings}},
      {ro_auto_rejoin, {true}},
      {ro_rejoin_window, {0}},
      {ro_sound_processing, {std::string()}},
      {ro_screen_rate, {15, nullptr, 1, 31}},
      {ro_use_websocket, {false}},
      {ro_encrypt_signalling, {false}},
      {ro_media_key, {std::string()}},
      {ro_custom_server_address, {std::string()}},
  };
}

int RoomOptions::setOption(int option, const void* value) {
  const auto found = options_.find(canonical(option));
  if (found == options_.end()) return WYL_Error_Not_Implemented;
  if (!value) return WYL_Error_Invalid_Arg;
  OptionForm& form = found->second;
  const OptionValue wanted = readLike(form.type, value);
  const std::string* const key = option == ro_media_key ? std::get_if<std::string>(&wanted) : nullptr;
  const bool isNoKey = key && !key->empty() && !isMasterKey(*key);
  if (isNoKey || !form.accepts(wanted)) return WYL_Error_Invalid_Arg;
  form.type = wanted;
  set_.insert(found->first);
  WYL_LOG_OF(this, INFO) << "type1=" << option << ", value=" << (key ? "***" : loggedText(wanted));
  return WYL_Success;
}

int RoomOptions::setOption(int option, const std::string& text) {
  const auto found = options_.find(canonical(option));
  if (found == options_.end()) return WYL_Error_Not_Implemented;
  return std::visit([&](const auto& value) { return setOption(option, &value); }, found->second.parse(text));
}

int RoomOptions::getOption(int option, void* value) const {
  const auto found = options_.find(canonical(option));
  if (found == options_.end()) return WYL_Error_Not_Implemented;
  if (!value) return WYL_Error_Invalid_Arg;
  copyTo(value, found->second.type);
  return WYL_Success;
}

std::string RoomOptions::getOption(int option) const {
  const auto found = options_.find(canonical(option));
  return found == options_.end() ? "" : found->second.format(found->second.type);
}

}  // namespace rtcimp
