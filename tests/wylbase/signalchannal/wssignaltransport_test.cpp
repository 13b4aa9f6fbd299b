#include "wyl/wylbase/signalchannal/wssignaltransport.h"

#include <gmock/gmock.h>

#include "tests/service/net/http.h"
#include "tests/service/net/server.h"
#include "tests/support/arrivals.h"
#include "wyl/global/globalmanager.h"

namespace rtcbase {
namespace {

/// Takes requests and answers none.
class Listening : public wyltest::Server {
 public:
  explicit Listening(wyltest::EventLoop& loop) : Server(loop, {}, nullptr) {
    port = serve(0, nullptr, [this] { return std::make_shared<Request>(*this); });
  }
  wyltest::HttpRequest next() {
    return requests_.next([](const auto&) { return true; }, "request");
  }
  int port;

 private:
  class Request : public wyltest::Connection {
   public:
    explicit Request(Listening& server) : server_(server) {}

   private:
    size_t onBytes(std::string_view bytes) override {
      wyltest::HttpRequest request;
      const size_t used = wyltest::readHttpRequest(bytes, &request);
      if (used > 0) server_.requests_.add(request);
      return used;
    }
    Listening& server_;
  };
  void onCut() override {}

  wyltest::Arrivals<wyltest::HttpRequest> requests_;
};

class NoOwner final : public SignalTransport::Owner {
  void onConnected(const rtc::SocketAddress&, const rtc::SocketAddress&) override {}
  void onReceived(std::string_view) override {}
  void onClosed() override {}
};

TEST(WSSignalTransportTest, AsksInTheWordsThatTheServiceKnows) {
  wyltest::EventLoop loop;
  Listening server(loop);
  loop.start();
  const auto thread = rtc::Thread::CreateWithSocketServer();
  thread->Start();
  NoOwner owner;
  SignalTransportPtr transport;
  thread->BlockingCall([&] {
    transport.reset(new WSSignalTransport(owner));
    transport->connect({.host = "localhost", .port = server.port}, {});
  });

  wyltest::HttpRequest request = server.next();
  EXPECT_EQ(request.method, "GET");
  EXPECT_EQ(request.path, "/");
  EXPECT_EQ(request.headers["host"], "localhost");
  EXPECT_EQ(request.headers["origin"], "http://localhost/" + std::to_string(server.port));
  EXPECT_EQ(request.headers["sec-websocket-protocol"], "websocket_sdk");
  EXPECT_EQ(request.headers["user-agent"], "jorvsdk");

  thread->BlockingCall([&] { transport.reset(); });
  rtcimp::GlobalManager::Destroy();
  loop.stop();
}

}  // namespace
}  // namespace rtcbase
