/*
 * Supplies the pictures of a storm and notes what arrives at the other end. Two sources push
 * frames into a fake capturer from a thread of their own: one a plain colour, the other broken
 * pieces of encoded video. `View` and `Ear` each keep one atomic value from their callbacks, which
 * other threads may ask for at any time. The colour given to `ColouredCamera` travels in the U
 * plane, where `View` reads it back.
 */
#ifndef TESTS_STORM_VIEW_H_
#define TESTS_STORM_VIEW_H_

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <stop_token>
#include <string>
#include <thread>
#include <vector>

#include "tests/storm/dice.h"
#include "wyl/fakevideocapturer.h"
#include "wyl/fourcc.h"
#include "wyl/iaudiodatalistener.h"
#include "wyl/ivideorender.h"

namespace wyltest {

/// A shade of blue for everybody, by which the others know that they see the right one.
inline int colourOf(const std::string& userId) { return 40 + 50 * (userId.back() - '0') % 200; }

/// A camera in front of a wall.
class ColouredCamera {
 public:
  explicit ColouredCamera(int colour) : wall_(kWidth * kHeight * 3 / 2, 128) {
    // An I420 picture has 76800 bytes of Y, then 19200 each of U and V. Only U gets the colour; Y
    // and V stay at 128. The thread starts after this, so it never sends an unpainted wall.
    std::fill_n(wall_.begin() + kWidth * kHeight, kWidth * kHeight / 4, static_cast<uint8_t>(colour));
    thread_ = std::thread([this] {
      for (; !isOver_; std::this_thread::sleep_for(std::chrono::milliseconds(100))) {
        capturer->inputCapturedFrame(0, qelv::wyl::FourCC::I420, kWidth, kHeight, wall_.data(), wall_.size(), 0, false);
      }
    });
  }
  ~ColouredCamera() {
    // The thread uses `capturer`, so it has to end before `Destroy`. That can take a whole pause
    // of 100 ms.
    isOver_ = true;
    thread_.join();
    qelv::wyl::FakeVideoCapturer::Destroy(capturer);
  }

  qelv::wyl::FakeVideoCapturer* const capturer = qelv::wyl::FakeVideoCapturer::Create(nullptr, /*isScreen=*/false);

 private:
  static constexpr int kWidth = 320, kHeight = 240;

  std::vector<uint8_t> wall_;
  std::atomic<bool> isOver_{false};
  std::thread thread_;
};

/// Plays a video that is encoded already, of which only pieces are left.
class DamagedFilm {
 public:
  ~DamagedFilm() {
    // Assigning an empty `jthread` asks the old one to stop and joins it. Left to the member's own
    // destructor, that would come after `Destroy`, with `play` still using the capturer.
    thread_ = {};
    qelv::wyl::FakeVideoCapturer::Destroy(capturer);
  }

  qelv::wyl::FakeVideoCapturer* const capturer =
      qelv::wyl::FakeVideoCapturer::Create(nullptr, qelv::wyl::FourCC::H265, /*isScreen=*/false);

 private:
  void play(const std::stop_token& end) {
    using namespace std::string_literals;
    // The suffix `s` keeps the zero bytes; a plain literal would end at the first one and give an
    // empty string.
    const std::vector<std::string> pieces = {"\0\0\x01"s,          "\0\0\0\x01"s,        "\0\0\x01\x40\x01z"s,
                                             "\0\0\x01\x42\x01z"s, "\0\0\x01\x44\x01z"s, "\0\0\x01\x26\x01z"s,
                                             "\0\0\x01\x02\x01z"s};
    for (Dice dice(1); !end.stop_requested(); std::this_thread::sleep_for(std::chrono::milliseconds(20))) {
      std::string picture;
      // Counts down to 0 inclusive, so a picture has one to ten pieces and is never empty.
      for (int i = dice.below(10); i >= 0; --i) picture += dice.oneOf(pieces);
      capturer->inputEncodedFrame(0, 320, 240, reinterpret_cast<const uint8_t*>(picture.data()), picture.size());
    }
  }

  // Declared after `capturer`, which therefore exists when `play` begins.
  std::jthread thread_{[this](const std::stop_token& end) { play(end); }};
};

/// Knows whether a picture has come, and its colour.
class View final : public qelv::wyl::IVideoRender {
 public:
  ~View() override { notifyDestroy(); }

  bool hasPicture() const { return colour_ != kNone; }
  // `colourOf` gives 40, 90, 140 or 190, so 12 either way cannot confuse two of them. "user3" has
  // 40 + 150 = 190, but "user4" has 40 again, like "user0".
  bool shows(int colour) const { return std::abs(colour_ - colour) < 12; }

 private:
  // So far from any byte that `shows` is false before the first picture.
  static constexpr int kNone = -1000;

  int SetSize(int /*width*/, int /*height*/) override { return 0; }
  int RenderFrame(const qelv::wyl::IVideoFrame* frame) override {
    // Black frames and those without a U plane change nothing, so the last colour stays. One byte
    // is enough, because the camera paints the whole plane alike.
    if (frame != qelv::wyl::IVideoFrame::getBlackFrame() && frame->dataU()) colour_ = frame->dataU()[0];
    return 0;
  }

  std::atomic<int> colour_{kNone};
};

/// Knows when somebody was heard last.
class Ear final : public qelv::wyl::IAudioDataListener {
 public:
  using Clock = std::chrono::steady_clock;

  bool hears() const { return Clock::now() - lastSound_.load() < kPause; }

 private:
  /// The microphones of this machine beep.
  static constexpr std::chrono::milliseconds kPause{600};
  // One sample beyond this, up or down, makes the whole block count as sound.
  static constexpr int kQuiet = 300;

  void onAudioData(const std::string&, uint64_t, int, int, const uint8_t* data, unsigned length) override {
    // `length` counts bytes, and a sample has two: 960 bytes are 480 samples.
    const auto* const samples = reinterpret_cast<const int16_t*>(data);
    if (std::any_of(samples, samples + length / 2, [](int sample) { return std::abs(sample) > kQuiet; })) {
      lastSound_ = Clock::now();
    }
  }

  std::atomic<Clock::time_point> lastSound_{Clock::time_point()};
};

}  // namespace wyltest

#endif  // TESTS_STORM_VIEW_H_
