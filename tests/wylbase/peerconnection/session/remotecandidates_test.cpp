#include "wyl/wylbase/peerconnection/session/remotecandidates.h"

#include <gmock/gmock.h>

#include "api/candidate.h"
#include "tests/support/clock.h"
#include "wyl/resultcode.h"
#include "wyl/wylcommon/options/rtcoption.h"

namespace rtcimp {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr char kUdp[] = "candidate:1 1 udp 2130706431 192.0.2.1 5000 typ host";
constexpr char kTcp[] = "candidate:2 1 tcp 1694498815 192.0.2.1 5001 typ host tcptype passive";

class RemoteCandidatesTest : public testing::Test {
 protected:
  void open() {
    candidates_.open([this](const RemoteCandidates::Candidate& candidate) {
      applied_.push_back(candidate->candidate().address().ToString());
    });
  }

  rtc::AutoThread thread_;
  RemoteCandidates candidates_;
  std::vector<std::string> applied_;
};

TEST_F(RemoteCandidatesTest, LetsUdpGoFirst) {
  EXPECT_EQ(candidates_.add("audio", 0, kTcp), WYL_Success);
  EXPECT_EQ(candidates_.add("audio", 0, "candidate:1 1 udp"), WYL_Failture);
  open();
  EXPECT_THAT(applied_, IsEmpty());
  candidates_.add("audio", 0, kUdp);
  EXPECT_THAT(applied_, ElementsAre("192.0.2.1:5000"));
  wyltest::Clock::skip(100);
  EXPECT_THAT(applied_, ElementsAre("192.0.2.1:5000", "192.0.2.1:5001"));

  candidates_.add("audio", 0, kTcp);  // UDP had its chance.
  EXPECT_EQ(applied_.size(), 3U);
}

TEST_F(RemoteCandidatesTest, LeavesUdpOutWhereItIsBlocked) {
  candidates_.setProtocol("tcp");
  open();
  candidates_.add("audio", 0, kUdp);
  candidates_.add("audio", 0, kTcp);
  wyltest::Clock::skip(100);
  EXPECT_THAT(applied_, ElementsAre("192.0.2.1:5001"));
}

TEST_F(RemoteCandidatesTest, GivesTheServerTheAddressThatTheApplicationKnows) {
  const std::string host = "198.51.100.7";
  const int32_t port = 3478;
  RTCOption::Instance()->setOption(qelv::wyl::eo_media_server_host, &host);
  RTCOption::Instance()->setOption(qelv::wyl::eo_media_server_port, &port);
  open();
  candidates_.add("audio", 0, kUdp);  // Of another server.
  candidates_.setServer("192.0.2.1");
  candidates_.add("audio", 0, kUdp);
  const int32_t noPort = 70'000;
  RTCOption::Instance()->setOption(qelv::wyl::eo_media_server_port, &noPort);
  candidates_.add("audio", 0, kUdp);
  RTCOption::Instance()->beginAnew();
  candidates_.add("audio", 0, kUdp);
  EXPECT_THAT(applied_, ElementsAre("192.0.2.1:5000", "198.51.100.7:3478", "198.51.100.7:5000", "192.0.2.1:5000"));
}

}  // namespace
}  // namespace rtcimp
