/*
 * Reads the same reply twice, whole and in pieces, and aborts when the two readers differ in
 * state, reusability or content, or when one has not come to an end.
 */
#include <cstdint>
#include <cstdlib>

#include "wyl/httpmodule/httpreplyreader.h"

namespace {

using rtcbase::HttpReplyReader;

HttpReplyReader read(std::string_view text, size_t pieceSize, bool isForHead) {
  HttpReplyReader reader(isForHead);
  // Leaves the last piece, which may be empty, to the next line, whose result tells whether end()
  // is still needed.
  for (; text.size() > pieceSize; text.remove_prefix(pieceSize)) reader.read(text.substr(0, pieceSize));
  if (reader.read(text) == HttpReplyReader::State::reading) reader.end();
  return reader;
}

}  // namespace

/// The first byte chooses how a reply is cut into pieces, which must make no difference.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size == 0) return 0;
  const bool isForHead = data[0] & 0x80;
  // From 1 to 128: a size of 0 would never shorten the text. A first byte of 0x85 means a reply to
  // HEAD in pieces of 6 bytes.
  const size_t pieceSize = 1 + (data[0] & 0x7f);
  const std::string_view text(reinterpret_cast<const char*>(data + 1), size - 1);
  const HttpReplyReader whole = read(text, text.size(), isForHead);
  const HttpReplyReader pieces = read(text, pieceSize, isForHead);

  const auto& left = whole.reply();
  const auto& right = pieces.reply();
  const bool isSame = whole.state() == pieces.state() && whole.isReusable() == pieces.isReusable() &&
                      left.code == right.code && left.body == right.body && left.contentLength == right.contentLength &&
                      left.proxyChallenges == right.proxyChallenges;
  const bool isEnded = whole.state() != HttpReplyReader::State::reading;
  if (!isSame || !isEnded || left.body.size() > text.size()) std::abort();
  return 0;
}
