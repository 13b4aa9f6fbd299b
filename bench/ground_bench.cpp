// What the kit's ground costs beside the library below it: each pair does the same work, first bare, then through the
// kit.

#include <benchmark/benchmark.h>

#include <memory>
#include <string>

#include "rtc_base/event.h"
#include "rtc_base/thread.h"
#include "wyl/log/log.h"
#include "wyl/log/logfile.h"
#include "wyl/pdu/packet.h"
#include "wyl/wylcommon/module/moduleinternal.h"

namespace rtcimp {
namespace {

struct Listener {
  void onMessage(const std::string& text) { length += text.size(); }
  size_t length = 0;
};

class Module : public ModuleWithListener<Listener> {
 public:
  Module(rtc::Thread* work, rtc::Thread* signal, Listener* listener) {
    initModule(work, signal);
    replaceListener(listener);
  }
  int publicCall(int number) {
    return onWorkThread([number] { return number + 1; });
  }
  void callBack(const std::string& text) {
    notify([text = text](Listener& listener) { listener.onMessage(text); });
  }
};

class Ground : public benchmark::Fixture {
 public:
  Ground() {
    work->Start();
    signal->Start();
  }

  const std::unique_ptr<rtc::Thread> work = rtc::Thread::CreateWithSocketServer();
  const std::unique_ptr<rtc::Thread> signal = rtc::Thread::CreateWithSocketServer();
  Listener listener;
  Module module{work.get(), signal.get(), &listener};
};

BENCHMARK_F(Ground, CallBare)(benchmark::State& state) {
  int number = 0;
  for (auto _ : state) number = work->BlockingCall([number] { return number + 1; });
}

BENCHMARK_F(Ground, CallThroughModule)(benchmark::State& state) {
  int number = 0;
  for (auto _ : state) number = module.publicCall(number);
}

constexpr int kCallbacks = 1000;
const std::string text = "what a listener is told, longer than a string's own room";

/// Callbacks queue up while the signal thread is held, then run in one go: otherwise this would measure how often that
/// thread falls asleep in between.
template <typename CallBack>
void measureCallbacks(benchmark::State& state, rtc::Thread& signal, CallBack callBack) {
  for (auto _ : state) {
    rtc::Event go;
    signal.PostTask([&go] { go.Wait(rtc::Event::kForever); });
    for (int i = 0; i < kCallbacks; ++i) callBack();
    go.Set();
    signal.BlockingCall([] {});
  }
  state.SetItemsProcessed(state.iterations() * kCallbacks);
}

BENCHMARK_F(Ground, CallbackBare)(benchmark::State& state) {
  measureCallbacks(state, *signal, [this] { signal->PostTask([this, text = text] { listener.onMessage(text); }); });
}

BENCHMARK_F(Ground, CallbackThroughModule)(benchmark::State& state) {
  measureCallbacks(state, *signal, [this] { module.callBack(text); });
}

void LogComparison(benchmark::State& state) {
  int level = 3;
  for (auto _ : state) {
    benchmark::DoNotOptimize(level);
    if (level < 2) WYL_LOG(INFO) << "never";
  }
}
BENCHMARK(LogComparison);

void LogRefused(benchmark::State& state) {
  LogFile::SetLogParams("error", "/dev/null");
  for (auto _ : state) WYL_LOG(INFO) << "roomId=" << std::string("room") << ",result=" << 0;
}
BENCHMARK(LogRefused);

void LogWritten(benchmark::State& state) {
  LogFile::SetLogParams("info", "/dev/null");
  for (auto _ : state) WYL_LOG(INFO) << "roomId=" << std::string("room") << ",result=" << 0;
  LogFile::SetLogParams("error", "/dev/null");
}
BENCHMARK(LogWritten);

std::string chatBody() {
  room_pdu::TextMsg message;
  message.set_content(std::string(200, 'x'));
  return toBytes(message);
}

void PacketPacked(benchmark::State& state) {
  const std::string body = chatBody();
  for (auto _ : state) benchmark::DoNotOptimize(packPacket(room_pdu::PUBLIC_TEXT_MSG, 1, 0, body));
}
BENCHMARK(PacketPacked);

void PacketParsed(benchmark::State& state) {
  const std::string bytes = packPacket(room_pdu::PUBLIC_TEXT_MSG, 1, 0, chatBody());
  for (auto _ : state) benchmark::DoNotOptimize(parsePacket(bytes));
}
BENCHMARK(PacketParsed);

}  // namespace
}  // namespace rtcimp
