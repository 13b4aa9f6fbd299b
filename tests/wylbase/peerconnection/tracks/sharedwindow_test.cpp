/*
 * Shares a window of an X server and checks that small text in it arrives legibly over a loopback
 * connection, before and after the window moves. Reader hangs one sink on the sent track, which
 * keeps the latest original, and is itself the sink of the received track. It compares each
 * arriving frame with that original and raises an event when they are close enough.
 */
#include <gtest/gtest.h>

#include <string>
#include <utility>
#include <vector>

#include "common_video/libyuv/include/webrtc_libyuv.h"
#include "tests/support/mediapair.h"
#include "tests/support/patience.h"
#include "tests/support/xserver.h"
#include "wyl/global/globalmanager.h"
#include "wyl/stream/streamfactoryadatper.h"
#include "wyl/wylbase/peerconnection/tracks/trackfactory.h"

#include "tests/support/xwindow.h"  // After all others.

namespace rtcimp {
namespace {

/// Somebody at the other end, who compares what arrives with what was sent.
class Reader : private rtc::VideoSinkInterface<webrtc::VideoFrame> {
 public:
  // Both tracks must be video tracks, since the casts are unchecked, and must outlive the Reader,
  // which keeps plain pointers.
  Reader(const rtc::scoped_refptr<webrtc::MediaStreamTrackInterface>& sent,
         const rtc::scoped_refptr<webrtc::MediaStreamTrackInterface>& received)
      : sent_(static_cast<webrtc::VideoTrackInterface*>(sent.get())),
        received_(static_cast<webrtc::VideoTrackInterface*>(received.get())) {
    sent_->AddOrUpdateSink(&original_, {});
    received_->AddOrUpdateSink(this, {});
  }
  ~Reader() override {
    received_->RemoveSink(this);
    sent_->RemoveSink(&original_);
  }

  /// Whether everything gets sharp that is on the screen from now on.
  bool canRead() {
    // The old picture goes before the event is reset. The other way round, a frame that matches
    // the old picture could set the event again in between.
    original_.forget();
    sharp_.Reset();
    return sharp_.Wait(wyltest::kPatience);
  }

 private:
  class Original : public rtc::VideoSinkInterface<webrtc::VideoFrame> {
   public:
    rtc::scoped_refptr<webrtc::I420BufferInterface> picture() const {
      // The lock covers only the handing over of the reference; the slow comparison in
      // Reader::OnFrame() runs without it.
      webrtc::MutexLock lock(&lock_);
      return picture_;
    }
    void forget() {
      webrtc::MutexLock lock(&lock_);
      picture_ = nullptr;
      isOld_ = true;
    }

   private:
    void OnFrame(const webrtc::VideoFrame& frame) override {
      webrtc::MutexLock lock(&lock_);
      // Drops exactly one frame after forget(), so there is no picture to compare with until the
      // second one.
      if (!std::exchange(isOld_, false)) picture_ = frame.video_frame_buffer()->ToI420();
    }

    mutable webrtc::Mutex lock_;
    rtc::scoped_refptr<webrtc::I420BufferInterface> picture_ RTC_GUARDED_BY(lock_);
    bool isOld_ RTC_GUARDED_BY(lock_) = false;  // The next frame may have been taken before.
  };

  void OnFrame(const webrtc::VideoFrame& frame) override {
    // In decibels: 35 means a mean squared error of about 20 on a scale of 0 to 255.
    constexpr double kReadable = 35;
    const auto original = original_.picture();
    // PSNR needs equal sizes. A picture that arrives scaled down thus never counts as readable.
    if (!original || original->width() != frame.width() || original->height() != frame.height()) return;
    // The original is the latest one sent, not the very frame that arrives. That works because the
    // window stands still once it is written.
    if (webrtc::I420PSNR(*original, *frame.video_frame_buffer()->ToI420()) > kReadable) sharp_.Set();
  }

  webrtc::VideoTrackInterface *const sent_, *const received_;
  Original original_;
  rtc::Event sharp_{/*manual_reset=*/true, /*initially_signaled=*/false};
};

TEST(SharedWindowTest, SmallTextCanBeReadAtTheOtherEndWhereverTheWindowIs) {
  const wyltest::XServer server;
  ASSERT_TRUE(server.isRunning());
  wyltest::XWindow window("text", 1280, 720);
  {
    const auto factory = wyltest::withLoopback(StreamFactoryAdatper::Instance());
    wyltest::Peer sender(*factory), viewer(*factory);
    qelv::wyl::CameraCapability size{1280, 720, 15};
    const MediaTrack track = CreateVideoTrackById("screen", window.number(), size, /*isScreen=*/true);
    ASSERT_TRUE(track);
    // Gives the viewer, who sends nothing, the video receiver that is read below at index 0.
    viewer->AddTransceiver(cricket::MEDIA_TYPE_VIDEO);
    sender->AddTrack(track.track, {"stream"});
    ASSERT_TRUE(connect(viewer, sender));
    Reader reader(track.track, viewer->GetReceivers().at(0)->track());

    window.write(std::vector<std::string>(
        40, "Small text: 0O 1lI 5S 8B, rn m, cl d, vv w. What is written here must be clear."));
    EXPECT_TRUE(reader.canRead());
    window.moveTo(300, 100);
    window.write(std::vector<std::string>(
        44, "Another text that is as small, and as long as the first one was, to be read again."));
    EXPECT_TRUE(reader.canRead());
  }
  GlobalManager::Destroy();
}

}  // namespace
}  // namespace rtcimp
