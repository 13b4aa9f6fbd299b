#include "tests/service/media/stun.h"

#include <cstdint>

#include "tests/service/digest.h"
#include "tests/service/net/numbers.h"

namespace wyltest {
namespace {

constexpr int kBindingRequest = 0x0001;
constexpr int kBindingResponse = 0x0101;

constexpr uint32_t kMagicCookie = 0x2112A442;
constexpr size_t kHeaderSize = 20;
constexpr size_t kAttributeHeaderSize = 4;

enum Attribute {
  kUsername = 0x0006,
  kMessageIntegrity = 0x0008,
  kXorMappedAddress = 0x0020,
  kUseCandidate = 0x0025,
  kFingerprint = 0x8028,
};
constexpr size_t kMessageIntegritySize = kAttributeHeaderSize + 20;
constexpr size_t kFingerprintSize = kAttributeHeaderSize + 4;

size_t padded(size_t length) { return (length + 3) / 4 * 4; }

std::string attribute(Attribute type, std::string_view value) {
  std::string bytes = numberBytes(type, 2) + numberBytes(value.size(), 2);
  bytes += value;
  bytes.resize(kAttributeHeaderSize + padded(value.size()));
  return bytes;
}

/// As it stands in the message when `attributeSize` more bytes will follow, which both kinds of check sums want.
std::string withLengthFor(std::string message, size_t attributeSize) {
  return message.replace(2, 2, numberBytes(message.size() - kHeaderSize + attributeSize, 2));
}

uint32_t crc32(std::string_view bytes) {
  uint32_t rest = ~0u;
  for (const unsigned char byte : bytes) {
    rest ^= byte;
    for (int bit = 0; bit < 8; ++bit) rest = rest >> 1 ^ (rest & 1 ? 0xEDB88320 : 0);
  }
  return ~rest;
}

std::string message(int type, const std::string& transactionId, const std::string& attributes,
                    const std::string& password) {
  std::string message = numberBytes(type, 2) + numberBytes(0, 2) + numberBytes(kMagicCookie, 4);
  message += transactionId + attributes;
  message = withLengthFor(message, kMessageIntegritySize);
  message += attribute(kMessageIntegrity, hmacSha1(password, message));
  message = withLengthFor(message, kFingerprintSize);
  message += attribute(kFingerprint, numberBytes(crc32(message) ^ 0x5354554E, 4));
  return message;
}

}  // namespace

bool BindingRequest::isSignedWith(const std::string& password) const {
  return hmacSha1(password, withLengthFor(signedPart, kMessageIntegritySize)) == signature;
}

std::optional<BindingRequest> readBindingRequest(std::string_view packet) {
  if (packet.size() < kHeaderSize || readNumber(packet.substr(0, 2)) != kBindingRequest) return std::nullopt;
  BindingRequest request;
  request.transactionId = packet.substr(8, 12);
  for (size_t at = kHeaderSize; at + kAttributeHeaderSize <= packet.size();) {
    const uint64_t type = readNumber(packet.substr(at, 2));
    const size_t length = readNumber(packet.substr(at + 2, 2));
    const std::string_view value = packet.substr(at + kAttributeHeaderSize, length);
    if (type == kUsername) request.username = value;
    if (type == kUseCandidate) request.nominates = true;
    if (type == kMessageIntegrity) {
      request.signedPart = packet.substr(0, at);
      request.signature = value;
      return request;  // What follows could be from anybody.
    }
    at += kAttributeHeaderSize + padded(length);
  }
  return std::nullopt;
}

std::string bindingResponse(const BindingRequest& request, const sockaddr_in& from, const std::string& password) {
  const std::string address = numberBytes(/*IPv4*/ 1, 2) + numberBytes(ntohs(from.sin_port) ^ kMagicCookie >> 16, 2) +
                              numberBytes(ntohl(from.sin_addr.s_addr) ^ kMagicCookie, 4);
  return message(kBindingResponse, request.transactionId, attribute(kXorMappedAddress, address), password);
}

std::string nominatingRequest(const std::string& username, const std::string& password) {
  return message(kBindingRequest, randomBytes(12), attribute(kUsername, username) + attribute(kUseCandidate, ""),
                 password);
}

}  // namespace wyltest
