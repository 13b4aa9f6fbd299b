#ifndef WYL_STREAM_KEYS_DESCRIBEDKEYS_H_
#define WYL_STREAM_KEYS_DESCRIBEDKEYS_H_

#include <memory>
#include <string>

#include "api/jsep.h"
#include "rtc_base/rtc_certificate_generator.h"

/// Media that are keyed by lines of the session descriptions (RFC 4568), for servers that speak no DTLS.
namespace rtcimp {

/// The key and salt of both ends, and what packets are enciphered with.
struct DescribedKey {
  std::string base64;  ///< Of 30 bytes. Empty for none.
  bool isSm4 = false;  ///< Else AES-128.
};

bool isMasterKey(const std::string& base64);

/// Makes a connection without DTLS of one that gets this as its certificate generator. It carries no media before both
/// descriptions have a key, and never any in plain.
std::unique_ptr<rtc::RTCCertificateGeneratorInterface> WithoutDtls();

/// For the descriptions of both ends.
void replaceSdesCryptoKeys(webrtc::SessionDescriptionInterface& description, const DescribedKey& key);

}  // namespace rtcimp

#endif  // WYL_STREAM_KEYS_DESCRIBEDKEYS_H_
