#include <gmock/gmock.h>

#include <vector>

#include "tests/support/fakeroom.h"
#include "wyl/audio/audiodatalistenerproxy.h"
#include "wyl/audio/datacb2listener.h"

namespace rtcimp {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct Piece {
  uint64_t pts;
  int sampleRate, channels;
  std::vector<int16_t> samples;
};

class PieceListener : public qelv::wyl::IAudioDataListener {
 public:
  void onAudioData(const std::string& userId, uint64_t pts, int sampleRate, int channels, const uint8_t* data,
                   unsigned len) override {
    EXPECT_EQ(userId, "ben");
    const auto* const first = reinterpret_cast<const int16_t*>(data);
    pieces.push_back({pts, sampleRate, channels, {first, first + len / 2}});
  }

  std::vector<Piece> pieces;
};

class AudioDataListenerProxyTest : public testing::Test {
 protected:
  std::shared_ptr<AudioDataListenerProxy> listenWith(int sampleRate, size_t channels) {
    const AudioDataListenerProxy::Format format = {sampleRate, channels};
    return std::make_shared<AudioDataListenerProxy>("ben", format, &listener_, room_.getWorkThread(),
                                                    room_.getSignalThread());
  }
  void say(AudioDataListenerProxy& proxy, int sampleRate, size_t channels) {
    const std::vector<int16_t> samples(sampleRate / 100 * channels, 1000);
    proxy.OnData(samples.data(), 16, sampleRate, channels, samples.size() / channels);
  }

  wyltest::FakeRoom room_;
  PieceListener listener_;
};

TEST_F(AudioDataListenerProxyTest, SoundComesInTheFormatOfTheListener) {
  const struct {
    int from;
    size_t channels;
    int to;
    size_t wanted;
  } cases[] = {
      {48000, 1, 44100, 1}, {48000, 2, 48000, 1}, {48000, 1, 48000, 2}, {44100, 2, 16000, 2}, {8000, 1, 8000, 1}};
  for (const auto& [from, channels, to, wanted] : cases) {
    const auto proxy = listenWith(to, wanted);
    for (int i = 0; i < 10; ++i) say(*proxy, from, channels);
    room_.onSdkThread([] {});
    ASSERT_EQ(listener_.pieces.size(), 10U);
    const Piece& piece = listener_.pieces.back();
    EXPECT_EQ(piece.sampleRate, to);
    EXPECT_EQ(piece.channels, static_cast<int>(wanted));
    ASSERT_EQ(piece.samples.size(), to / 100 * wanted);
    EXPECT_NEAR(piece.samples.back(), 1000, 20);
    listener_.pieces.clear();
  }
}

TEST_F(AudioDataListenerProxyTest, AListenerThatHangsLosesSoundAndNotTheMemory) {
  const auto proxy = listenWith(48000, 1);
  rtc::Event end;
  room_.getSignalThread()->PostTask([&end] { end.Wait(rtc::Event::kForever); });
  for (int i = 0; i < 1000; ++i) say(*proxy, 48000, 1);
  end.Set();
  room_.onSdkThread([] {});
  EXPECT_EQ(listener_.pieces.size(), 100U);
  say(*proxy, 48000, 1);
  proxy->close();
  say(*proxy, 48000, 1);
  room_.onSdkThread([] {});
  EXPECT_LE(listener_.pieces.size(), 101U);
}

/// The number and the times of the pieces of 1024 samples that come of so many times 10 ms, from millisecond 5000 on.
std::vector<uint64_t> times(DataCb2Listener& listener, PieceListener& target, int count, uint64_t start) {
  const std::vector<uint8_t> data(960);
  target.pieces.clear();
  for (int i = 0; i < count; ++i) listener.onAudioData("ben", start + 10 * i, 48000, 1, data.data(), 960);
  std::vector<uint64_t> found;
  for (const Piece& piece : target.pieces) {
    EXPECT_EQ(piece.samples.size(), 1024U);
    found.push_back(piece.pts);
  }
  return found;
}

TEST(DataCb2ListenerTest, MakesPiecesOfOneSizeWithEvenTimes) {
  PieceListener target;
  DataCb2Listener listener(&target, /*isBuffered=*/true);
  EXPECT_THAT(times(listener, target, 2, 5000), IsEmpty());
  EXPECT_THAT(times(listener, target, 3, 5020), ElementsAre(5020000000, 5041333333));
  EXPECT_THAT(times(listener, target, 2, 9000), ElementsAre(9010000000));  // After a pause.
}

}  // namespace
}  // namespace rtcimp
