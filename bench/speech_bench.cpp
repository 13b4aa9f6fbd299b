// How speech gets through bad links, with the media engine as the kit builds it, and bare.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdlib>
#include <thread>
#include <vector>

#include "api/audio_codecs/audio_decoder_factory_template.h"
#include "api/audio_codecs/audio_encoder_factory_template.h"
#include "api/audio_codecs/opus/audio_decoder_opus.h"
#include "api/audio_codecs/opus/audio_encoder_opus.h"
#include "api/create_peerconnection_factory.h"
#include "api/stats/rtcstats_objects.h"
#include "api/video_codecs/builtin_video_decoder_factory.h"
#include "api/video_codecs/builtin_video_encoder_factory.h"
#include "rtc_base/synchronization/mutex.h"
#include "tests/service/standinservice.h"
#include "tests/service/tests/engineclient.h"
#include "tests/support/mediapair.h"
#include "tests/support/voice.h"
#include "wyl/mediaext/peerfactorybuilder.h"
#include "wyl/stream/inoutaudiodevice.h"
#include "wyl/thread/threadmanager.h"

namespace {

using std::chrono::milliseconds;
using Clock = std::chrono::steady_clock;
using Factory = rtc::scoped_refptr<webrtc::PeerConnectionFactoryInterface>;
using wyltest::EngineClient;

/// Notes when speech begins after a pause.
class Onsets {
 public:
  // A loud buffer is compared with the previous loud one, not with the last onset, so running
  // speech gives one onset however long it lasts. Loud buffers at 0, 10 and 20 ms and the next at
  // 320 ms give a new onset at 320, because 300 ms lie between them.
  void onSound(const int16_t* samples, int count) {
    const bool isLoud = std::any_of(samples, samples + count, [](int16_t sample) { return std::abs(sample) > 500; });
    const auto now = Clock::now();
    if (isLoud && now - lastLoud_ > milliseconds(200)) {
      // Audio arrives while the benchmark's thread may call times(), so the list needs the lock.
      // lastLoud_ does without it, as nothing but onSound() touches it.
      webrtc::MutexLock lock(&lock_);
      times_.push_back(now);
    }
    // Must come after the comparison above, which would otherwise see no pause at all.
    if (isLoud) lastLoud_ = now;
  }
  // Returns a copy, so the caller can search it while sound goes on adding onsets.
  std::vector<Clock::time_point> times() const {
    webrtc::MutexLock lock(&lock_);
    return times_;
  }

 private:
  mutable webrtc::Mutex lock_;
  std::vector<Clock::time_point> times_ RTC_GUARDED_BY(lock_);
  // Counts from construction: speech within the first 200 ms is not noted as an onset.
  Clock::time_point lastLoud_ = Clock::now();
};

// A microphone that speaks with a generated voice and notes its onsets at the moment when the
// device fetches the samples. That moment is where the delay from mouth to ear begins.
class Mouth : public rtcimp::InputAudioInterface {
 public:
  Onsets onsets;

 private:
  void GetAudioFormat(int* /*sampleRate*/, int* channels, int* /*periodMs*/) override { *channels = 1; }
  int ReadRecordedData(int /*sampleRate*/, int /*channels*/, void* buffer, int length) override {
    auto* const samples = static_cast<int16_t*>(buffer);
    // The length is in bytes and a sample has two of them: 960 bytes are 480 samples.
    const int count = length / 2;
    std::generate_n(samples, count, [this] { return voice_.nextSample(); });
    onsets.onSound(samples, count);
    return length;
  }

  wyltest::Voice voice_;
};

// A speaker that drops the sound after looking for onsets in it.
class Ear : public rtcimp::OutputAudioInterface {
 public:
  Onsets onsets;

 private:
  void GetAudioFormat(int* /*sampleRate*/, int* channels, int* /*periodMs*/) override { *channels = 1; }
  void WritePlayoutData(int /*sampleRate*/, int /*channels*/, const void* buffer, int length) override {
    onsets.onSound(static_cast<const int16_t*>(buffer), length / 2);
  }
};

using Sound = rtc::scoped_refptr<webrtc::AudioDeviceModule>;

// Kit and BareEngine offer the same static build(), which is what Person expects of its template
// parameter. Both get the same threads and the same kind of device, so a difference in the figures
// comes from how the factory is put together.
struct Kit {
  static Factory build(rtcimp::ThreadManager& threads, const Sound& sound) {
    return rtcimp::BuildPeerFactory(threads, sound);
  }
};

struct BareEngine {
  static Factory build(rtcimp::ThreadManager& threads, const Sound& sound) {
    // Opus is the one audio codec in both directions. The two nulls at the end leave the audio
    // mixer and the audio processing to the engine.
    return webrtc::CreatePeerConnectionFactory(
        threads.getNetworkThread(), threads.getWorkerThread(), threads.getSignalingThread(), sound,
        webrtc::CreateAudioEncoderFactory<webrtc::AudioEncoderOpus>(),
        webrtc::CreateAudioDecoderFactory<webrtc::AudioDecoderOpus>(), webrtc::CreateBuiltinVideoEncoderFactory(),
        webrtc::CreateBuiltinVideoDecoderFactory(), nullptr, nullptr);
  }
};

/// With an engine, a microphone and a speaker of his own.
template <typename Engine>
class Person {
 public:
  // makeFactory() runs while client_ is initialised and uses the mouth, the ear and the threads.
  // They are ready by then because they are declared before client_.
  Person(wyltest::MediaServer& server, int nodeId) : client_(server.admit(nodeId), makeFactory()) {
    server.nextConnected();
  }

  EngineClient& client() { return client_; }
  const Onsets& said() const { return mouth_->onsets; }
  const Onsets& heard() const { return ear_->onsets; }

 private:
  Factory makeFactory() {
    // The device is made on the worker thread, which the factory gets as its own, too.
    // BlockingCall waits for the result, so capturing this is fine here.
    const Sound sound = threads_.getWorkerThread()->BlockingCall(
        [this] { return Sound(rtc::make_ref_counted<rtcimp::InoutAudioDevice>(mouth_, ear_)); });
    return wyltest::withLoopback(Engine::build(threads_, sound));
  }

  // The order of these members matters at both ends of their life: client_ is made last and
  // destroyed first, while the threads under its engine still run.
  const std::shared_ptr<Mouth> mouth_ = std::make_shared<Mouth>();
  const std::shared_ptr<Ear> ear_ = std::make_shared<Ear>();
  rtcimp::ThreadManagerImp threads_;
  EngineClient client_;
};

// Bytes that encryption appends to a packet. The engine's byte counts leave them out, so
// figuresOf() adds them: 3000 packets make 48,000 bytes more.
constexpr double kSrtpTag = 16;

struct Figures {
  double bytesSent = 0;  // Without the headers of IP and UDP.
  double samples = 0, concealed = 0;
};

// The figures are totals since the streams began, so a caller takes them twice and subtracts. What
// was sent comes from the speaker, what was heard or concealed from the hearer.
Figures figuresOf(EngineClient& speaker, EngineClient& hearer) {
  Figures figures;
  const auto sent = speaker.statistics(), received = hearer.statistics();
  for (const auto* stream : sent->GetStatsOfType<webrtc::RTCOutboundRTPStreamStats>()) {
    if (*stream->kind != "audio") continue;
    figures.bytesSent += static_cast<double>(*stream->bytes_sent + *stream->header_bytes_sent);
    figures.bytesSent += kSrtpTag * *stream->packets_sent;
  }
  for (const auto* stream : received->GetStatsOfType<webrtc::RTCInboundRTPStreamStats>()) {
    if (*stream->kind != "audio") continue;
    figures.samples += static_cast<double>(*stream->total_samples_received);
    figures.concealed += static_cast<double>(*stream->concealed_samples);
  }
  return figures;
}

// Pairs each onset heard with the latest one said before it. With 1000 and 3000 ms said, and 1180
// and 3210 heard, the delays are 180 and 210, and index 2 / 2 picks 210. An onset that got lost
// adds no delay, and the median keeps a few wrong pairs from mattering.
double medianDelayMs(const Onsets& said, const Onsets& heard) {
  const auto begun = said.times();
  std::vector<double> delays;
  for (const auto& time : heard.times()) {
    // Needs ascending times, which the steady clock and appending in order provide. It finds the
    // first onset said after this one was heard, so the one before it is the match.
    const auto next = std::upper_bound(begun.begin(), begun.end(), time);
    if (next != begun.begin()) {
      delays.push_back(std::chrono::duration<double, std::milli>(time - *std::prev(next)).count());
    }
  }
  // Nothing heard gives 0, which is no delay that was measured.
  if (delays.empty()) return 0;
  std::sort(delays.begin(), delays.end());
  return delays[delays.size() / 2];
}

constexpr int kSpeakersEnd = 0, kHearersEnd = 1;

template <typename Engine>
void speak(benchmark::State& state) {
  constexpr int kAnna = 1, kBen = 2;
  wyltest::StandInService service;
  const wyltest::LinkQuality good{.delay = milliseconds(25)};
  wyltest::LinkQuality bad = good;
  // The argument is in percent: 20 becomes 0.2.
  bad.loss = static_cast<double>(state.range(1)) / 100;
  bad.burst = static_cast<int>(state.range(2));

  // The links are set right before the person who is to have them is admitted, first for Anna and
  // then for Ben. That way one end can be bad while the other stays good.
  service.media().setLinks(state.range(0) == kSpeakersEnd ? bad : good);
  Person<Engine> anna(service.media(), kAnna);
  service.media().setLinks(state.range(0) == kHearersEnd ? bad : good);
  Person<Engine> ben(service.media(), kBen);
  const cricket::StreamParams voice = anna.client().publishSound();
  ben.client().subscribe({voice}, cricket::MEDIA_TYPE_AUDIO);
  service.media().forward(kAnna, {voice.first_ssrc()}, kBen);
  std::this_thread::sleep_for(std::chrono::seconds(15));  // Until both ends know their links.

  for (auto _ : state) {
    // Differences leave out what happened while the call settled. The clock starts after these
    // figures are taken.
    const Figures before = figuresOf(anna.client(), ben.client());
    const auto begin = Clock::now();
    std::this_thread::sleep_for(std::chrono::seconds(60));
    const Figures after = figuresOf(anna.client(), ben.client());
    const double seconds = std::chrono::duration<double>(Clock::now() - begin).count();
    // Of 2,880,000 samples in the minute, 144,000 concealed ones would be 5 percent.
    state.counters["concealed_percent"] = 100 * (after.concealed - before.concealed) / (after.samples - before.samples);
    // 240,000 bytes in 60 seconds are 32 kbit/s.
    state.counters["kbps"] = (after.bytesSent - before.bytesSent) * 8 / 1000 / seconds;
    // Unlike the other two counters, this one covers the onsets since the call began, the settling
    // time included.
    state.counters["mouth_to_ear_ms"] = medianDelayMs(anna.said(), ben.heard());
  }
}

void links(benchmark::internal::Benchmark* benchmark) {
  // One round already lasts a minute, so the library must not choose the number of rounds. Real
  // time is reported because the thread mostly sleeps and uses hardly any processor time.
  benchmark->Iterations(1)->UseRealTime()->Unit(benchmark::kSecond)->ArgNames({"end", "loss", "burst"});
  // Without loss it does not matter which end is bad, so this case runs once. With two ends and
  // two burst lengths each, an engine has five runs.
  benchmark->Args({kSpeakersEnd, 0, 1});
  for (const int end : {kSpeakersEnd, kHearersEnd}) benchmark->Args({end, 20, 1})->Args({end, 20, 3});
}
BENCHMARK(speak<BareEngine>)->Apply(links);
BENCHMARK(speak<Kit>)->Apply(links);

}  // namespace
