// How long the file behind a whiteboard keeps everything else on "SDKThread" waiting.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <atomic>
#include <ctime>
#include <fstream>
#include <string>
#include <utility>

#include "tests/service/standinservice.h"
#include "tests/support/folder.h"
#include "wyl/thread/threadmanager.h"
#include "wyl/whiteboard/whiteboardtransferfile.h"

namespace {

/// On a processor, in milliseconds. Other programs do not count.
double timeOfThisThread() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
}

void uploadBoardFile(benchmark::State& state) {
  wyltest::StandInService service;
  const wyltest::Folder folder;
  const std::string path = folder.path("image");
  std::ofstream(path, std::ios::binary) << std::string(state.range(0) * 1'000'000, 'x');
  const std::string token = service.accessToken();
  rtcimp::RestFulClient client;
  if (client.initWithParent(service.url()) != 0) state.SkipWithError("no service");
  rtcimp::WhiteBoardTransferFile files(client);
  rtc::Thread* const thread = rtcimp::ThreadManagerImp::Instance()->getSdkThread();

  double longest = 0;
  for (auto _ : state) {
    std::atomic<int> result{-1};
    rtcimp::RestFulClient::Call call;
    double last = thread->BlockingCall(timeOfThisThread);
    thread->BlockingCall([&] {
      call = files.uploadfile(path, token, /*timeout=*/60'000,
                              [&](int outcome, const std::string& /*url*/) { result = outcome; });
    });
    while (result == -1) {
      const double now = thread->BlockingCall(timeOfThisThread);
      longest = std::max(longest, now - std::exchange(last, now));
    }
    thread->BlockingCall([&] { call = nullptr; });
    if (result != 0) state.SkipWithError("not stored");
  }
  state.counters["held ms"] = longest;
}
BENCHMARK(uploadBoardFile)->ArgName("MB")->Arg(1)->Arg(10)->Arg(60)->Iterations(3)->Unit(benchmark::kMillisecond);

}  // namespace
