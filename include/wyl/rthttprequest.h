#ifndef WYL_RTHTTPREQUEST_H_
#define WYL_RTHTTPREQUEST_H_

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "wyl/export.h"

namespace rtcbase {

/// One HTTP request and its reply, through the proxy that is set for the whole kit. Any thread may call any method.
///
///   auto request = rtcbase::RtHttpRequest::Create("my application");
///   request->set_host("example.org");
///   request->set_path("/rooms?name=a%20b");
///   request->start([](rtcbase::RtHttpRequest* finished) { show(finished->response()); });
///
/// Keep the reference: letting the last one go ends the request.
class WYL_API RtHttpRequest {
 public:
  enum class Verb : int32_t { GET = 0, POST = 1, PUT = 2, DELETE = 3, CONNECT = 4, HEAD = 5 };
  using Completion = std::function<void(RtHttpRequest* finished)>;

  /// The server learns `userAgent` as the name of the application.
  static std::shared_ptr<RtHttpRequest> Create(const std::string& userAgent);

  virtual ~RtHttpRequest() = default;

  /// A name or an address.
  virtual std::string host() const = 0;
  virtual void set_host(const std::string& host) = 0;

  /// 80 until set, also for HTTPS.
  virtual int port() const = 0;
  virtual void set_port(int port) = 0;

  /// Whether to speak HTTPS. The server's certificate must name `host` and lead to one of the system's roots.
  virtual bool secure() const = 0;
  virtual void set_secure(bool secure) = 0;

  /// In milliseconds, for everything from the look-up of the name to the last byte of the reply; 30000 until set.
  virtual int timeout() const = 0;
  virtual void set_timeout(int milliseconds) = 0;

  virtual Verb verb() const = 0;
  virtual void set_verb(Verb verb) = 0;

  /// With its query, encoded by the caller.
  virtual std::string path() const = 0;
  virtual void set_path(const std::string& path) = 0;

  /// Replaces the body.
  virtual void set_content(const std::string& contentType, const std::string& content) = 0;
  virtual void set_contentbytes(const std::string& contentType, const void* bytes, int length) = 0;

  /// Adds a header; a second value for the same name goes behind the first, after a comma.
  virtual void set_header(const std::string& name, const std::string& value) = 0;

  /// The caller's own, never read by the kit.
  virtual int32_t callId() const = 0;
  virtual void set_callId(int32_t callId) = 0;
  virtual void* userData() const = 0;
  virtual void set_userData(void* userData) = 0;

  /// Sends the request as it is now. `completion` is called once, whether there was a reply or not: on "SDKThread" when
  /// `start` is called there, else on "SignalThread". It may let the request go. It is not called when the engine shuts
  /// down first. What cannot be sent as it is, such as a header with a line break, ends without a reply.
  ///
  /// `WYL_Error_Invalid_Arg` without a completion, `WYL_Error_Wrong_Status` when the request was started before.
  virtual int start(Completion completion) = 0;

  /// The completion does not start any more.
  virtual void cancel() = 0;

  /// Whether a whole reply came with a status from 200 to 299.
  virtual bool isSuccessful() const = 0;

  /// The reply's status; 500 also when there is no reply. Redirections are left to the caller.
  virtual int getSCode() const = 0;

  /// The reply's body.
  virtual std::string response() const = 0;

  /// Copies at most `length` bytes of the body. 1, or -1 when there is no reply or nowhere to copy it.
  virtual int respondata(void* buffer, size_t length) const = 0;

  /// The length of the reply's body; after HEAD, of the body that GET would bring.
  virtual size_t respondContenLen() const = 0;
};

}  // namespace rtcbase

#endif  // WYL_RTHTTPREQUEST_H_
