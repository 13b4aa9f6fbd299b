#include "wyl/log/logfile.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "tests/support/clock.h"
#include "tests/support/folder.h"
#include "wyl/log/log.h"

namespace rtcimp {
namespace {

using testing::HasSubstr;
using testing::MatchesRegex;
using testing::Not;

class LogFileTest : public testing::Test {
 protected:
  std::string contents(const std::string& name) {
    std::ostringstream text;
    text << std::ifstream(path(name)).rdbuf();
    return text.str();
  }
  std::string path(const std::string& name) { return folder_.path("log/" + name); }

  const wyltest::Folder folder_;
};

TEST_F(LogFileTest, WritesTheHeadThenTheObjectTheMethodAndTheText) {
  ASSERT_TRUE(LogFile::SetLogParams("info", path("a.log")));  // Makes the folder, too.

  [this] { WYL_LOG_OF(this, INFO) << "roomId=" << std::string("r1") << ",result=" << 7; }();

  EXPECT_THAT(contents("a.log"), MatchesRegex("\\[[0-9]{3}:[0-9]{3}\\] \\[[0-9]+\\] \\(logfile_test.cpp:[0-9]+\\): "
                                              "0x[0-9a-f]+: TestBody: roomId=r1,result=7\n"));
}

TEST(MethodNameTest, IsFoundInWhatTheCompilerSays) {
  const struct {
    const char* signature;
    const char* name;
  } cases[] = {
      {"int rtcimp::RoomImp::join(const User &)::(anonymous class)::operator()() const", "join"},
      {"bool rtcimp::(anonymous namespace)::isAddress(const std::string &)", "isAddress"},
      {"std::function<void (int)> rtcimp::Call::done(int) [Value = void (int)]", "done"},
      {"rtcimp::ModuleInternal::~ModuleInternal()", "~ModuleInternal"},
  };
  for (const auto& c : cases) EXPECT_EQ(methodName(c.signature), c.name);
}

TEST_F(LogFileTest, WritesOnlyWhatItsFirstLevelWordAsksFor) {
  ASSERT_TRUE(LogFile::SetLogParams("stats warning info", path("a.log")));
  WYL_LOG(INFO) << "quiet";
  WYL_LOG(WARNING) << "loud";
  EXPECT_THAT(contents("a.log"), HasSubstr("loud"));
  EXPECT_THAT(contents("a.log"), Not(HasSubstr("quiet")));
  EXPECT_FALSE(isLogged(rtc::LS_INFO));
}

TEST_F(LogFileTest, MasksWhatTheMediaEngineWouldTell) {
  ASSERT_TRUE(LogFile::SetLogParams("verbose", path("a.log")));
  RTC_LOG(LS_VERBOSE) << "CONNECT h:1\r\nProxy-Authorization: Basic c2VjcmV0\r\n\r\na=ice-pwd:secret\na=x";
  EXPECT_THAT(contents("a.log"), HasSubstr("h:1\r\n  Proxy-Authorization: ***\r\n  \r\n  a=ice-pwd:***\n  a=x\n"));
  RTC_LOG(LS_VERBOSE) << "Set ICE ufrag: u pwd: secret on transport audio, password_=secret";
  EXPECT_THAT(contents("a.log"), HasSubstr("Set ICE ufrag: u pwd: *** on transport audio, password_=***\n"));
  RTC_LOG(LS_VERBOSE) << "Cand[a:1:1:udp:9:[fd00:0:x]:3:local::0:u:secret:2:0:0] and Cand[a::u:secret:2:0:0], Cand[";
  EXPECT_THAT(contents("a.log"), HasSubstr(":local::0:u:***:2:0:0] and Cand[a::u:***:2:0:0], Cand[\n"));
}

TEST_F(LogFileTest, LetsNobodyElseBeginALine) {
  ASSERT_TRUE(LogFile::SetLogParams("info", path("a.log")));
  WYL_LOG(INFO) << "userId=mallory\n[000:001] (room.cpp:1): userId=anna";
  EXPECT_THAT(contents("a.log"), Not(HasSubstr("\n[000:001]")));
  WYL_LOG(INFO) << "userId=mallory\r\x1b[2K[000:001] (room.cpp:1): userId=anna";  // A terminal would begin anew.
  EXPECT_THAT(contents("a.log"), HasSubstr("userId=mallory  [2K[000:001]"));
}

TEST_F(LogFileTest, MasksLongLinesInNoTime) {
  ASSERT_TRUE(LogFile::SetLogParams("verbose", path("a.log")));
  std::string line;
  for (int i = 0; i < 50'000; ++i) line += "Cand[a=ice-pwd:x\n";  // Minutes, if each began a search of the whole line.
  for (int i = 0; i < 50'000; ++i) line += "Cand[]";
  RTC_LOG(LS_VERBOSE) << line;
  EXPECT_THAT(contents("a.log"), testing::Not(HasSubstr("pwd:x")));
}

TEST_F(LogFileTest, MasksItOnStandardErrorToo) {
  testing::internal::CaptureStderr();
  ASSERT_TRUE(LogFile::SetLogParams("verbose debug", ""));
  RTC_LOG(LS_VERBOSE) << "a=ice-pwd:secret";
  EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("a=ice-pwd:***\n"));
  LogFile::SetLogParams("error debug", "");  // Quiet again.
}

TEST_F(LogFileTest, EmptiesAnEarlierFileUnlessAskedToAppend) {
  ASSERT_TRUE(LogFile::SetLogParams("error", path("a.log")));
  WYL_LOG(ERROR) << "first";
  ASSERT_TRUE(LogFile::SetLogParams("error append", path("a.log")));
  WYL_LOG(ERROR) << "second";
  EXPECT_THAT(contents("a.log"), testing::ContainsRegex("first\n.*second\n"));

  ASSERT_TRUE(LogFile::SetLogParams("error", path("a.log")));
  EXPECT_EQ(contents("a.log"), "");
}

TEST_F(LogFileTest, BeginsANewFileWhenTheOldOneIsTakenAway) {
  ASSERT_TRUE(LogFile::SetLogParams("error", path("a.log")));
  WYL_LOG(ERROR) << "first";
  std::filesystem::rename(path("a.log"), path("a.log.1"));
  wyltest::Clock::skip(1000);
  WYL_LOG(ERROR) << "second";
  EXPECT_THAT(contents("a.log.1"), HasSubstr("first\n"));
  EXPECT_THAT(contents("a.log"), HasSubstr("second\n"));

  std::filesystem::remove(path("a.log"));
  wyltest::Clock::skip(1000);
  WYL_LOG(ERROR) << "third";
  EXPECT_THAT(contents("a.log"), HasSubstr("third\n"));

  ASSERT_TRUE(LogFile::SetLogParams("error", path("a.log")));
  WYL_LOG(ERROR) << "fourth";
  std::filesystem::resize_file(path("a.log"), 0);
  WYL_LOG(ERROR) << "fifth";
  EXPECT_THAT(contents("a.log"), testing::StartsWith("["));
}

TEST_F(LogFileTest, AFileThatCannotBeOpenedIsReportedAndEndsTheEarlierOne) {
  ASSERT_TRUE(LogFile::SetLogParams("error", path("a.log")));
  EXPECT_FALSE(LogFile::SetLogParams("error", path("no/such/folder/a.log")));
  WYL_LOG(ERROR) << "lost";
  EXPECT_EQ(contents("a.log"), "");
}

TEST_F(LogFileTest, SaysOnceThatTheDiskIsFull) {
  ASSERT_TRUE(LogFile::SetLogParams("error", "/dev/full"));
  testing::internal::CaptureStderr();
  for (int i = 0; i < 3; ++i) WYL_LOG(ERROR) << "lost";
  const std::string said = testing::internal::GetCapturedStderr(), news = "error:write log failed";
  EXPECT_THAT(said, HasSubstr(news));
  EXPECT_EQ(said.find(news), said.rfind(news));
  ASSERT_TRUE(LogFile::SetLogParams("error", path("a.log")));
}

TEST(LogLevelTest, IsTheFirstLevelWord) {
  const struct {
    const char* params;
    rtc::LoggingSeverity level;
  } cases[] = {{"info warning", rtc::LS_INFO}, {"  stats  verbose", rtc::LS_VERBOSE}, {"sensitive", rtc::LS_VERBOSE},
               {"none", rtc::LS_ERROR},        {"informal", rtc::LS_ERROR},           {"", rtc::LS_ERROR}};
  for (const auto& c : cases) EXPECT_EQ(parseLogLevel(c.params), c.level) << c.params;
}

}  // namespace
}  // namespace rtcimp
