#include "wyl/wylbase/signalchannal/dataencoding.h"

#include <openssl/err.h>

#include "wyl/wylcommon/text/textcodec.h"

namespace rtcbase {
namespace {

constexpr size_t kBlock = 16;

const EVP_CIPHER* cipherForKeyOf(size_t length) {
  switch (length) {
    case 16:
      return EVP_aes_128_cbc();
    case 24:
      return EVP_aes_192_cbc();
    case 32:
      return EVP_aes_256_cbc();
  }
  return nullptr;
}

const unsigned char* bytesOf(std::string_view text) { return reinterpret_cast<const unsigned char*>(text.data()); }

}  // namespace

std::string SignalVector() {
  constexpr std::string_view kHex = WYL_SIGNAL_VECTOR;
  std::string vector(kBlock, '\0');
  from_hex(vector.data(), vector.size(), kHex.data(), kHex.size());
  return vector;
}

std::optional<DataEncoding> DataEncoding::withKey(const std::string& key, const std::string& vector) {
  const EVP_CIPHER* const cipher = cipherForKeyOf(key.size());
  if (!cipher || vector.size() != kBlock) return {};
  DataEncoding encoding;
  encoding.iv_ = vector;
  encoding.encoder_.reset(EVP_CIPHER_CTX_new());
  encoding.decoder_.reset(EVP_CIPHER_CTX_new());
  EVP_EncryptInit_ex(encoding.encoder_.get(), cipher, nullptr, bytesOf(key), nullptr);
  EVP_DecryptInit_ex(encoding.decoder_.get(), cipher, nullptr, bytesOf(key), nullptr);
  return encoding;
}

size_t DataEncoding::bodyLength(size_t pduLength) const {
  return encoder_ ? (pduLength / kBlock + 1) * kBlock : pduLength;
}

std::string DataEncoding::EncodeFrame(std::string_view pdu) const { return encodeAfter({}, pdu); }

std::string DataEncoding::EncodeFirstFrame(std::string_view pdu) const {
  return encodeAfter(encoder_ ? "Xjorvwyl\x04\x01" : "Xjorvwyl\x02\x01", pdu);
}

std::optional<std::string_view> DataEncoding::DecodeFrame(std::string_view body) {
  if (!decoder_) return body;
  decoded_.clear();
  if (!appendResult(decoder_.get(), body, &decoded_)) return {};
  return decoded_;
}

std::string DataEncoding::encodeAfter(std::string header, std::string_view pdu) const {
  if (encoder_) {
    appendResult(encoder_.get(), pdu, &header);
  } else {
    header.append(pdu);
  }
  return header;
}

/// Every PDU starts the chain of blocks anew. False when the padding at the end of a cipher text is wrong.
bool DataEncoding::appendResult(EVP_CIPHER_CTX* cipher, std::string_view input, std::string* output) const {
  const size_t start = output->size();
  output->resize(start + input.size() + kBlock);
  auto* const result = reinterpret_cast<unsigned char*>(output->data()) + start;
  int length = 0;
  int last = 0;
  const bool done = EVP_CipherInit_ex(cipher, nullptr, nullptr, nullptr, bytesOf(iv_), -1) &&
                    EVP_CipherUpdate(cipher, result, &length, bytesOf(input), static_cast<int>(input.size())) &&
                    EVP_CipherFinal_ex(cipher, result + length, &last);
  if (!done) ERR_clear_error();  // TLS connections of this thread would take it for theirs.
  output->resize(start + length + last);
  return done;
}

}  // namespace rtcbase
