#ifndef WYL_HTTPMODULE_HTTPREPLYREADER_H_
#define WYL_HTTPMODULE_HTTPREPLYREADER_H_

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "wyl/httpmodule/httpmessage.h"

namespace rtcbase {

/// Reads one reply from a connection, in pieces of any size. Interim replies are passed over.
class HttpReplyReader {
 public:
  static constexpr size_t kMaxHead = 64 * 1024;
  static constexpr size_t kMaxBody = 64 * 1024 * 1024;

  enum class State { reading, complete, failed };

  /// Replies to HEAD have no body, whatever their headers say.
  explicit HttpReplyReader(bool isForHead = false) : isForHead_(isForHead) {}

  State read(std::string_view bytes);

  /// Nothing more will come. For a reply without a length that is its end, for others a failure.
  State end();

  State state() const { return state_; }
  bool hasBegun() const { return hasBegun_; }

  /// Whether the connection can carry another request once the reply is complete.
  bool isReusable() const { return keepsAlive_; }

  /// The code is there even if the rest failed; the body only if all went well.
  const HttpReply& reply() const { return reply_; }
  HttpReply takeReply() { return std::move(reply_); }

 private:
  using OnLine = void (HttpReplyReader::*)(std::string_view line);

  bool takeLine(std::string_view& bytes);
  void takeBody(std::string_view& bytes);

  void onStatusLine(std::string_view line);
  void onHeaderLine(std::string_view line);
  void onHeadersEnd();
  void onChunkSize(std::string_view line);
  void onChunkEnd(std::string_view line);
  void onTrailerLine(std::string_view line);

  void expectBody(size_t size);
  void complete();
  void fail();

  bool isForHead_;
  State state_ = State::reading;
  bool hasBegun_ = false;
  HttpReply reply_;

  OnLine onLine_ = &HttpReplyReader::onStatusLine;
  std::string line_;
  size_t lineBytes_ = 0;  // Since the reply began, or its last chunk.

  std::optional<size_t> contentLength_;
  bool isChunked_ = false;
  bool endsWithConnection_ = false;
  bool keepsAlive_ = false;
  size_t bodyLeft_ = 0;  // Of the body or its current chunk. While it is 0, lines come.
};

}  // namespace rtcbase

#endif  // WYL_HTTPMODULE_HTTPREPLYREADER_H_
