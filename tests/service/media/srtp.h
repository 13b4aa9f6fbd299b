#ifndef TESTS_SERVICE_MEDIA_SRTP_H_
#define TESTS_SERVICE_MEDIA_SRTP_H_

#include <srtp2/srtp.h>

#include <cstdint>
#include <memory>
#include <set>
#include <string>
#include <string_view>

namespace wyltest {

struct SrtpKeys {
  int profile;        ///< The number that DTLS has for it.
  std::string local;  ///< These two are key and salt.
  std::string remote;
};

/// Whether a packet is RTCP and not RTP, enciphered or plain (RFC 5761).
inline bool isRtcp(std::string_view packet) {
  return packet.size() > 1 && (packet[1] & 0x7f) >= 64 && (packet[1] & 0x7f) < 96;
}

/// Beside these two, STUN and DTLS come over the same link.
inline bool isRtp(std::string_view packet) { return !packet.empty() && (packet[0] & 0xc0) == 0x80 && !isRtcp(packet); }

/// Both directions of SRTP. Takes RTP and RTCP alike. There is one library for the whole process: `KeepSrtpReady` comes
/// first.
class Srtp {
 public:
  explicit Srtp(const SrtpKeys& keys);

  /// Each stream that comes takes memory as long as this is there. No client needs more of them.
  static constexpr size_t kMostStreams = 1000;

  /// These two return nothing when the packet is unsound, comes a second time, or is of one stream too many.
  std::string encipher(std::string_view packet);
  std::string decipher(std::string_view packet);

 private:
  struct Free {
    void operator()(srtp_t session) const { srtp_dealloc(session); }
  };
  using Session = std::unique_ptr<srtp_ctx_t, Free>;
  static Session makeSession(srtp_ssrc_type_t direction, int profile, std::string key);

  const Session outgoing_;
  const Session incoming_;
  std::set<uint32_t> known_;  // SSRCs of what came.
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_MEDIA_SRTP_H_
