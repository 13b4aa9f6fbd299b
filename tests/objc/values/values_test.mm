#include <gmock/gmock.h>

#include <algorithm>
#include <fstream>
#include <regex>
#include <string>
#include <vector>

#include "objc/values/copier.h"
#include "objc/values/text.h"
#import "wyl/objc/wylaudio.h"
#import "wyl/objc/wyldevice.h"
#import "wyl/objc/wylmessage.h"
#import "wyl/objc/wylroominfo.h"
#import "wyl/objc/wylstats.h"
#import "wyl/objc/wyluser.h"

using namespace qelv::wyl;
using values::toCpp;
using values::toObjC;

namespace {

using testing::ElementsAreArray;
using testing::IsEmpty;
using testing::Not;

class ValuesTest : public testing::Test {
 protected:
  ~ValuesTest() override { [pool_ drain]; }

 private:
  NSAutoreleasePool* const pool_ = [[NSAutoreleasePool alloc] init];
};

TEST_F(ValuesTest, TextsGoThereAndBack) {
  for (const std::string text : {"", "Ann", "Grüße 你好 😀", "\xef\xbf\xbf\xf4\x8f\xbf\xbf"}) {
    EXPECT_EQ(toCpp(toObjC(text)), text);
  }
  const std::string withZero("a\0b", 3);
  EXPECT_EQ(toCpp(toObjC(withZero)), withZero);
  EXPECT_EQ(toCpp(nil), "");
}

TEST_F(ValuesTest, WhatIsNoUtf8BecomesQuestionMarks) {
  const std::pair<const char*, const char*> texts[] = {
      {"\xff", "?"},
      {"a\xc3", "a?"},               // Cut off.
      {"\xc3(", "?("},               // Not gone on with.
      {"\x80 😀\x80", "? 😀?"},        // Without a beginning.
      {"\xc0\x80", "??"},            // Too long for what it says.
      {"\xed\xa0\x80", "???"},       // Half a character of UTF-16.
      {"\xf4\x90\x80\x80", "????"},  // Beyond the last one.
      {"\xf8\x88\x80\x80\x80 ä", "????? ä"},
  };
  for (const auto& [text, shown] : texts) EXPECT_EQ(toCpp(toObjC(std::string(text))), shown);
}

TEST_F(ValuesTest, HalfACharacterIsLeftOut) {
  NSMutableString* const text = [NSMutableString stringWithString:@"😀ä"];
  [text deleteCharactersInRange:NSMakeRange(0, 1)];
  EXPECT_EQ(toCpp(text), "ä");
}

TEST_F(ValuesTest, AUserGoesThereAndBack) {
  const User user = {.userId = "ann",
                     .status = {.status = UserStatus::kCameraOn | UserStatus::kHasCamera},
                     .userName = "Ann",
                     .userData = "{}",
                     .userAgent = "wyl",
                     .nodeId = 0xfffffffe};
  WYLUser* const object = toObjC<WYLUser>(user);
  EXPECT_TRUE([object.status isCameraOn] && ![object.status isMicrophoneOn]);
  EXPECT_EQ(toString([object toCpp]), toString(user));
  EXPECT_EQ([object toCpp].nodeId, user.nodeId);

  WYLUser* const own = [[[WYLUser alloc] initWithUserId:@"ann" userName:nil userData:nil] autorelease];
  EXPECT_EQ(toString([own toCpp]), toString(User{.userId = "ann"}));
  EXPECT_EQ(([[NSSet setWithObjects:own, object, nil] count]), 1u);
  EXPECT_EQ([[[WYLUser alloc] initWithUserId:nil userName:@"" userData:@""] autorelease], nil);
}

TEST_F(ValuesTest, UsersWithACameraComeFirst) {
  NSMutableArray* const users = [NSMutableArray array];
  for (const uint32_t status : {0u, UserStatus::kMicrophoneOn, UserStatus::kCameraOn}) {
    [users addObject:toObjC<WYLUser>(User{.userId = std::to_string(status), .status = {.status = status}})];
  }
  [users sortUsingSelector:@selector(compareStatusVAS:)];
  WYLUser* const first = [users objectAtIndex:0];
  WYLUser* const second = [users objectAtIndex:1];
  EXPECT_TRUE([first.status isCameraOn]);
  EXPECT_TRUE([second.status isMicrophoneOn]);
  EXPECT_EQ([[users lastObject] compareStatusVAS:nil], 0);
}

TEST_F(ValuesTest, ARoomGoesThereAndBack) {
  const RoomInfo room = {.roomId = "1",
                         .roomName = "2",
                         .appRoomId = "3",
                         .roomTopic = "4",
                         .ownerId = "5",
                         .hostId = "6",
                         .hostPassword = "7",
                         .confPassword = "8",
                         .startTime = 4'294'967'295,
                         .duration = 10,
                         .bandwidth = 11,
                         .maxAttendee = 12,
                         .maxAudio = 13,
                         .maxVideo = 14,
                         .roomMode = 1u << 31,
                         .enable_voice_activated = true};
  WYLRoomInfo* const object = toObjC<WYLRoomInfo>(room);
  EXPECT_TRUE([object isMcu]);
  const RoomInfo back = [object toCpp];
  const auto numbers = [](const RoomInfo& info) {
    return std::vector<uint32_t>{info.startTime, info.duration, info.bandwidth, info.maxAttendee,
                                 info.maxAudio,  info.maxVideo, info.roomMode,  info.enable_voice_activated};
  };
  const auto texts = [](const RoomInfo& info) {
    return info.roomId + info.roomName + info.appRoomId + info.roomTopic + info.ownerId + info.hostId +
           info.hostPassword + info.confPassword;
  };
  EXPECT_EQ(numbers(back), numbers(room));
  EXPECT_EQ(texts(back), texts(room));
}

TEST_F(ValuesTest, ModesOfARoomAreSetAndCleared) {
  WYLRoomInfo* const room = [[[WYLRoomInfo alloc] initWithMcuRoomId:@"1" roomName:@"" appRoomId:@""
                                                     voiceActivated:YES] autorelease];
  const auto mcu = static_cast<int32_t>(0x80000000), noMcu = static_cast<int32_t>(0x80000001);
  EXPECT_TRUE([room hasMode:mcu] && ![room hasMode:noMcu]);
  [room setRoomModeFlag:noMcu];
  [room setRoomModeFlag:4];
  EXPECT_EQ(room.roomMode, 4u);
  EXPECT_TRUE([room hasMode:noMcu] && ![room hasMode:mcu]);
}

TEST_F(ValuesTest, StatisticsKeepTheirSigns) {
  MediaStats stats;
  stats.bps_received = -1;
  stats.rtt = 5'000'000'000;
  stats.codec_name = "H264";
  stats.frame_rate = -1;
  WYLMediaStats* const object = toObjC<WYLMediaStats>(stats);
  EXPECT_EQ(object.bps_received, -1);
  EXPECT_EQ(object.rtt, stats.rtt);
  EXPECT_EQ(object.frame_rate, -1);
  EXPECT_TRUE([object.codec_name isEqual:@"H264"]);
}

/// What a header of the kit declares as the fields of a record.
std::vector<std::string> fieldsOf(const std::string& record, const std::string& header) {
  const std::regex begin("(class|struct) WYL_API " + record + " .*"), field(R"(  [\w:<>]+ (\w+)( = .*)?;.*)");
  std::ifstream file(HEADERS + header);
  std::vector<std::string> fields;
  bool isInside = false;
  for (std::string line; std::getline(file, line);) {
    isInside = std::regex_match(line, begin) || (isInside && line != "};");
    if (std::smatch parts; isInside && std::regex_match(line, parts, field)) fields.push_back(parts[1]);
  }
  return fields;
}

/// Whoever adds a field has to say here, too, that the object does not have it.
TEST_F(ValuesTest, HaveWhatTheRecordsHave) {
  const struct {
    std::string header, record;
    std::vector<std::string> leftOut;
  } cases[] = {
      {"stats.h", "NetworkStats", {"packets_lost_received", "packets_lost_sent"}},
      {"stats.h", "RoomStats", {}},
      {"stats.h", "MediaStats", {}},
      {"user.h", "User", {}},
      {"roominfo.h", "RoomInfo", {"enable_cloud_record", "status"}},
      {"imchat.h", "Message", {}},
      {"imaudio.h", "AudioInfo", {}},
      {"device.h", "Device", {"realid", "index"}},
      {"device.h", "VideoDevice", {}},
      {"device.h", "Camera", {}},
      {"device.h", "AudioParams", {}},
      {"videooption.h", "CameraCapability", {"rotation", "catx", "caty", "catw", "cath"}},  // Four are `catX`...
  };
  for (const auto& [header, record, leftOut] : cases) {
    std::vector<std::string> fields = fieldsOf(record, header);
    EXPECT_THAT(fields, Not(IsEmpty())) << record;
    const Class object = NSClassFromString(toObjC("WYL" + record));
    std::erase_if(fields, [&](const std::string& field) {
      return [object instancesRespondToSelector:NSSelectorFromString(toObjC(field))];
    });
    EXPECT_THAT(fields, ElementsAreArray(leftOut)) << record;
  }
}

TEST_F(ValuesTest, MessagesFromOneUserAtOneTimeAreEqual) {
  WYLMessage* const one = toObjC<WYLMessage>(Message{.timestamp = 4'294'967'295, .fromId = "ann", .message = "1"});
  WYLMessage* const other = toObjC<WYLMessage>(Message{.timestamp = 4'294'967'295, .fromId = "ann", .message = "2"});
  EXPECT_EQ([one.timestamp timeIntervalSince1970], 4'294'967'295);
  EXPECT_EQ(([[NSSet setWithObjects:one, other, nil] count]), 1u);
  EXPECT_FALSE([one isEqual:[[[WYLMessage alloc] initWithFromId:@"ann" fromName:@"" message:@"1"] autorelease]]);
}

TEST_F(ValuesTest, ACameraGoesThereAndBack) {
  Camera camera;
  camera.id = "1";
  camera.name = "Front";
  camera.status = DeviceStatus::muted;
  camera.level = -1;
  camera.description = "on the desk";
  camera.deviceQualities = VideoDeviceOptions(0x80000007);
  camera.publishedQualities = PublishVideoOptions(0x80000001);
  camera.publishedQualities.mainStreamCap = {1280, 720, 30, 90, 1.5, 0, 50, 100};
  camera.type = CameraType::back;
  WYLCamera* const object = toObjC<WYLCamera>(camera);
  EXPECT_EQ(object.level, -1);
  const Camera back = [object toCpp];
  EXPECT_EQ(toString(back), toString(camera));
  EXPECT_EQ(back.level, -1);
  EXPECT_EQ(back.description, camera.description);
  EXPECT_EQ(back.deviceQualities.optionset, camera.deviceQualities.optionset);
  EXPECT_EQ(toString(back.publishedQualities), toString(camera.publishedQualities));
  EXPECT_EQ(back.publishedQualities.mainStreamCap.catx, 1.5);

  WYLCamera* const own = [[[WYLCamera alloc] initWithDeviceId:@"1" name:@"Mine"] autorelease];
  EXPECT_EQ(([[NSSet setWithObjects:own, object, nil] count]), 1u);
  EXPECT_EQ([own toCpp].name, "Mine");
  EXPECT_EQ([own toCpp].publishedQualities.optionset, 0u);
  [own setNewId:nil];
  EXPECT_TRUE(![own isValid] && [own toCpp].id.empty());
}

TEST_F(ValuesTest, VideoOptionsFollowTheRulesOfTheKit) {
  const CameraCapability part = {640, 480, 15, 0, -1, 20, 30, 40};
  WYLCameraCapability* const capability = toObjC<WYLCameraCapability>(part);
  EXPECT_EQ(toString([capability toCpp]), toString(part));
  EXPECT_EQ([capability toCpp].catx, -1);
  EXPECT_TRUE([capability isEqual:[[[WYLCameraCapability alloc] initWithWidth:640 height:480 fps:15] autorelease]]);

  WYLVideoDeviceOptions* const offered = [[[WYLVideoDeviceOptions alloc] init] autorelease];
  EXPECT_EQ([[offered getCapabilities] count], 0u);
  NSArray* const mixed = @[ capability, @"640x480" ];
  EXPECT_EQ([offered setCapabilities:mixed], 0);
  VideoDeviceOptions expected;
  expected.setCapabilities({part});
  EXPECT_EQ([offered toInt], expected.optionset);
  EXPECT_EQ([[offered getCapabilities] count], expected.getCapabilities().size());

  WYLPublishVideoOptions* const published =
      [[[WYLPublishVideoOptions alloc] initWithCapability:capability codec:WYLCodecH264] autorelease];
  EXPECT_EQ([published getStreamCodec:WYLStreamMain], WYLCodecH264);
  EXPECT_EQ(toString(static_cast<VideoCodec>(WYLCodecH265 + 1)), "none") << "Objective-C lacks a codec.";
  EXPECT_EQ([published getStreamCapability:WYLStreamMain].width, 640);
  EXPECT_NE([published setStreamOptionsWithQuality:7 quality:WYLQualityLow codec:WYLCodecVP8], 0);
  EXPECT_EQ([published setStreamOptionsWithCapability:WYLStreamAssist1 capability:nil codec:WYLCodecVP8], 0);
}

TEST_F(ValuesTest, LevelsLeaveOutWhoHasNoId) {
  AudioInfo levels;
  levels.inputLevel = 3;
  WYLAudioInfo* const silence = toObjC<WYLAudioInfo>(levels);
  EXPECT_TRUE([silence isValid] && [silence.activeStreams count] == 0);
  levels.activeStreams = {{"", 1}, {"ann", 2}};
  EXPECT_TRUE([toObjC<WYLAudioInfo>(levels).activeStreams isEqual:@{@"ann" : @2}]);
  EXPECT_FALSE([[[[WYLAudioInfo alloc] init] autorelease] isValid]);
}

}  // namespace
