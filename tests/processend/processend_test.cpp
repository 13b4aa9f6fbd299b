#include <gtest/gtest.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <string>
#include <vector>

#include "tests/service/standinservice.h"
#include "tests/support/environment.h"

namespace wyltest {
namespace {

class ProcessEndTest : public testing::TestWithParam<const char*> {
 protected:
  int start() {
    std::string url = service_.secureUrl();
    std::string way = GetParam();
    char program[] = ENDING_PROGRAM;
    char* const arguments[] = {program, url.data(), way.data(), nullptr};
    int process = 0;
    EXPECT_EQ(posix_spawn(&process, ENDING_PROGRAM, nullptr, nullptr, arguments, environ), 0);
    return process;
  }

  // Set before the service has threads that read them.
  const Environment certificates_{"SSL_CERT_FILE", StandInService::rootCertificateFile()};
  const Environment sanitizer_{"ASAN_OPTIONS", "detect_leaks=0"};  // Who ends without a word leaves things behind.
  StandInService service_;
};

/// What goes wrong here goes wrong by chance: the media engine and TLS are at work on several threads.
TEST_P(ProcessEndTest, IsQuietWhateverTheApplicationForgets) {
  constexpr int kRounds = 2, kAtOnce = 4;
  for (int round = 0; round < kRounds; ++round) {
    std::vector<int> processes(kAtOnce);
    for (int& process : processes) process = start();
    for (const int process : processes) {
      int status = 0;
      ASSERT_EQ(waitpid(process, &status, 0), process);
      EXPECT_EQ(status, 0);
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Ways, ProcessEndTest,
                         testing::Values("return", "returnWhileJoining", "exitElsewhere", "exitInACallback",
                                         "exitWhileOthersCall", "releaseAtTheEnd", "useTheRoomAtTheEnd",
                                         "lookForDevicesAtTheEnd", "fork"),
                         [](const auto& way) { return way.param; });

TEST(ProcessTest, GetsAnAnswerFromTheKitWhenItHasTooFewDescriptors) {
#if __has_feature(undefined_behavior_sanitizer)
  GTEST_SKIP() << "The sanitizer needs more descriptors to look at an object.";
#endif
  constexpr int kNoLogin = 65;
  const int status = std::system("ulimit -n 12; exec '" ENDING_PROGRAM "' http://127.0.0.1 return");
  ASSERT_TRUE(WIFEXITED(status));
  EXPECT_EQ(WEXITSTATUS(status), kNoLogin);
}

}  // namespace
}  // namespace wyltest
