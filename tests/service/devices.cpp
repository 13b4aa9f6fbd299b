#include "tests/service/devices.h"

#include <algorithm>
#include <string>

#include "tests/service/pdu.h"

namespace wyltest {
namespace {

template <typename List>
void remove(const std::string& id, List* devices) {
  const auto isSame = [&](const auto& device) { return device.id() == id; };
  devices->erase(std::remove_if(devices->begin(), devices->end(), isSame), devices->end());
}

template <typename List, typename Device>
void put(const Device& device, List* devices) {
  const auto known =
      std::find_if(devices->begin(), devices->end(), [&](const Device& other) { return other.id() == device.id(); });
  (known == devices->end() ? *devices->Add() : *known) = device;
}

/// The name in such a notice is the user's.
void update(const room_pdu::Speaker& microphone, google::protobuf::RepeatedPtrField<room_pdu::Speaker>* microphones) {
  for (room_pdu::Speaker& known : *microphones) {
    if (known.id() == microphone.id()) known.set_status(microphone.status());
  }
}

}  // namespace

bool applyDeviceNotice(const room_pdu::Packet& notice, room_pdu::UserInfo& user) {
  const auto read = [&](auto message, const auto& apply) {
    message = bodyOf<decltype(message)>(notice);
    if (message.node_id() != user.node_id()) return false;
    apply(message);
    return true;
  };
  switch (notice.type()) {
    case room_pdu::ADD_WEBCAM_MSG:
      return read(room_pdu::AddWebcamMsg(), [&](const auto& added) { put(added.webcam(), user.mutable_webcams()); });
    case room_pdu::UPDATE_WEBCAM_MSG:
      return read(room_pdu::UpdateWebcamMsg(), [&](const auto& news) { put(news.webcam(), user.mutable_webcams()); });
    case room_pdu::REMOVE_WEBCAM_MSG:
      return read(room_pdu::RemoveWebcamMsg(),
                  [&](const auto& removed) { remove(removed.resource_id(), user.mutable_webcams()); });
    case room_pdu::ADD_SPEAKER_MSG:
      return read(room_pdu::AddSpeakerMsg(), [&](const auto& added) { put(added.speaker(), user.mutable_speakers()); });
    case room_pdu::UPDATE_SPEAKER_MSG:
      return read(room_pdu::UpdateSpeakerMsg(),
                  [&](const auto& news) { update(news.speaker(), user.mutable_speakers()); });
    case room_pdu::REMOVE_SPEAKER_MSG:
      return read(room_pdu::RemoveSpeakerMsg(),
                  [&](const auto& removed) { remove(removed.resource_id(), user.mutable_speakers()); });
    case room_pdu::ADD_DESKTOP_MSG:
      return read(room_pdu::AddDesktopMsg(), [&](const auto& added) { put(added.desktop(), user.mutable_desktops()); });
    case room_pdu::UPDATE_DESKTOP_MSG:
      return read(room_pdu::UpdateDesktopMsg(),
                  [&](const auto& news) { put(news.desktop(), user.mutable_desktops()); });
    default:
      return false;
  }
}

}  // namespace wyltest
