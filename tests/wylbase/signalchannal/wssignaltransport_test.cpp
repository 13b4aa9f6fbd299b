#include "wyl/wylbase/signalchannal/wssignaltransport.h"

#include <gmock/gmock.h>
#include <poll.h>

#include <array>
#include <atomic>

#include "tests/service/net/http.h"
#include "tests/service/net/port.h"
#include "tests/service/net/server.h"
#include "tests/service/net/websocket.h"
#include "tests/support/arrivals.h"
#include "tests/support/event.h"
#include "tests/support/patience.h"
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

/// Takes long for the first message.
class SlowOwner final : public SignalTransport::Owner {
 public:
  wyltest::Event released;
  std::atomic<int> messages{0};

 private:
  void onConnected(const rtc::SocketAddress&, const rtc::SocketAddress&) override {}
  void onReceived(std::string_view) override {
    if (messages++ == 0) released.waited();
  }
  void onClosed() override {}
};

/// One client's end of a WebSocket.
class Talker {
 public:
  explicit Talker(const wyltest::Port& port) {
    EXPECT_TRUE(wyltest::comesTrue([&] { return (socket_ = port.accept()).isOpen(); }));
    std::string bytes;
    wyltest::HttpRequest request;
    EXPECT_TRUE(wyltest::comesTrue([&] {
      std::array<char, 4096> buffer;
      const ssize_t count = ::read(socket_.get(), buffer.data(), buffer.size());
      bytes.append(buffer.data(), std::max<ssize_t>(count, 0));
      return wyltest::readHttpRequest(bytes, &request) > 0;
    }));
    unsent_ = wyltest::httpReply(101,
                                 "Upgrade: websocket\r\nConnection: Upgrade\r\n"
                                 "Sec-WebSocket-Protocol: websocket_sdk\r\nSec-WebSocket-Accept: " +
                                     wyltest::webSocketAccept(request.headers["sec-websocket-key"]) + "\r\n",
                                 "");
  }

  /// False when the network takes no more; the rest goes out with the next call.
  bool say(const std::string& message) {
    unsent_ += wyltest::webSocketFrame(wyltest::WebSocketFrame::kBinary, message);
    return flush();
  }
  bool flush() {
    constexpr int kMilliseconds = 500;
    for (pollfd room = {socket_.get(), POLLOUT, 0}; !unsent_.empty() && poll(&room, 1, kMilliseconds) > 0;) {
      unsent_.erase(0, std::max<ssize_t>(::write(socket_.get(), unsent_.data(), unsent_.size()), 0));
    }
    return unsent_.empty();
  }

 private:
  wyltest::Descriptor socket_;
  std::string unsent_;
};

TEST(WSSignalTransportTest, LeavesInTheNetworkWhatItsThreadCannotFollow) {
  constexpr int kFarTooMany = 1000;
  wyltest::Port port(0);
  port.open();
  const auto thread = rtc::Thread::CreateWithSocketServer();
  thread->Start();
  SlowOwner owner;
  SignalTransportPtr transport;
  thread->BlockingCall([&] {
    transport.reset(new WSSignalTransport(owner));
    transport->connect({.host = "localhost", .port = port.number()}, {});
  });

  Talker server(port);
  int said = 1;
  while (server.say(std::string(60'000, 'x')) && said < kFarTooMany) ++said;
  EXPECT_LT(said, kFarTooMany);
  owner.released.happened();
  EXPECT_TRUE(wyltest::comesTrue([&] { return server.flush(); }));
  EXPECT_TRUE(wyltest::comesTrue([&] { return owner.messages == said; }));

  thread->BlockingCall([&] { transport.reset(); });
  rtcimp::GlobalManager::Destroy();
}

}  // namespace
}  // namespace rtcbase
