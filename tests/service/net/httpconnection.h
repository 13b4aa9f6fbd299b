/*
 * Turns the bytes of a connection into requests for a handler, which also gets the connection and
 * may keep it to answer later.
 */
#ifndef TESTS_SERVICE_NET_HTTPCONNECTION_H_
#define TESTS_SERVICE_NET_HTTPCONNECTION_H_

#include <functional>
#include <memory>
#include <string>

#include "tests/service/net/connection.h"
#include "tests/service/net/http.h"

namespace wyltest {

/// A connection to the REST server, for one request after the other.
class HttpConnection : public Connection {
 public:
  using OnRequest = std::function<void(const std::shared_ptr<HttpConnection>& connection, const HttpRequest& request)>;

  HttpConnection(bool secure, OnRequest onRequest) : secure_(secure), onRequest_(std::move(onRequest)) {}

  // Whether the connection closes afterwards depends on the request that was read last.
  void reply(int status, const std::string& body);

 private:
  size_t onBytes(std::string_view bytes) override;

  const bool secure_;
  // Runs inside `onBytes`, before the request's bytes count as used.
  const OnRequest onRequest_;
  bool lastRequest_ = false;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_NET_HTTPCONNECTION_H_
