#ifndef WYL_WYLBASE_SIGNALCHANNAL_DATAENCODING_H_
#define WYL_WYLBASE_SIGNALCHANNAL_DATAENCODING_H_

#include <openssl/evp.h>

#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace rtcbase {

/// The initialisation vector that every enciphered PDU starts from, the same as the service's: the kit's build setting
/// `WYL_SIGNAL_VECTOR`.
std::string SignalVector();

/// How the PDUs of a connection travel: a frame body is the PDU itself or, with a key, its AES-CBC cipher text. The
/// client's first body begins with a plain header that tells which.
class DataEncoding {
 public:
  DataEncoding() = default;  ///< Without a key.

  /// Nothing unless the key has 16, 24 or 32 bytes, and the vector 16.
  static std::optional<DataEncoding> withKey(const std::string& key, const std::string& vector = SignalVector());

  /// Of the body for a PDU of that length.
  size_t bodyLength(size_t pduLength) const;

  std::string EncodeFrame(std::string_view pdu) const;
  std::string EncodeFirstFrame(std::string_view pdu) const;

  /// The PDU in a body, valid as long as that and until the next call. Nothing when it cannot be deciphered.
  std::optional<std::string_view> DecodeFrame(std::string_view body);

 private:
  struct Free {
    void operator()(EVP_CIPHER_CTX* cipher) const { EVP_CIPHER_CTX_free(cipher); }
  };
  using Cipher = std::unique_ptr<EVP_CIPHER_CTX, Free>;

  std::string encodeAfter(std::string header, std::string_view pdu) const;
  bool appendResult(EVP_CIPHER_CTX* cipher, std::string_view input, std::string* output) const;

  std::string iv_;
  Cipher encoder_;  // Both are null without a key.
  Cipher decoder_;
  std::string decoded_;
};

}  // namespace rtcbase

#endif  // WYL_WYLBASE_SIGNALCHANNAL_DATAENCODING_H_
