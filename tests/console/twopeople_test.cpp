#include <gtest/gtest.h>

#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <tuple>

#include "tests/console/consoleprocess.h"
#include "tests/service/standinservice.h"
#include "tests/support/folder.h"
#include "tests/support/patience.h"
#include "tests/support/pretendeddevices.h"
#include "tests/support/xserver.h"

namespace wyltest {
namespace {

/// The text that follows the name of a member.
std::string valueOf(const std::string& line, const std::string& member) {
  const size_t start = line.find("\"" + member + "\":") + member.size() + 3;
  const size_t end = line.find_first_of(",}", start);
  std::string value = line.substr(start, end - start);
  std::erase(value, '"');
  return value;
}

TEST(TwoPeopleTest, MeetInARoom) {
  StandInService service;
  ConsoleProcess anna(service.url(), "anna"), bob(service.url(), "bob");
  for (ConsoleProcess* console : {&anna, &bob}) {
    console->type("init");
    console->sees({"onInitResult", "\"result\":0"});
    console->type("join lobby");
    console->sees({"onJoinResult", "\"result\":0"});
    console->sees({"onConnectionStatus", "\"status\":5"});  // Media can flow.
  }
  anna.sees({"onUserJoinNotify", "bob"});
  bob.sees({"onUserJoinNotify", "anna"});

  anna.type("sendPublicMessage hello everybody");
  bob.sees({"onPublicMessage", "anna", "hello everybody"});
  bob.type("sendPrivateMessage anna hello \"anna\"");
  anna.sees({"onPrivateMessage", "bob", "hello \\\"anna\\\""});
  anna.type("sendPublicMessage \xc3\xa9t\xe9 \xf0\x9f\x98\x80 \xed\xa0\x80");  // With bytes that are no characters.
  bob.sees({"onPublicMessage", "\xc3\xa9t\\ufffd \xf0\x9f\x98\x80 \\ufffd\\ufffd\\ufffd\""});
  anna.type("sendPublicData 1 2 3");
  bob.sees({"onPublicData", "1 2 3", "anna"});
  anna.type("sendPrivateData bob 4 5 6");
  bob.sees({"onPrivateData", "4 5 6", "anna"});

  anna.type("updateUserName anna Anna K.");
  bob.sees({"onUserUpdateNotify", "\"userId\":\"anna\"", "Anna K."});
  anna.type("updateAppData color blue");
  bob.sees({"onAppDataNotify", "color", "blue"});
  bob.type("getAppData color");
  bob.sees({"getAppData", "blue"});

  anna.type("createBoard plan 800 600");
  anna.type("shareBoard plan");
  bob.sees({"onCreateBoardNotify", "\"ownerId\":\"anna\"", "\"width\":800"});
  bob.sees({"onShareBoardNotify", "plan"});
  bob.type("addAnnotationStr plan {\"annotationbase\": {\"tool_type_\": 2}, \"points\": [{\"x\": 1}, {\"x\": 9}]}");
  anna.sees({"onAnnotationAddNotify", "plan"});

  service.room().disappear();
  for (ConsoleProcess* console : {&anna, &bob}) console->sees({"onConnectionStatus", "\"status\":1"});
  anna.type("sendPublicMessage nobody hears this");
  anna.sees({"sendPublicMessage", "\"result\":1015"});
  service.room().comeBack();
  for (ConsoleProcess* console : {&anna, &bob}) console->sees({"onConnectionStatus", "\"status\":2"});
  bob.type("sendPublicMessage back again");
  anna.sees({"onPublicMessage", "bob", "back again"});

  anna.type("getUsersCount lobby");
  anna.sees({"onGetUsersCountResult", "\"count\":2", "lobby"});
  anna.type("callOutgoingDevice lobby sip:1@phone phone The phone");
  anna.sees({"onCallOutgoingDevice", "\"result\":0", "phone"});
  bob.sees({"onOutgoingInviteStatusNotify", "sip:1@phone"});

  anna.type("kickoutUser bob 7");
  bob.sees({"onLeaveIndication", "\"reason\":7", "anna"});
  anna.sees({"onUserLeaveNotify", "bob"});
  bob.type("leave");
  bob.type("join lobby");
  bob.sees({"onJoinResult", "\"result\":0"});
  bob.sees({"onUserJoinNotify", "Anna K."});
  anna.type("join hall");  // A console is in one room.
  bob.sees({"onUserLeaveNotify", "anna"});

  EXPECT_EQ(anna.quit(), 0);
  EXPECT_EQ(bob.quit(), 0);
}

TEST(ConsoleTest, SaysWhatIsWrongAndGoesOn) {
  ConsoleProcess console("http://", "anna");
  console.type("  ");
  console.type("setOption eo_video_codec_priority 1");  // By its name, where a number is needed.
  console.sees({"\"error\":\"usage: setOption NUMBER TEXT\""});
  console.type("sendPublicMessage");
  console.sees({"\"error\":\"usage: sendPublicMessage TEXT\""});
  console.type("init");
  console.sees({"\"result\":1008", "\"meaning\":\"illegal argument\""});
  EXPECT_EQ(console.quit(), 0);
}

void waitForSize(const std::string& file, uintmax_t size) {
  ASSERT_TRUE(comesTrue([&] { return std::filesystem::exists(file) && std::filesystem::file_size(file) >= size; }))
      << file;
}

/// Whether a shell says yes.
bool isTrue(const std::string& command) { return std::system(command.c_str()) == 0; }

/// The loudest that is left of a file's sound when all but this tone is taken away is far above noise.
bool hasTone(const std::string& file, int frequency) {
  return isTrue("ffmpeg -hide_banner -ss 2 -i " + file + " -af bandpass=frequency=" + std::to_string(frequency) +
                ":width_type=h:width=40,volumedetect -f null - 2>&1 | "
                "grep -q 'max_volume: -[0-9]\\.\\|max_volume: -[12][0-9]\\.'");
}

/// Ends when media are connected. What anybody publishes is shown.
void joinAndWatch(ConsoleProcess& console) {
  console.type("init");
  console.sees({"onInitResult", "\"result\":0"});
  console.type("obtain lobby");
  console.type("watchEverybody 1");
  console.type("join lobby");
  console.sees({"onConnectionStatus", "\"status\":5"});
}

TEST(TwoPeopleTest, PlayFilesAndWriteWhatTheyGet) {
  const PretendedDevices devices;
  const Folder folder;
  const std::string film = folder.path("film.y4m"), tone = folder.path("tone.wav");
  ASSERT_TRUE(isTrue("ffmpeg -loglevel error -f lavfi -i testsrc=size=320x240:rate=15 -t 1 -pix_fmt yuv420p " + film));
  ASSERT_TRUE(
      isTrue("ffmpeg -loglevel error -f lavfi -i 'aevalsrc=sin(440*2*PI*t)*lt(mod(t\\,0.4)\\,0.2):s=44100' -t 2 " +
             tone));  // What goes on for long is taken for noise.
  StandInService service;
  ConsoleProcess anna(service.url(), "anna"), bob(service.url(), "bob");
  for (ConsoleProcess* console : {&anna, &bob}) joinAndWatch(*console);

  anna.type("setAudioInterface " + tone);
  anna.type("openMicrophone");
  anna.type("publishFile anna_film " + film);
  bob.sees({"onMicrophoneStatusNotify", "\"status\":2", "anna"});
  const std::string voice = folder.path("voice.wav"), recording = folder.path("film.ivf");
  bob.type("registerPCMDataListener anna " + voice + " 16000");
  bob.sees({"registerPCMDataListener", "\"result\":0"});
  bob.sees({"onVideo", "anna_film"});
  bob.type("registerEncodedFrameListener anna_film " + recording);
  bob.sees({"registerEncodedFrameListener", "\"result\":0"});
  waitForSize(voice, 4 * 32000);
  waitForSize(recording, 20000);
  for (const char* const call : {"registerPCMDataListener anna", "registerEncodedFrameListener anna_film"}) {
    bob.type(std::string(call) + " /dev/full");
    bob.sees({"\"error\":", "/dev/full"});
    const std::string deleted = folder.path("deleted");
    bob.type(std::string(call) + " " + deleted);
    waitForSize(deleted, 1);
    std::filesystem::remove(deleted);
    bob.sees({"\"error\":", deleted});
  }
  EXPECT_EQ(anna.quit(), 0);
  EXPECT_EQ(bob.quit(), 0);

  EXPECT_TRUE(isTrue("test $(ffprobe -loglevel error -show_entries stream=codec_name,width,height -of csv=p=0 " +
                     recording + ") = vp8,320,240"));
  EXPECT_TRUE(hasTone(voice, 440));
}

TEST(ThreePeopleTest, OneRecordsTheScreenOfAnotherAndBothVoices) {
  const PretendedDevices devices;
  const Folder folder;
  const std::string slide = folder.path("slide.y4m");
  ASSERT_TRUE(
      isTrue("ffmpeg -loglevel error -f lavfi -i testsrc=size=640x360:rate=15 -frames:v 1 -pix_fmt yuv420p " + slide));
  StandInService service;
  ConsoleProcess anna(service.url(), "anna"), bob(service.url(), "bob"), carl(service.url(), "carl");
  for (ConsoleProcess* console : {&anna, &bob, &carl}) joinAndWatch(*console);
  for (const auto& [console, name, frequency] :
       {std::tuple(&anna, std::string("anna"), "440"), std::tuple(&bob, std::string("bob"), "1000")}) {
    const std::string tone = folder.path(name + ".wav");
    ASSERT_TRUE(isTrue("ffmpeg -loglevel error -f lavfi -i 'aevalsrc=0.4*sin(" + std::string(frequency) +
                       "*2*PI*t)*lt(mod(t\\,0.4)\\,0.2):s=44100' -t 2 " + tone));
    console->type("setAudioInterface " + tone);
    console->type("openMicrophone");
    carl.sees({"onMicrophoneStatusNotify", "\"status\":2", name});
  }
  anna.type("publishFileAsScreen anna_slide " + slide);
  carl.sees({"onPublishScreenNotify", "anna_slide"});
  carl.type("subscribeScreen anna_slide");

  const std::string pictures = folder.path("recording.ivf"), sound = folder.path("recording.wav");
  carl.type("createRecorder meeting " + pictures + " " + sound);
  for (const char* voice : {"anna", "bob"}) carl.type(std::string("selectAudio4Recorder meeting ") + voice);
  carl.type("selectVideo4Recorder meeting anna_slide");
  waitForSize(sound, 4 * 32000);
  EXPECT_TRUE(comesTrue([&] { return hasTone(sound, 440) && hasTone(sound, 1000); }));
  EXPECT_FALSE(hasTone(sound, 2200));
  waitForSize(pictures, 20000);
  carl.type("createRecorder meeting " + pictures + " " + sound);  // Nothing happens to the files of the first one.
  carl.sees({"createRecorder", "\"result\":1008"});
  carl.type("stopRecorder meeting");
  carl.sees({"stopRecorder", "\"result\":0"});
  for (ConsoleProcess* console : {&anna, &bob, &carl}) EXPECT_EQ(console->quit(), 0);

  EXPECT_TRUE(isTrue("test $(ffprobe -loglevel error -show_entries stream=codec_name,width,height -of csv=p=0 " +
                     pictures + ") = vp8,640,360"));
  // As it was fed, but for what encoding takes away.
  EXPECT_TRUE(isTrue("ffmpeg -hide_banner -i " + pictures + " -i " + slide +
                     " -lavfi psnr -f null - 2>&1 | "
                     "grep -q 'PSNR.* average:[3-9][0-9]'"));
}

TEST(TwoPeopleTest, SeeAndHearEachOtherWithoutAWarning) {
  const PretendedDevices devices;
  const XServer display;
  const Folder folder;
  StandInService service;
  ConsoleProcess anna(service.url(), "anna"), bob(service.url(), "bob");
  const std::string warnings = folder.path("warnings.log");
  anna.type("log warning " + warnings);
  for (ConsoleProcess* console : {&anna, &bob}) joinAndWatch(*console);

  anna.type("publishLocalCamera");
  const std::string camera = valueOf(anna.sees({"onPublishLocalResult", "\"result\":0"}), "deviceId");
  const std::string picture = bob.sees({"onVideo", camera});
  EXPECT_EQ(valueOf(picture, "frames"), "1");
  const std::string file = folder.path("anna.jpg");
  bob.type("snapshot " + camera + " " + file);
  bob.sees({"snapshot", "\"result\":0"});
  EXPECT_GT(std::filesystem::file_size(file), 1000u);

  anna.type("openMicrophone");
  anna.sees({"onOpenMicrophoneResult", "\"result\":0"});
  bob.sees({"onMicrophoneStatusNotify", "\"status\":2", "anna"});
  bob.type("monitorAudioLevel");
  std::string level = "0";
  for (int i = 0; i < 40 && level == "0"; ++i) {
    level = valueOf(bob.sees({"onAudioLevelMonitorNotify", "\"userId\":\"anna\""}), "level");
  }
  EXPECT_NE(level, "0");
  bob.type("stats 1");
  for (int seconds = 0; seconds < 2; ++seconds) bob.sees({"\"stats\":\"anna\"", "microphone", "opus", "\"lost\":0"});
  bob.type("stats 0");
  anna.type("muteMicrophone");
  bob.sees({"onMicrophoneStatusNotify", "\"status\":3", "anna"});

  anna.type("publishScreen Desktop");
  const std::string screen = valueOf(bob.sees({"onPublishScreenNotify", "Desktop"}), "deviceId");
  bob.type("attachScreenRender " + screen);
  bob.type("subscribeScreen " + screen);
  bob.sees({"onVideo", screen});
  anna.type("unpublishScreen");
  bob.sees({"onUnpublishScreenNotify", screen});

  anna.type("unpublishLocalCamera");
  bob.sees({"onUnpublishCameraNotify", camera});
  bob.type("getPublishedCameras");
  bob.sees({"getPublishedCameras", "\"cameras\":[]"});
  EXPECT_EQ(anna.quit(), 0);
  EXPECT_EQ(bob.quit(), 0);
  EXPECT_TRUE(isTrue("! grep -v setLogParams " + warnings + " >&2"));  // Which begins every log.
}

}  // namespace
}  // namespace wyltest
