#include "wyl/mediaext/call/iceroundtrip.h"

#include <gtest/gtest.h>

#include "logging/rtc_event_log/events/rtc_event_ice_candidate_pair.h"
#include "tests/support/clock.h"

namespace {

using Type = webrtc::IceCandidatePairEventType;

TEST(IceRoundTripTest, LastsFromACheckToItsAnswer) {
  const wyltest::Clock::Stop stop;
  const auto log = rtcimp::CreateIceRoundTrips()->Create(webrtc::RtcEventLog::EncodingType::NewFormat);
  const auto note = [&](Type type, uint32_t transaction) {
    log->Log(std::make_unique<webrtc::RtcEventIceCandidatePair>(type, /*pair=*/1, transaction));
  };
  note(Type::kCheckSent, 1);
  wyltest::Clock::advance(30);
  note(Type::kCheckSent, 2);
  note(Type::kCheckReceived, 1);
  note(Type::kCheckResponseReceived, 3);
  EXPECT_EQ(rtcimp::iceRoundTripMs(log.get()), std::nullopt);
  wyltest::Clock::advance(20);
  note(Type::kCheckResponseReceived, 2);
  EXPECT_EQ(rtcimp::iceRoundTripMs(log.get()), 20);
}

}  // namespace
