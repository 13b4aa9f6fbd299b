/*
 * Plays a generated tone as the microphone of one peer, sends it to a second peer over a loopback
 * connection, and watches the levels that an AudioLevelMonitor reports. The fixture has both ends
 * connected before a test starts; each test hands one end to the monitor and waits in hears() for
 * a loud or a quiet level. Levels reach the test thread through levels_, which the monitor's
 * callback fills. The tests call the monitor, and the fixture destroys it, on the SDK thread.
 */
#include "wyl/wylbase/peerconnection/statistics/audiolevelmonitor.h"

#include <gmock/gmock.h>

#include <cmath>
#include <memory>

#include "common_audio/wav_file.h"
#include "tests/support/arrivals.h"
#include "tests/support/folder.h"
#include "tests/support/mediapair.h"
#include "wyl/global/globalmanager.h"
#include "wyl/stream/streamfactoryadatper.h"
#include "wyl/thread/threadmanager.h"

namespace rtcimp {
namespace {

using Level = std::pair<std::string, int>;  // Device and level.

/// A microphone that hears a loud tone, and two ends of a connection: "anna" speaks to "ben".
class AudioLevelMonitorTest : public testing::Test {
 protected:
  AudioLevelMonitorTest() {
    // One second of mono sound at 48 kHz. A step of 0.06 radians per sample is about 458 Hz, and
    // the peak of 20000 stays within int16_t.
    std::vector<int16_t> tone(48000);
    for (size_t i = 0; i < tone.size(); ++i) tone[i] = static_cast<int16_t>(20000 * std::sin(0.06 * double(i)));
    webrtc::WavWriter(folder_.path("tone.wav"), 48000, 1).WriteSamples(tone.data(), tone.size());
    setenv("WYL_MICROPHONE", folder_.path("tone.wav").c_str(), /*replace=*/1);

    const auto factory = wyltest::withLoopback(StreamFactoryAdatper::Instance());
    anna_ = std::make_unique<wyltest::Peer>(*factory);
    ben_ = std::make_unique<wyltest::Peer>(*factory);
    cricket::AudioOptions options;
    options.noise_suppression = false;  // It takes a steady tone for noise.
    options.auto_gain_control = false;
    track_ = factory->CreateAudioTrack("voice", factory->CreateAudioSource(options).get());
    (*anna_)->AddTrack(track_, {"stream"});
    EXPECT_TRUE(connect(*anna_, *ben_));
  }
  ~AudioLevelMonitorTest() override {
    // The monitor goes first, while the SDK thread still runs and the connections still exist.
    onSdkThread([this] { monitor_.reset(); });
    track_ = nullptr;
    anna_.reset();
    ben_.reset();
    unsetenv("WYL_MICROPHONE");
    GlobalManager::Destroy();
  }

  // Blocks until the call has run, so lambdas may capture locals by reference.
  template <typename Call>
  static void onSdkThread(Call call) {
    ThreadManagerImp::Instance()->getSdkThread()->BlockingCall(call);
  }
  static rtc::scoped_refptr<webrtc::PeerConnectionInterface> connectionOf(const wyltest::Peer& peer) {
    return rtc::scoped_refptr<webrtc::PeerConnectionInterface>(peer.operator->());
  }

  /// From now on.
  void hears(bool isLoud) {
    // Drops older levels, so that one from before the last change cannot satisfy the wait. A level
    // of 4 is loud, 3 is silence.
    levels_.takeAll();
    levels_.next([&](const Level& level) { return level.first == "voice" && (level.second > 3) == isLoud; },
                 isLoud ? "voice" : "silence");
  }

  const wyltest::Folder folder_;
  std::unique_ptr<wyltest::Peer> anna_, ben_;
  rtc::scoped_refptr<webrtc::AudioTrackInterface> track_;
  wyltest::Arrivals<Level> levels_;
  // Gives the track id back as the device id, which is why hears() looks for "voice".
  std::unique_ptr<AudioLevelMonitor> monitor_ = std::make_unique<AudioLevelMonitor>(
      [](const std::string& trackId) { return std::optional<MediaId>({.deviceId = trackId}); },
      [this](const AudioLevelMonitor::Levels& levels) {
        for (const auto& [media, level] : levels) levels_.add({media.deviceId, level});
      });
};

TEST_F(AudioLevelMonitorTest, HearsTheOwnVoiceOnlyWhileItIsSent) {
  onSdkThread([this] {
    monitor_->audioMonitor(true);  // Before there is a connection.
    monitor_->setConnection(connectionOf(*anna_));
  });
  hears(/*isLoud=*/true);
  track_->set_enabled(false);
  hears(/*isLoud=*/false);
  track_->set_enabled(true);
  hears(/*isLoud=*/true);
}

TEST_F(AudioLevelMonitorTest, HearsTheOthersOverTheConnectionOfToday) {
  onSdkThread([this] {
    monitor_->setConnection(connectionOf(*anna_));
    monitor_->audioMonitor(true);
    monitor_->setConnection(nullptr);
    // Ben adds no track of his own, so "voice" must now come from what he receives.
    monitor_->setConnection(connectionOf(*ben_));
  });
  hears(/*isLoud=*/true);
  track_->set_enabled(false);
  hears(/*isLoud=*/false);
}

}  // namespace
}  // namespace rtcimp
