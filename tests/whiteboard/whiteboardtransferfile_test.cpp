#include "wyl/whiteboard/whiteboardtransferfile.h"

#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "tests/service/standinservice.h"
#include "tests/support/event.h"
#include "tests/support/folder.h"
#include "tests/support/loggedlines.h"
#include "tests/support/program.h"
#include "wyl/global/globalmanager.h"
#include "wyl/thread/threadmanager.h"

namespace rtcimp {
namespace {

using namespace std::chrono_literals;

class BoardFilesTest : public testing::Test {
 protected:
  BoardFilesTest() { EXPECT_EQ(client_.initWithParent(service_.url()), 0); }
  ~BoardFilesTest() override { GlobalManager::Destroy(); }

  std::string write(const std::string& name, const std::string& bytes) {
    std::ofstream(folder_.path(name), std::ios::binary) << bytes;
    return folder_.path(name);
  }
  static std::string read(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }

  /// The result, after the URL has gone to `url_`.
  int upload(const std::string& path, const std::string& token, int timeout = 5'000) {
    int outcome = -1;
    run([&](wyltest::Event& done) {
      return files_.uploadfile(path, token, timeout, [&](int result, const std::string& url) {
        outcome = result;
        url_ = url;
        done.happened();
      });
    });
    return outcome;
  }

  /// The local path.
  std::string download(const std::string& url) {
    std::string outcome = "none";
    run([&](wyltest::Event& done) {
      return files_.downloadfile(url, folder_.path(""), /*timeout=*/5'000, [&](const std::string& path) {
        outcome = path;
        done.happened();
      });
    });
    return outcome;
  }

  wyltest::StandInService service_;
  const wyltest::Folder folder_;
  std::string url_;

 private:
  /// Waits for the call, if `begin` makes one.
  template <typename Begin>
  static void run(Begin&& begin) {
    rtc::Thread* const thread = ThreadManagerImp::Instance()->getSdkThread();
    wyltest::Event done;
    RestFulClient::Call call;
    thread->BlockingCall([&] { call = begin(done); });
    if (call) EXPECT_TRUE(done.waited());
    thread->BlockingCall([&] { call = nullptr; });
  }

  RestFulClient client_;
  WhiteBoardTransferFile files_{client_};
};

TEST_F(BoardFilesTest, ComeBackAsTheyWere) {
  const wyltest::LoggedLines log;
  const std::string token = service_.accessToken();
  const std::string bytes = "\r\n--x--\r\n" + std::string(100'000, '\0') + "\xff";
  const std::string name = "a\"; name=\"token\"\r\n\r\nb.png";
  ASSERT_EQ(upload(write(name, bytes), token), 0);
  EXPECT_THAT(service_.rest().nextRequest("/uploadfile").body,
              testing::HasSubstr("; filename=\"a%22; name=%22token%22%0D%0A%0D%0Ab.png\"\r\n"));

  EXPECT_EQ(download(url_), "");  // Without a token.
  const std::string path = download(url_ + "&token=" + token);
  EXPECT_EQ(read(path), bytes);
  EXPECT_THAT(path, testing::Not(testing::HasSubstr("token=")));
  EXPECT_THAT(log.with(token), testing::IsEmpty());
}

TEST_F(BoardFilesTest, HavePlacesOfTheirOwnHere) {
  const std::string token = service_.accessToken();
  ASSERT_EQ(upload(write(std::string(250, 'x') + ".png", "a"), token), 0);  // The URL is longer than a name may be.
  const std::string first = download(url_ + "&token=" + token), second = download(url_ + "&id=2&token=" + token);
  EXPECT_EQ(read(first), "a");
  EXPECT_THAT(first, testing::EndsWith("x.png"));
  EXPECT_NE(first, second);
}

TEST_F(BoardFilesTest, LeaveNothingWhereThereIsNoRoomForAllOfIt) {
  const std::string token = service_.accessToken();
  ASSERT_EQ(upload(write("a.png", std::string(100'000, 'a')), token), 0);
  rlimit usual;
  ASSERT_EQ(getrlimit(RLIMIT_FSIZE, &usual), 0);
  const rlimit small = {.rlim_cur = 50'000, .rlim_max = usual.rlim_max};
  const auto handler = std::signal(SIGXFSZ, SIG_IGN);
  ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &small), 0);
  EXPECT_EQ(download(url_ + "&token=" + token), "");
  setrlimit(RLIMIT_FSIZE, &usual);
  std::signal(SIGXFSZ, handler);
  const std::filesystem::directory_iterator files(folder_.path(""));
  EXPECT_EQ(std::distance(begin(files), end(files)), 1);  // The one that was uploaded.
}

TEST_F(BoardFilesTest, AreFormsToOtherPrograms) {
  const std::string bytes = "\r\n--x--\r\n" + std::string(70'000, '\0');
  const std::string token = service_.accessToken();
  ASSERT_EQ(upload(write("a\"\r\nb.png", bytes), token), 0);
  const wyltest::HttpRequest request = service_.rest().nextRequest("/uploadfile");
  const std::string read = R"(NODE_PATH=/usr/share/nodejs node -e '
const form = require("busboy")({headers: {"content-type": process.argv[1]}});
form.on("field", (name, value) => console.log(name, value));
form.on("file", (name, file, info) => {
  let size = 0;
  file.on("data", bytes => size += bytes.length).on("end", () => console.log(name, info.filename, info.mimeType, size));
});
process.stdin.pipe(form);' ')" +
                           request.headers.at("content-type") + "'";
  EXPECT_EQ(wyltest::outputOf(read, request.body),
            "token " + token + "\nfile a%22%0D%0Ab.png image/jpeg " + std::to_string(bytes.size()) + "\n");
}

TEST_F(BoardFilesTest, WhatCannotWorkIsNotTried) {
  EXPECT_EQ(upload("/no/file", "token"), -1);
  EXPECT_EQ(upload("/dev/zero", "token"), -1);
  EXPECT_EQ(upload(write("empty", ""), "token"), -1);
  EXPECT_EQ(download("http://elsewhere.example/files/1/a.png?v=1"), "none");
  EXPECT_THAT(service_.rest().requests("/uploadfile"), testing::IsEmpty());
  EXPECT_EQ(upload(write("a.png", "a"), "wrong token"), 401);
}

TEST_F(BoardFilesTest, LargeFilesHaveTheTimeThatTheyNeed) {
  service_.rest().delay("/uploadfile", 500ms);
  const std::string token = service_.accessToken();
  EXPECT_EQ(upload(write("small", std::string(1000, 'x')), token, /*timeout=*/100), 1014);
  EXPECT_EQ(upload(write("large", std::string(5'000'000, 'x')), token, /*timeout=*/100), 0);
}

}  // namespace
}  // namespace rtcimp
