#include "tests/service/media/parity.h"

#include <chrono>

namespace wyltest {
namespace {

constexpr int kTicksInMillisecond = 90;

int64_t nowMs() {
  const auto time = std::chrono::steady_clock::now().time_since_epoch();
  return std::chrono::duration_cast<std::chrono::milliseconds>(time).count();
}

}  // namespace

std::vector<RtpPacket> Parity::add(const RtpPacket& packet, int loss, int type) {
  if (loss == 0) {
    encoder_.reset();
    return {};
  }
  if (!encoder_) encoder_.emplace();
  encoder_->SetProtectionLevel(loss);
  const int64_t now = nowMs();
  std::vector<RtpPacket> parity;
  for (const auto& payload : encoder_->AddMediaPacket(packet.lasting(), next_, now)) {
    // The packets of a group have one time, by which the receiver knows the group.
    const auto time = static_cast<uint32_t>(now * kTicksInMillisecond);
    parity.push_back(RtpPacket({.type = type, .number = next_++, .time = time, .ssrc = packet.ssrc() + 1},
                               {reinterpret_cast<const char*>(payload.data()), payload.size()}));
  }
  return parity;
}

RtpPacket Parity::padding(uint32_t ssrc, size_t size, int type) {
  const auto time = static_cast<uint32_t>(nowMs() * kTicksInMillisecond);
  return {{.type = type, .number = next_++, .time = time, .ssrc = ssrc + 1}, std::string(size, '\0')};
}

}  // namespace wyltest
