#include "tests/storm/forger.h"

#include <google/protobuf/descriptor.pb.h>
#include <google/protobuf/stubs/logging.h>

#include <algorithm>
#include <fstream>
#include <limits>
#include <map>

namespace wyltest {
namespace {

using google::protobuf::FieldDescriptor;
using google::protobuf::Reflection;

constexpr size_t kMostHeard = 500;
constexpr int kDeepest = 5;

/// What participants say to each other. What is missing here comes from the service alone.
const std::map<room_pdu::RoomPduType, const char*> kBodies = {
    {room_pdu::ROOM_DATA_INFO, "RoomDataInfo"},
    {room_pdu::PUBLIC_DATA, "DATA"},
    {room_pdu::PRIVATE_DATA, "DATA"},
    {room_pdu::PUBLIC_TEXT_MSG, "TextMsg"},
    {room_pdu::PRIVATE_TEXT_MSG, "TextMsg"},
    {room_pdu::USER_INFO_MSG, "UserInfoMsg"},
    {room_pdu::UPDATE_USER_DATA_MSG, "UpdateUserDataMsg"},
    {room_pdu::ADD_WEBCAM_MSG, "AddWebcamMsg"},
    {room_pdu::REMOVE_WEBCAM_MSG, "RemoveWebcamMsg"},
    {room_pdu::UPDATE_WEBCAM_MSG, "UpdateWebcamMsg"},
    {room_pdu::ADD_SPEAKER_MSG, "AddSpeakerMsg"},
    {room_pdu::REMOVE_SPEAKER_MSG, "RemoveSpeakerMsg"},
    {room_pdu::UPDATE_SPEAKER_MSG, "UpdateSpeakerMsg"},
    {room_pdu::ADD_DESKTOP_MSG, "AddDesktopMsg"},
    {room_pdu::UPDATE_DESKTOP_MSG, "UpdateDesktopMsg"},
    {room_pdu::PUB_ROOM_RESOURCE_MSG, "PubRoomResourceMsg"},
    {room_pdu::UNPUB_ROOM_RESOURCE_MSG, "UnpubRoomResourceMsg"},
    {room_pdu::ROOM_RESOURCE_INFOS, "RoomResourceInfos"},
    {room_pdu::MODIFY_RESOURCE_REQ, "ModifyResourceReq"},
    {room_pdu::MEDIA_PLAY_EVENT_NOTIFY, "MediaPlayEventNotify"},
    {room_pdu::ANNOTATION_MSG, "AnnotationMsg"},
    {room_pdu::UPDATE_ANNOTATION_MSG, "UpdateAnnotationMsg"},
    {room_pdu::UPDATE_BOARD_MSG, "UpdateBoardMsg"},
};

Forger::Topic topicOf(const room_pdu::Packet& pdu) {
  const bool isDrawn = pdu.type() >= room_pdu::ANNOTATION_MSG && pdu.type() <= room_pdu::UPDATE_BOARD_MSG;
  return isDrawn ? Forger::Topic::drawings : Forger::Topic::others;
}

template <typename Item>
void keep(std::deque<Item>& items, const Item& item) {
  items.push_back(item);
  if (items.size() > kMostHeard) items.pop_front();
}

}  // namespace

Forger::Forger(std::string bait) : bait_(std::move(bait)) {
  google::protobuf::SetLogHandler(nullptr);  // It would tell of each text that is broken.
  std::ifstream stream(SCHEMA, std::ios::binary);
  google::protobuf::FileDescriptorSet files;
  if (!files.ParseFromIstream(&stream) || !schema_.BuildFile(files.file(0))) {
    throw std::runtime_error("cannot read the schema " SCHEMA);
  }
}

std::unique_ptr<google::protobuf::Message> Forger::bodyOf(const room_pdu::Packet& pdu) {
  const auto name = kBodies.find(pdu.type());
  if (name == kBodies.end()) return nullptr;
  const auto* const type = schema_.FindMessageTypeByName(std::string("room_pdu.") + name->second);
  std::unique_ptr<Message> body(messages_.GetPrototype(type)->New());
  body->ParsePartialFromString(pdu.body());
  return body;
}

void Forger::hear(const room_pdu::Packet& pdu) {
  const auto body = bodyOf(pdu);
  if (!body) return;
  keep(heard_, pdu);
  keep<int64_t>(numbers_, pdu.src());
  learn(*body);
}

void Forger::learn(const Message& message) {
  const Reflection& reflection = *message.GetReflection();
  std::vector<const FieldDescriptor*> fields;
  reflection.ListFields(message, &fields);
  for (const FieldDescriptor* const field : fields) {
    if (field->cpp_type() == FieldDescriptor::CPPTYPE_MESSAGE) {
      const int count = field->is_repeated() ? reflection.FieldSize(message, field) : 1;
      for (int i = 0; i < count; ++i) {
        learn(field->is_repeated() ? reflection.GetRepeatedMessage(message, field, i)
                                   : reflection.GetMessage(message, field));
      }
    } else if (field->is_repeated()) {  // The schema has nothing but messages there.
    } else if (field->cpp_type() == FieldDescriptor::CPPTYPE_STRING) {
      keep(texts_, reflection.GetString(message, field));
    } else if (field->cpp_type() == FieldDescriptor::CPPTYPE_INT32) {
      keep<int64_t>(numbers_, reflection.GetInt32(message, field));
    }
  }
}

room_pdu::Packet Forger::invented(Topic topic, Dice& dice) {
  room_pdu::Packet pdu;
  do {
    pdu.set_type(std::next(kBodies.begin(), dice.below(static_cast<int>(kBodies.size())))->first);
  } while (topicOf(pdu) != topic);
  const auto body = bodyOf(pdu);
  fill(*body, dice, 0);
  pdu.set_body(body->SerializePartialAsString());
  return pdu;
}

std::optional<room_pdu::Packet> Forger::claimedBy(int nodeId, const std::vector<int>& others, Dice& dice,
                                                  std::optional<room_pdu::RoomPduType> type) {
  std::map<int, std::vector<room_pdu::Packet>> kinds;  // Each as likely as the others, however often it was heard.
  for (const room_pdu::Packet& pdu : heard_) {
    if (topicOf(pdu) == Topic::others && pdu.type() == type.value_or(pdu.type())) kinds[pdu.type()].push_back(pdu);
  }
  if (kinds.empty()) return std::nullopt;
  room_pdu::Packet pdu = dice.oneOf(std::next(kinds.begin(), dice.below(static_cast<int>(kinds.size())))->second);
  const auto body = bodyOf(pdu);
  replaceNodes(*body, others, nodeId);
  pdu.set_body(body->SerializePartialAsString());
  return pdu;
}

void Forger::replaceNodes(Message& message, const std::vector<int>& others, int nodeId) {
  const Reflection& reflection = *message.GetReflection();
  std::vector<const FieldDescriptor*> fields;
  reflection.ListFields(message, &fields);
  for (const FieldDescriptor* const field : fields) {
    const bool isMessage = field->cpp_type() == FieldDescriptor::CPPTYPE_MESSAGE;
    if (isMessage && field->is_repeated()) {
      for (int i = 0; i < reflection.FieldSize(message, field); ++i) {
        replaceNodes(*reflection.MutableRepeatedMessage(&message, field, i), others, nodeId);
      }
    } else if (isMessage) {
      replaceNodes(*reflection.MutableMessage(&message, field), others, nodeId);
    } else if (field->cpp_type() == FieldDescriptor::CPPTYPE_INT32 && !field->is_repeated() &&
               std::ranges::count(others, reflection.GetInt32(message, field)) != 0) {
      reflection.SetInt32(&message, field, nodeId);
    }
  }
}

room_pdu::Packet Forger::forged(Topic topic, Dice& dice) {
  if (heard_.empty() || dice.oneIn(2)) return invented(topic, dice);
  room_pdu::Packet pdu = heard_[dice.below(static_cast<int>(heard_.size()))];
  if (topicOf(pdu) != topic) return invented(topic, dice);
  const auto body = bodyOf(pdu);
  for (int i = dice.below(3); i >= 0; --i) distort(*body, dice);
  pdu.set_body(body->SerializePartialAsString());
  return pdu;
}

void Forger::distort(Message& message, Dice& dice) {
  const FieldDescriptor& field = *message.GetDescriptor()->field(dice.below(message.GetDescriptor()->field_count()));
  const Reflection& reflection = *message.GetReflection();
  if (field.cpp_type() == FieldDescriptor::CPPTYPE_MESSAGE && !field.is_repeated() && !dice.oneIn(4)) {
    return distort(*reflection.MutableMessage(&message, &field), dice);
  }
  if (dice.oneIn(4)) reflection.ClearField(&message, &field);
  add(message, field, dice, 0);
}

void Forger::fill(Message& message, Dice& dice, int depth) {
  for (int i = 0; i < message.GetDescriptor()->field_count(); ++i) {
    const FieldDescriptor& field = *message.GetDescriptor()->field(i);
    if (dice.oneIn(4)) continue;  // Also what is required.
    for (int count = field.is_repeated() ? dice.below(4) : 1; count > 0; --count) add(message, field, dice, depth);
  }
}

void Forger::add(Message& message, const FieldDescriptor& field, Dice& dice, int depth) {
  const Reflection& reflection = *message.GetReflection();
  const int64_t number = this->number(dice);
  switch (field.cpp_type()) {
    case FieldDescriptor::CPPTYPE_MESSAGE:
      if (depth == kDeepest) return;
      return fill(
          field.is_repeated() ? *reflection.AddMessage(&message, &field) : *reflection.MutableMessage(&message, &field),
          dice, depth + 1);
    case FieldDescriptor::CPPTYPE_STRING:
      return field.is_repeated() ? reflection.AddString(&message, &field, text(dice))
                                 : reflection.SetString(&message, &field, text(dice));
    case FieldDescriptor::CPPTYPE_INT32:
      return reflection.SetInt32(&message, &field, static_cast<int32_t>(number));
    case FieldDescriptor::CPPTYPE_UINT32:
      return reflection.SetUInt32(&message, &field, static_cast<uint32_t>(number));
    case FieldDescriptor::CPPTYPE_INT64:
      return reflection.SetInt64(&message, &field, number);
    case FieldDescriptor::CPPTYPE_BOOL:
      return reflection.SetBool(&message, &field, dice.oneIn(2));
    case FieldDescriptor::CPPTYPE_ENUM:
      return reflection.SetEnumValue(
          &message, &field,
          dice.oneIn(8) ? static_cast<int>(number)
                        : field.enum_type()->value(dice.below(field.enum_type()->value_count()))->number());
    default:
      return;
  }
}

std::string Forger::text(Dice& dice) const {
  switch (dice.below(12)) {
    case 0:
      return "";
    case 1:
      return std::string(60'000, 'x');
    case 2:
      return "\xC3\x28\xFF\xFE{}\"\\\n";  // No UTF-8.
    case 3:
      return std::string("a\0b", 3);
    case 4:
      return bait_;
    default:
      return texts_.empty() ? "x" : texts_[dice.below(static_cast<int>(texts_.size()))];
  }
}

int64_t Forger::number(Dice& dice) const {
  switch (dice.below(12)) {
    case 0:
      return 0;
    case 1:
      return -1;
    case 2:
      return std::numeric_limits<int32_t>::min();
    case 3:
      return std::numeric_limits<int32_t>::max();
    case 4:
      return std::numeric_limits<int64_t>::max();
    case 5:
      return dice.below(16);
    default:
      return numbers_.empty() ? 1 : numbers_[dice.below(static_cast<int>(numbers_.size()))];
  }
}

}  // namespace wyltest
