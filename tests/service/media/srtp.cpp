#include "tests/service/media/srtp.h"

#include <stdexcept>

#include "tests/service/net/numbers.h"

namespace wyltest {
namespace {

/// How late a packet may come.
constexpr int kWindow = 1024;

}  // namespace

Srtp::Srtp(const SrtpKeys& keys)
    : outgoing_(makeSession(ssrc_any_outbound, keys.profile, keys.local)),
      incoming_(makeSession(ssrc_any_inbound, keys.profile, keys.remote)) {}

std::string Srtp::encipher(std::string_view packet) {
  std::string bytes(packet);
  int length = bytes.size();
  bytes.resize(length + SRTP_MAX_TRAILER_LEN + 4);
  const auto protect = isRtcp(packet) ? &srtp_protect_rtcp : &srtp_protect;
  const bool done = protect(outgoing_.get(), bytes.data(), &length) == srtp_err_status_ok;
  bytes.resize(done ? length : 0);
  return bytes;
}

std::string Srtp::decipher(std::string_view packet) {
  constexpr size_t kSmallest = 12;
  if (packet.size() < kSmallest) return "";
  const uint32_t ssrc = readNumber(packet.substr(isRtcp(packet) ? 4 : 8, 4));
  if (known_.size() == kMostStreams && !known_.contains(ssrc)) return "";
  std::string bytes(packet);
  int length = bytes.size();
  const auto unprotect = isRtcp(packet) ? &srtp_unprotect_rtcp : &srtp_unprotect;
  const bool done = unprotect(incoming_.get(), bytes.data(), &length) == srtp_err_status_ok;
  if (done) known_.insert(ssrc);
  bytes.resize(done ? length : 0);
  return bytes;
}

Srtp::Session Srtp::makeSession(srtp_ssrc_type_t direction, int profile, std::string key) {
  srtp_policy_t policy = {};
  srtp_crypto_policy_set_from_profile_for_rtp(&policy.rtp, static_cast<srtp_profile_t>(profile));
  srtp_crypto_policy_set_from_profile_for_rtcp(&policy.rtcp, static_cast<srtp_profile_t>(profile));
  policy.ssrc.type = direction;
  policy.key = reinterpret_cast<unsigned char*>(key.data());
  policy.window_size = kWindow;
  policy.allow_repeat_tx = 1;
  srtp_t session = nullptr;
  if (srtp_create(&session, &policy) != srtp_err_status_ok) throw std::runtime_error("SRTP refuses its keys");
  return Session(session);
}

}  // namespace wyltest
