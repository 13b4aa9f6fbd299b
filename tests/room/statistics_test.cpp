#include <gmock/gmock.h>

#include <chrono>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <random>
#include <string>
#include <utility>
#include <vector>

#include "common_audio/wav_file.h"
#include "tests/service/pdu.h"
#include "tests/service/standinservice.h"
#include "tests/support/arrivals.h"
#include "tests/support/enginelogin.h"
#include "tests/support/folder.h"
#include "tests/support/participant.h"
#include "wyl/icameradevice.h"
#include "wyl/imaudio.h"
#include "wyl/iwylengine.h"
#include "wyl/pdu/statistic.pb.h"
#include "wyl/resultcode.h"
#include "wyl/roomoption.h"

namespace {

using qelv::wyl::Camera;
using qelv::wyl::IMAudio;
using qelv::wyl::IWYLEngine;
using qelv::wyl::MediaStats;
using qelv::wyl::StreamType;

/// Within ten per cent.
bool isAbout(double value, double expected) { return std::abs(value - expected) <= std::abs(expected) / 10; }

/// Rooms whose microphones never pause, and which write statistics into the log.
class StatisticsTest : public testing::Test, private IWYLEngine::ILogListener {
 protected:
  explicit StatisticsTest(const wyltest::ServiceSettings& settings = {}) : service_(settings) {
    std::minstd_rand random;
    std::vector<int16_t> noise(48000);
    for (int16_t& sample : noise) sample = static_cast<int16_t>(random() % 20000 - 10000);
    webrtc::WavWriter(folder_.path("microphone.wav"), 48000, 1).WriteSamples(noise.data(), noise.size());
    setenv("WYL_CAMERA", "synthetic:2", /*replace=*/1);
    setenv("WYL_MICROPHONE", folder_.path("microphone.wav").c_str(), /*replace=*/1);
    setenv("WYL_SPEAKER", "/dev/null", /*replace=*/1);
    login_.to(service_);
  }
  ~StatisticsTest() override {
    IWYLEngine::stopLogTrace();
    unsetenv("WYL_MICROPHONE");
  }

  /// Answers his node id.
  int join(wyltest::Participant& participant) {
    EXPECT_EQ(participant.join(), WYL_Success);
    participant.hears("onConnectionStatus 5");
    return service_.media().nextConnected();
  }

  void logStatistics() { IWYLEngine::startLogTrace("info stats", this); }

  /// Looks after each measurement, some of which a busy machine may spoil.
  void waitFor(const std::string& what, const std::function<bool()>& isTrue) {
    for (int measurements = 0; measurements < 60; ++measurements) {
      if (isTrue()) return;
      measurements_.next([](int) { return true; }, "measurement");
    }
    FAIL() << what;
  }

  const wyltest::Folder folder_;
  wyltest::StandInService service_;

 private:
  void onCallBackLog(std::string line) override {
    if (line.find("stream stats: ts:") != std::string::npos) measurements_.add(0);
  }

  wyltest::Arrivals<int> measurements_;
  wyltest::EngineLogin login_;
};

TEST_F(StatisticsTest, SayWhatABadLinkDoes) {
  service_.media().setLinks({.delay = std::chrono::milliseconds(100)});  // Each way.
  logStatistics();
  wyltest::Participant anna("lobby", "anna"), ben("lobby", "ben");
  join(anna);
  const int bensNode = join(ben);
  service_.media().loseEvery(5, bensNode);
  ASSERT_EQ(IMAudio::getAudio(anna.room)->openMicrophone(), WYL_Success);
  const uint32_t ssrc = service_.media().nextStream().ssrc;

  using Clock = std::chrono::steady_clock;
  wyltest::RtpTraffic before;
  Clock::time_point then = Clock::now();
  waitFor("sound with known loss", [&] {
    const wyltest::RtpTraffic traffic = service_.media().sentTo(bensNode)[ssrc];
    const MediaStats stats = ben.room->getMediaStats("anna");
    const double seconds = std::chrono::duration<double>(Clock::now() - std::exchange(then, Clock::now())).count();
    const double sent = 8 * static_cast<double>(traffic.bytes - std::exchange(before, traffic).bytes) / seconds;
    return traffic.packets > 100 && isAbout(stats.lostpercent_received, 20) &&
           isAbout(stats.bps_received, sent * 0.8) &&
           isAbout(static_cast<double>(stats.packets_lost), static_cast<double>(traffic.packets) / 5);
  });

  EXPECT_GT(anna.room->getRoomStats().available_send_bandwidth, 0);
  waitFor("the round trip", [&] {
    return isAbout(static_cast<double>(ben.room->getRoomStats().rtt), 200) &&
           isAbout(static_cast<double>(anna.room->getMediaStats("anna").rtt), 200);
  });

  service_.media().staySilent(true);
  waitFor("a lost connection", [&] { return anna.room->getRoomStats().bps_sent == 0; });
  EXPECT_EQ(anna.room->getRoomStats().available_send_bandwidth, 0);
  EXPECT_EQ(anna.room->getMediaStats("anna").bps_sent, 0);
  EXPECT_EQ(anna.room->getTotalAudioStats().bps_sent, 0);
  IWYLEngine::Instance()->release();
}

TEST_F(StatisticsTest, NameTheCodecThatWasChosenForVoices) {
  logStatistics();
  wyltest::Participant anna("lobby", "anna");
  const auto speaksWith = [&](const std::string& codec) {
    ASSERT_EQ(IMAudio::getAudio(anna.room)->openMicrophone(), WYL_Success);
    waitFor(codec, [&] { return anna.room->getMediaStats("anna").codec_name == codec; });
    ASSERT_EQ(IMAudio::getAudio(anna.room)->closeMicrophone(), WYL_Success);
  };
  anna.room->setOption(qelv::wyl::ro_audio_codec, "PCMU");
  join(anna);
  speaksWith("PCMU");
  anna.room->setOption(qelv::wyl::ro_audio_codec, "opus");
  speaksWith("opus");
  IWYLEngine::Instance()->release();
}

TEST_F(StatisticsTest, EachStreamOfACameraHasARecordThatFollowsItsPublication) {
  wyltest::Participant anna("lobby", "anna");
  join(anna);
  std::vector<Camera> cameras;
  anna.video().getCameraDevice()->getLocalCameras(cameras);
  ASSERT_EQ(cameras.size(), 2u);
  Camera& camera = cameras[0];
  camera.publishedQualities.setStreamOptions(StreamType::main, {.width = 640, .height = 360, .maxFPS = 15}, {});
  camera.publishedQualities.setStreamOptions(StreamType::assist1, {.width = 320, .height = 180, .maxFPS = 15}, {});
  ASSERT_EQ(anna.video().publishLocalCamera(camera), WYL_Success);
  const auto widthOf = [&](const Camera& asked, StreamType stream) {
    return anna.room->getMediaStats(asked.id, stream).frame_width;
  };
  EXPECT_EQ(widthOf(camera, StreamType::main), 0);  // Nobody has asked for it.

  logStatistics();  // In a room that is there.
  waitFor("two streams", [&] {
    return widthOf(camera, StreamType::main) > widthOf(camera, StreamType::assist1) &&
           widthOf(camera, StreamType::assist1) > 0;
  });
  ASSERT_EQ(anna.video().switchLocalCamera(camera.id, cameras[1].id), WYL_Success);
  EXPECT_GT(widthOf(cameras[1], StreamType::main), 0);
  EXPECT_GT(widthOf(camera, StreamType::main), 0);  // By its former name.
  ASSERT_EQ(anna.video().unpublishLocalCamera(cameras[1].id), WYL_Success);
  waitFor("its end", [&] { return widthOf(cameras[1], StreamType::main) == 0; });

  anna.room->leave(0);
  EXPECT_EQ(anna.room->getRoomStats().remote_address, "");
  join(anna);
  waitFor("the next connection", [&] { return !anna.room->getRoomStats().remote_address.empty(); });
  IWYLEngine::Instance()->release();
}

class ReportedStatisticsTest : public StatisticsTest {
 protected:
  ReportedStatisticsTest() : StatisticsTest({.statisticReports = "0"}) {}
};

TEST_F(ReportedStatisticsTest, GoToAServiceThatWantsThem) {
  wyltest::Participant anna("lobby", "anna");
  join(anna);
  ASSERT_EQ(IMAudio::getAudio(anna.room)->openMicrophone(), WYL_Success);
  int64_t lastNumber = 0, lastOfConnection = 0;
  for (int sounds = 0; sounds < 2;) {
    statistic_pdu::StatisticDataInfo report;
    ASSERT_TRUE(report.ParseFromString(service_.reports().next().substr(5)));
    EXPECT_EQ(report.user_id(), "anna");
    const auto& connection = report.data_infos(0);
    EXPECT_TRUE(connection.candidate().googactiveconnection());
    EXPECT_NE(connection.candidate().googlocaladdress(), "");
    lastOfConnection = connection.seq_num();
    if (report.data_infos_size() == 1) continue;
    const auto& sound = report.data_infos(1);
    EXPECT_EQ(sound.event_type(), statistic_pdu::send_audio);
    EXPECT_NE(sound.device_id(), "");
    EXPECT_GT(sound.send_audio().packetssent(), 0);
    EXPECT_EQ(sound.seq_num(), lastNumber == 0 ? 2 : lastNumber + 1);
    lastNumber = sound.seq_num();
    ++sounds;
  }

  room_pdu::RejoinRoomMsg rejoin;
  rejoin.set_room_id("lobby");
  service_.room("lobby").send(wyltest::makePdu(room_pdu::REJOIN_ROOM_MSG, rejoin));
  service_.media().nextConnected();
  for (int reports = 0; reports < 2; ++reports) {  // One may be from before.
    statistic_pdu::StatisticDataInfo report;
    ASSERT_TRUE(report.ParseFromString(service_.reports().next().substr(5)));
    EXPECT_GT(report.data_infos(0).seq_num(), std::exchange(lastOfConnection, report.data_infos(0).seq_num()));
  }

  EXPECT_EQ(anna.room->SendMeiaDataOnce(), WYL_Success);
  anna.room->leave(0);
  service_.rest().answer("/sdk/config/serverinfo", 200,
                         R"({"ret": 0, "room_server": {"uri": ")" + service_.roomAddress() + "\"}}");
  join(anna);
  EXPECT_EQ(anna.room->SendMeiaDataOnce(), WYL_Error_General) << "it wants no more";
  IWYLEngine::Instance()->release();
}

}  // namespace
