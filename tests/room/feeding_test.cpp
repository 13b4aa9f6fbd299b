// What an application feeds, as the others see and hear it.
#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <memory>
#include <numbers>
#include <random>
#include <string>
#include <vector>

#include "api/video/i420_buffer.h"
#include "common_audio/wav_file.h"
#include "rtc_base/event.h"
#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/time_utils.h"
#include "tests/service/standinservice.h"
#include "tests/support/arrivals.h"
#include "tests/support/clock.h"
#include "tests/support/enginelogin.h"
#include "tests/support/event.h"
#include "tests/support/folder.h"
#include "tests/support/mediapair.h"
#include "tests/support/participant.h"
#include "third_party/libyuv/include/libyuv/compare.h"
#include "third_party/libyuv/include/libyuv/convert.h"
#include "third_party/libyuv/include/libyuv/convert_from.h"
#include "wyl/audiointerface.h"
#include "wyl/devicemanager.h"
#include "wyl/fakeaudiocapturer.h"
#include "wyl/fakevideocapturer.h"
#include "wyl/iaudiodatalistener.h"
#include "wyl/imaudio.h"
#include "wyl/imscreen.h"
#include "wyl/ivideorender.h"
#include "wyl/iwylengine.h"
#include "wyl/resultcode.h"

namespace {

using qelv::wyl::FakeAudioCapturer;
using qelv::wyl::FakeVideoCapturer;
using qelv::wyl::FourCC;
using qelv::wyl::GlobalDeviceManager;
using qelv::wyl::IMAudio;
using qelv::wyl::IVideoFrame;
using qelv::wyl::IWYLEngine;
using Picture = rtc::scoped_refptr<webrtc::I420Buffer>;

constexpr int kWidth = 320, kHeight = 240;

/// Notices when a picture looks like the one that is expected.
class View final : public qelv::wyl::IVideoRender {
 public:
  // Runs while lock_ and hasCome_ still exist, since RenderFrame() needs both. The tests keep
  // their views as locals, so these go before the fixture releases the engine.
  ~View() override { notifyDestroy(); }

  /// Feeds it over and over, until it arrives.
  bool sees(const Picture& picture, const std::function<void()>& feed) {
    constexpr auto kBetweenPictures = webrtc::TimeDelta::Millis(33);
    // Has to come before the first feed, or the picture could arrive while the previous one is
    // still expected.
    expect(picture);
    // Adds up the waits alone, so the time spent in feed() does not count against the patience.
    for (auto waited = webrtc::TimeDelta::Zero(); waited < wyltest::kPatience; waited += kBetweenPictures) {
      feed();
      if (hasCome_.Wait(kBetweenPictures)) return true;
    }
    return false;
  }

 private:
  // RenderFrame() compares and signals under the same lock. A late match with the previous picture
  // therefore signals before the reset and is wiped out by it, and cannot be taken for the new
  // one.
  void expect(Picture picture) {
    webrtc::MutexLock lock(&lock_);
    expected_ = std::move(picture);
    hasCome_.Reset();
  }

  int SetSize(int /*width*/, int /*height*/) override { return WYL_Success; }
  int RenderFrame(const IVideoFrame* frame) override {
    constexpr double kLeastPsnr = 32;  // Of another picture it is below 20.
    // The picture may arrive in another size than it was fed, and the comparison needs equal
    // sizes. Stretch() hands over a new frame, which is freed here; doing this before taking the
    // lock keeps expect() from waiting for it.
    const std::unique_ptr<IVideoFrame> seen(frame->Stretch(kWidth, kHeight, /*interpolate=*/true, /*crop=*/false));
    webrtc::MutexLock lock(&lock_);
    // Nothing is expected until sees() is called for the first time, so earlier frames are passed
    // over.
    if (!expected_) return WYL_Success;
    const double psnr =
        libyuv::I420Psnr(expected_->DataY(), expected_->StrideY(), expected_->DataU(), expected_->StrideU(),
                         expected_->DataV(), expected_->StrideV(), seen->dataY(), seen->strideY(), seen->dataU(),
                         seen->strideU(), seen->dataV(), seen->strideV(), kWidth, kHeight);
    if (psnr >= kLeastPsnr) hasCome_.Set();
    return WYL_Success;
  }

  webrtc::Mutex lock_;
  Picture expected_ RTC_GUARDED_BY(lock_);
  // Stays signaled until the next expect(), so a match that falls between two waits is not lost.
  rtc::Event hasCome_{/*manual_reset=*/true, /*initially_signaled=*/false};
};

/// Soft waves, different ones for each number, with no colour that RGB lacks.
Picture drawn(int number) {
  const Picture picture = webrtc::I420Buffer::Create(kWidth, kHeight);
  const auto draw = [&](uint8_t* plane, int stride, int width, int height, double middle, double height0,
                        double phase) {
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        // The number sets how many waves fit across and shifts them as well. Numbers 1 and 4 both
        // get the factor 2, yet differ by their shifts.
        const double wave = std::sin((number % 3 + 1) * 6.0 * x / width + phase) * std::cos(5.0 * y / height + number);
        plane[y * stride + x] = static_cast<uint8_t>(middle + height0 * wave);
      }
    }
  };
  // The brightness stays within 125 ± 60, which is 65 to 185, and the colours within 128 ± 20,
  // which is 108 to 148. So the cast to a byte never overflows.
  draw(picture->MutableDataY(), picture->StrideY(), kWidth, kHeight, 125, 60, number);
  draw(picture->MutableDataU(), picture->StrideU(), kWidth / 2, kHeight / 2, 128, 20, 1);
  draw(picture->MutableDataV(), picture->StrideV(), kWidth / 2, kHeight / 2, 128, 20, 2);
  return picture;
}

std::vector<uint8_t> converted(const webrtc::I420Buffer& picture, FourCC format) {
  // Four bytes a pixel are enough for the largest format, ARGB. The smaller ones leave the rest of
  // the buffer unused: I420 fills 115,200 of its 307,200 bytes.
  std::vector<uint8_t> data(kWidth * kHeight * 4);
  // A negative height makes libyuv write the rows upside down, so the lowest row comes first, as
  // in a bitmap file.
  const bool beginsBelow = format == FourCC::BG24;
  EXPECT_EQ(libyuv::ConvertFromI420(picture.DataY(), picture.StrideY(), picture.DataU(), picture.StrideU(),
                                    picture.DataV(), picture.StrideV(), data.data(), 0, kWidth,
                                    beginsBelow ? -kHeight : kHeight, static_cast<uint32_t>(format)),
            0);
  if (format == FourCC::BG24) data.resize(kWidth * kHeight * 3);  // The size tells how long a row is.
  return data;
}

// The header takes 54 bytes, 14 for the file and 40 for the picture, and what is not written below
// stays zero. A row has 320 * 3 = 960 bytes, a multiple of four, so the padding that the format
// asks for is not needed; another width might need it.
std::vector<uint8_t> bitmapFile(const webrtc::I420Buffer& picture) {
  std::vector<uint8_t> file(54);
  // Copies the value in the byte order of the machine, which has to be little-endian to suit the
  // format.
  const auto write = [&](size_t position, uint32_t value) { std::memcpy(&file[position], &value, sizeof(value)); };
  std::memcpy(file.data(), "BM", 2);
  write(10, 54);
  write(18, kWidth);
  write(22, kHeight);
  // Fills two fields of 16 bits at once: the low half holds the planes and the high half, at
  // position 28, the bits of a pixel.
  write(26, 1 | 24 << 16);  // One plane of 24 bits.
  const std::vector<uint8_t> pixels = converted(picture, FourCC::BG24);
  file.insert(file.end(), pixels.begin(), pixels.begin() + kWidth * kHeight * 3);
  return file;
}

class FeedingTest : public testing::Test {
 protected:
  FeedingTest() { setenv("WYL_SPEAKER", "/dev/null", /*replace=*/1); }  // Nobody has to hear it.
  // Releases the engine while the participants, the login and the service still exist. They are
  // destroyed afterwards, in that order.
  ~FeedingTest() override { IWYLEngine::Instance()->release(); }

  // The vector holds pointers, so the returned reference stays valid when more people join. The
  // test has to log in first; this is not done in the constructor, because one test sets up its
  // microphone before that.
  wyltest::Participant& join(const std::string& roomId, const std::string& userId) {
    wyltest::Participant& person = *people_.emplace_back(std::make_unique<wyltest::Participant>(roomId, userId));
    EXPECT_EQ(person.join(), WYL_Success);
    person.hears("onConnectionStatus 5");
    return person;
  }
  IMAudio& voiceOf(const std::string& roomId, const std::string& userId) {
    return *IMAudio::getAudio(join(roomId, userId).room);
  }

  wyltest::StandInService service_;
  wyltest::EngineLogin login_;

 private:
  std::vector<std::unique_ptr<wyltest::Participant>> people_;
};

TEST_F(FeedingTest, PicturesOfAllFormatsAreSeenAsTheyAre) {
  login_.to(service_);
  wyltest::Participant &anna = join("lobby", "anna"), &ben = join("lobby", "ben");
  FakeVideoCapturer* const capturer = FakeVideoCapturer::Create(nullptr, FourCC::I420, /*isScreen=*/false);
  qelv::wyl::Camera camera;
  camera.id = "anna_player";
  camera.publishedQualities.setStreamOptions(qelv::wyl::StreamType::main, {kWidth, kHeight, 30},
                                             qelv::wyl::VideoCodec::vp8);
  ASSERT_EQ(anna.video().publishLocalCamera(camera, capturer), WYL_Success);
  // Ben has to know of the camera before he can ask for it by its id.
  ben.hears("onPublishCameraNotify anna_player");
  View view;
  ASSERT_EQ(ben.video().attachRender(camera.id, &view), WYL_Success);
  ASSERT_EQ(ben.video().subscribe(camera.id), WYL_Success);

  const auto isSeen = [&](const Picture& picture, const auto& feed) {
    return view.sees(picture, [&] { EXPECT_EQ(feed(), WYL_Success); });
  };
  // Each way of feeding gets a picture of its own, so that a late frame of the previous one does
  // not pass for it.
  int number = 0;
  for (const FourCC format : {FourCC::I420, FourCC::YV12, FourCC::NV12, FourCC::NV21, FourCC::YUY2, FourCC::UYVY,
                              FourCC::ARGB, FourCC::BG24}) {
    const Picture picture = drawn(++number);
    const std::vector<uint8_t> data = converted(*picture, format);
    EXPECT_TRUE(isSeen(picture, [&] {
      return capturer->inputCapturedFrame(0, format, kWidth, kHeight, data.data(), data.size(), 0, false);
    })) << number;
  }
  Picture picture = drawn(++number);
  // Rows are 32 bytes longer than the picture is wide, which shows whether the stride is heeded. Y
  // takes 352 * 240 = 84,480 bytes, and U and V follow with a quarter of that each, in rows of
  // 176.
  constexpr int kStride = kWidth + 32;
  std::vector<uint8_t> wide(kStride * kHeight * 3 / 2);
  uint8_t* const u = &wide[kStride * kHeight];
  libyuv::I420Copy(picture->DataY(), picture->StrideY(), picture->DataU(), picture->StrideU(), picture->DataV(),
                   picture->StrideV(), wide.data(), kStride, u, kStride / 2, u + kStride * kHeight / 4, kStride / 2,
                   kWidth, kHeight);
  EXPECT_TRUE(isSeen(picture, [&] {
    return capturer->inputYUVFrame(0, FourCC::I420, kWidth, kHeight, kStride, wide.data(), wide.size(), 0, false);
  }));
  picture = drawn(++number);
  const std::vector<uint8_t> planes = converted(*picture, FourCC::NV12);
  EXPECT_TRUE(isSeen(picture, [&] {
    // The same NV12 data as two pointers: the interleaved colours begin after the 320 * 240 =
    // 76,800 bytes of brightness.
    return capturer->inputYUVFrame(0, FourCC::NV12, kWidth, kHeight, kWidth, planes.data(), &planes[kWidth * kHeight],
                                   0, false);
  }));
  picture = drawn(++number);
  const std::vector<uint8_t> file = bitmapFile(*picture);
  EXPECT_TRUE(isSeen(picture,
                     [&] { return capturer->inputCapturedBmpFrame(file.data(), static_cast<unsigned>(file.size())); }));
  FakeVideoCapturer::Destroy(capturer);
}

TEST_F(FeedingTest, ASlideThatWasFedOnceIsSeenByWhoComesLater) {
  login_.to(service_);
  wyltest::Participant &anna = join("lobby", "anna"), &ben = join("lobby", "ben");
  FakeVideoCapturer* const capturer = FakeVideoCapturer::Create(nullptr, FourCC::I420, /*isScreen=*/false);
  qelv::wyl::Camera camera;
  camera.id = "anna_slides";
  ASSERT_EQ(anna.video().publishLocalCamera(camera, capturer), WYL_Success);
  ben.hears("onPublishCameraNotify anna_slides");
  const Picture slide = drawn(1);
  const std::vector<uint8_t> data = converted(*slide, FourCC::I420);
  EXPECT_EQ(capturer->inputCapturedFrame(0, FourCC::I420, kWidth, kHeight, data.data(), data.size(), 0, false),
            WYL_Success);
  wyltest::Clock::skip(1100);  // So late, no key frame shows it by itself.
  View view;
  ASSERT_EQ(ben.video().attachRender(camera.id, &view), WYL_Success);
  ASSERT_EQ(ben.video().subscribe(camera.id), WYL_Success);
  // Feeds nothing while it waits, so what is seen must stem from the one frame that was fed before
  // ben subscribed.
  EXPECT_TRUE(view.sees(slide, [] {}));
  FakeVideoCapturer::Destroy(capturer);
}

/// A source of the application's own.
class DrawnSource : public wyltest::GreyCamera {
 public:
  void show(const Picture& picture) {
    // Stamps the frame with the present time, so that a picture shown again counts as a new frame
    // and not as an old one.
    OnFrame(webrtc::VideoFrame::Builder().set_video_frame_buffer(picture).set_timestamp_us(rtc::TimeMicros()).build());
  }
};

TEST_F(FeedingTest, SourcesOfTheMediaEngineAreSeenAsCamerasAndAsScreens) {
  login_.to(service_);
  wyltest::Participant &anna = join("lobby", "anna"), &ben = join("lobby", "ben");
  // Held here until the end of the test, as the calls below are given plain pointers.
  const auto first = rtc::make_ref_counted<DrawnSource>(), second = rtc::make_ref_counted<DrawnSource>();
  qelv::wyl::Camera camera, other;
  camera.id = "anna_source";
  other.id = "anna_other";
  View view, own;
  ASSERT_EQ(anna.video().previewLocalCamera(camera, first.get(), &own), WYL_Success);
  EXPECT_TRUE(own.sees(drawn(1), [&] { first->show(drawn(1)); }));
  ASSERT_EQ(anna.video().publishLocalCamera(camera, first.get()), WYL_Success);
  ben.hears("onPublishCameraNotify anna_source");
  ASSERT_EQ(ben.video().attachRender(camera.id, &view), WYL_Success);
  ASSERT_EQ(ben.video().subscribe(camera.id), WYL_Success);
  // The frames now come from the source that was previewed before, without a new one being made.
  EXPECT_TRUE(view.sees(drawn(2), [&] { first->show(drawn(2)); }));

  ASSERT_EQ(anna.video().switchCameraWithSource(camera, other, second.get()), WYL_Success);
  // Ben has neither attached nor subscribed anew; his view has to follow from the first source to
  // the second by itself.
  EXPECT_TRUE(view.sees(drawn(3), [&] { second->show(drawn(3)); }));
  // Anna has to use the new id after the switch, while ben is told of the end under the id he
  // subscribed to.
  EXPECT_EQ(anna.video().unpublishLocalCamera(other.id), WYL_Success);
  ben.hears("onUnpublishCameraNotify anna_source");

  struct Listener final : qelv::wyl::IMScreen::IListener {
    void onPublishScreenNotify(const qelv::wyl::ScreenWindow& /*screen*/) override { shared.happened(); }
    wyltest::Event shared;
  } listener;
  auto &annas = *qelv::wyl::IMScreen::getScreen(anna.room), &bens = *qelv::wyl::IMScreen::getScreen(ben.room);
  bens.setListener(&listener);
  qelv::wyl::ScreenWindow screen;
  screen.id = "anna_slides";
  ASSERT_EQ(annas.pubScreenWithSource(screen, first.get()), WYL_Success);
  ASSERT_TRUE(listener.shared.waited());
  // The same view goes on to the screen. Picture 4 has not been shown before, so nothing left from
  // the camera can match it.
  ASSERT_EQ(bens.attachRender(screen.id, &view), WYL_Success);
  ASSERT_EQ(bens.subscribe(screen.id), WYL_Success);
  EXPECT_TRUE(view.sees(drawn(4), [&] { first->show(drawn(4)); }));
  // The listener is a local and would be gone before the fixture releases the engine.
  bens.setListener(nullptr);
}

constexpr int kSampleRate = 48000;

/// Goes on where it has stopped.
class Tone {
 public:
  explicit Tone(int frequency) : frequency_(frequency) {}

  // The position is kept between calls, so blocks of whatever length join without a jump that
  // would sound like another pitch.
  std::vector<int16_t> next(size_t samples) {
    std::vector<int16_t> sound(samples);
    for (int16_t& sample : sound) {
      sample = static_cast<int16_t>(8000 * std::sin(2 * std::numbers::pi * frequency_ * position_++ / kSampleRate));
    }
    return sound;
  }

 private:
  const int frequency_;
  int64_t position_ = 0;
};

class TonePlayer final : public qelv::wyl::AudioInInterface {
 public:
  explicit TonePlayer(int frequency) : tone_(frequency) {}

 private:
  int GetFormat(int* sampleRate, int* channels, int* /*durationMs*/) override {
    *sampleRate = kSampleRate;
    *channels = 1;
    return 0;
  }
  // The length is in bytes, two for each sample. The rate and the channels are not looked at, so
  // they have to be those that GetFormat() names.
  int ReadData(int /*sampleRate*/, int /*channels*/, void* buffer, int length) override {
    std::memcpy(buffer, tone_.next(static_cast<size_t>(length) / 2).data(), static_cast<size_t>(length));
    return 1;
  }

  Tone tone_;
};

/// Writes down how high what it hears is: how often a second the samples rise above zero.
class Ear final : public qelv::wyl::IAudioDataListener {
 public:
  // Drops what was heard so far, so that a pitch from before a change does not pass for the new
  // sound.
  void hears(int lowest, int highest) {
    heard_.takeAll();
    heard_.next([=](int pitch) { return pitch >= lowest && pitch <= highest; }, std::to_string(lowest) + " Hz");
  }
  // Atomic, because the test switches it while sound is arriving in onAudioData().
  std::atomic<bool> isFeeding = false;

 private:
  void onAudioData(const std::string& /*userId*/, uint64_t /*pts*/, int sampleRate, int /*channels*/,
                   const uint8_t* data, unsigned len) override {
    const auto* const first = reinterpret_cast<const int16_t*>(data);
    const auto count = static_cast<int>(len / 2);
    int rises = 0;
    for (int i = 1; i < count; ++i) rises += first[i - 1] < 0 && first[i] >= 0;
    // In a block of 160 samples at 16,000 a second, each rise counts for 100 Hz: 8 rises give 800.
    // A wave cut at the edge of the block may go uncounted and give 700, which is why hears()
    // looks for a fitting value among several.
    heard_.add(rises * sampleRate / count);
    if (!isFeeding) return;
    // Feeds as much time as was just heard, so the sound that arrives sets the pace: 160 samples
    // at 16,000 become 480 at 48,000, both 10 ms.
    const std::vector<int16_t> more = fed_.next(static_cast<size_t>(count) * kSampleRate / sampleRate);
    FakeAudioCapturer::Instance()->inputCapturedFrame(0, kSampleRate, 1, reinterpret_cast<const uint8_t*>(more.data()),
                                                      more.size() * 2);
  }

  wyltest::Arrivals<int> heard_;
  // The pitch differs clearly from the player's 800 Hz and from the noise, so each of the three
  // sources can be told by its range.
  Tone fed_{2000};
};

TEST_F(FeedingTest, FedSoundGoesBeforeTheApplicationsInterfaceAndThatBeforeTheMicrophone) {
  const wyltest::Folder folder;
  std::minstd_rand random;
  std::vector<int16_t> noise(kSampleRate);
  // The subtraction wraps around in unsigned numbers, and the cast brings it back to the range
  // from -10,000 to 9,999. The generator has its default seed, so the noise is the same in each
  // run.
  for (int16_t& sample : noise) sample = static_cast<int16_t>(random() % 20000 - 10000);
  // The writer is a temporary, so the file is finished and closed at the end of this statement,
  // before the engine is pointed to it.
  webrtc::WavWriter(folder.path("microphone.wav"), kSampleRate, 1).WriteSamples(noise.data(), noise.size());
  setenv("WYL_MICROPHONE", folder.path("microphone.wav").c_str(), /*replace=*/1);
  login_.to(service_);
  for (const auto processing : {qelv::wyl::eo_audio_noiseSuppression_Enable, qelv::wyl::eo_audio_aec_Enable}) {
    EXPECT_EQ(IWYLEngine::Instance()->setOption(processing, "false"), WYL_Success);  // They would take tones away.
  }
  // Two rooms are used at once, so each change of the source has to reach the speakers in both.
  IMAudio &anna = voiceOf("lobby", "anna"), &ben = voiceOf("lobby", "ben");
  IMAudio &carla = voiceOf("hall", "carla"), &dan = voiceOf("hall", "dan");
  Ear bens, dans;
  for (IMAudio* const speaker : {&anna, &carla}) EXPECT_EQ(speaker->openMicrophone(), WYL_Success);
  EXPECT_EQ(ben.setMixerDataListener(&bens, 16000, 1), WYL_Success);
  EXPECT_EQ(dan.setMixerDataListener(&dans, 16000, 1), WYL_Success);
  const auto bothHear = [&](int lowest, int highest) {
    for (Ear* const ear : {&bens, &dans}) ear->hears(lowest, highest);
  };
  // Independent samples rise above zero in about one of four pairs, which at 16,000 a second gives
  // around 4,000. More than 8,000 is impossible, as a rise takes two samples.
  bothHear(3000, 8000);  // Noise.

  TonePlayer player(800);
  EXPECT_TRUE(GlobalDeviceManager::SetAudioInterface(&player, nullptr));
  bothHear(750, 850);
  EXPECT_EQ(FakeAudioCapturer::Instance()->enable(true), WYL_Success);
  // One ear is enough: the capturer is shared, so what ben's ear feeds has to be heard in the hall
  // too. If both fed, twice as much sound would come in as is played.
  bens.isFeeding = true;
  bothHear(1900, 2100);
  EXPECT_TRUE(GlobalDeviceManager::SetAudioInterface(&player, nullptr));  // Again, which changes nothing.
  bothHear(1900, 2100);

  bens.isFeeding = false;
  EXPECT_EQ(FakeAudioCapturer::Instance()->enable(false), WYL_Success);
  // The player was never taken away, so its tone has to come back once feeding is disabled.
  bothHear(750, 850);
  // Takes the player out before it goes out of scope and leaves the microphone as the source.
  EXPECT_TRUE(GlobalDeviceManager::SetAudioInterface(nullptr, nullptr));
  bothHear(3000, 8000);
  // The ears are locals as well, so they have to be taken off before the test ends.
  for (IMAudio* const listener : {&ben, &dan}) EXPECT_EQ(listener->setMixerDataListener(nullptr), WYL_Success);
  FakeAudioCapturer::Destroy(FakeAudioCapturer::Instance());
  // The environment belongs to the whole process, and a later test would otherwise look for a
  // microphone in this test's folder.
  unsetenv("WYL_MICROPHONE");
}

}  // namespace
