#include <gmock/gmock.h>
#include <google/protobuf/descriptor.pb.h>

#include <fstream>

#include "wyl/pdu/packet.h"
#include "wyl/pdu/statistic.pb.h"
#include "wyl/pdu/statistic_log.pb.h"

namespace rtcimp {
namespace {

using namespace std::string_literals;

/// The compiler adds them to what the schema says.
void forgetJsonNames(google::protobuf::DescriptorProto& message) {
  for (auto& field : *message.mutable_field()) field.clear_json_name();
  for (auto& nested : *message.mutable_nested_type()) forgetJsonNames(nested);
}

// The service and its other clients have these schemas, too: comments may change, declarations may not.
TEST(SchemaTest, DeclaresWhatTheServiceDeclares) {
  const struct {
    std::string file;
    size_t size;
    uint32_t checksum;
  } cases[] = {
      {"room_cmd_2.1.0", 27128, 2491931918},
      {"statistic", 4021, 2350733016},
      {"statistic_log", 446, 2316984773},
  };
  for (const auto& c : cases) {
    std::ifstream stream(SCHEMAS + c.file + ".pb.descriptor", std::ios::binary);
    google::protobuf::FileDescriptorSet files;
    ASSERT_TRUE(files.ParseFromIstream(&stream)) << c.file;
    google::protobuf::FileDescriptorProto& declarations = *files.mutable_file(0);
    for (auto& message : *declarations.mutable_message_type()) forgetJsonNames(message);
    const std::string bytes = declarations.SerializeAsString();
    uint32_t checksum = 0;
    for (unsigned char byte : bytes) checksum = checksum * 31 + byte;
    EXPECT_EQ(bytes.size(), c.size) << c.file;
    EXPECT_EQ(checksum, c.checksum) << c.file;
  }
}

TEST(PacketTest, WritesEveryFieldOfACommandAlsoWhenItIsZero) {
  EXPECT_EQ(packPacket(room_pdu::OPEN_REQ, 0, 0, "body"), "\x08\xD9\x36\x10\x00\x18\x00\x20\x00\x2A\x04"s + "body");
  EXPECT_EQ(packPacket(room_pdu::PRIVATE_DATA, 5, 6, "x", 7), "\x08\xBC\x17\x10\x07\x18\x05\x20\x06\x2A\x01x"s);
}

TEST(PacketTest, AKeepAliveNeedsOnlyItsType) {
  room_pdu::Packet ping;
  ping.set_type(room_pdu::PING);
  EXPECT_EQ(toBytes(ping), "\x08\x01");
  const auto read = parsePacket("\x08\x01");
  ASSERT_TRUE(read);
  EXPECT_EQ(read->type(), room_pdu::PING);
  EXPECT_FALSE(read->has_priority());
}

TEST(PacketTest, KeepsACommandIdAndFieldsThatItDoesNotKnow) {
  const std::string unknownType = "\x08\xE7\x36", unknownField = "\x32\x01z", priority = "\x10\x09";
  const auto read = parsePacket(unknownType + unknownField + priority);
  ASSERT_TRUE(read);
  EXPECT_EQ(read->type(), room_pdu::RoomPduType_Unkonw);
  EXPECT_EQ(read->unknown_fields(), unknownType + unknownField);
  EXPECT_EQ(toBytes(*read), priority + unknownType + unknownField);
}

TEST(PacketTest, BytesThatBreakOffAreNoPacket) {
  const std::string whole = packPacket(room_pdu::PUBLIC_DATA, 1, 0, "body");
  EXPECT_FALSE(parsePacket(whole.substr(0, whole.size() - 1)));
}

TEST(BodyTest, OnlyACompleteBodyHasAllRequiredFieldsAndNothingIsPrinted) {
  room_pdu::TextMsg body;
  testing::internal::CaptureStderr();
  EXPECT_TRUE(parseBody("\x10\x01", &body));
  EXPECT_FALSE(parseCompleteBody("\x10\x01", &body));
  EXPECT_EQ(body.timestamp(), 1);
  EXPECT_TRUE(parseCompleteBody("\x0A\x00"s, &body));
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

}  // namespace
}  // namespace rtcimp
