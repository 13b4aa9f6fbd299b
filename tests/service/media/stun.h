#ifndef TESTS_SERVICE_MEDIA_STUN_H_
#define TESTS_SERVICE_MEDIA_STUN_H_

#include <netinet/in.h>

#include <optional>
#include <string>
#include <string_view>

namespace wyltest {

/// A client's question whether it gets through to here (RFC 8445): a binding request of STUN (RFC 5389).
struct BindingRequest {
  std::string transactionId;
  std::string username;    ///< The name of this end, a colon, and the client's.
  bool nominates = false;  ///< The client wants its media to go the way that this request came.

  std::string signedPart;
  std::string signature;
  bool isSignedWith(const std::string& password) const;
};

/// Whether a packet is STUN and neither DTLS nor RTP.
inline bool isStun(std::string_view packet) { return !packet.empty() && packet[0] >= 0 && packet[0] < 4; }

std::optional<BindingRequest> readBindingRequest(std::string_view packet);

/// `from` is where the request came from.
std::string bindingResponse(const BindingRequest& request, const sockaddr_in& from, const std::string& password);

/// The part of a client.
std::string nominatingRequest(const std::string& username, const std::string& password);

}  // namespace wyltest

#endif  // TESTS_SERVICE_MEDIA_STUN_H_
