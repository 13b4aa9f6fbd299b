#include "wyl/wylbase/socket/connector.h"

#include <gmock/gmock.h>

#include <chrono>

#include "tests/support/clock.h"
#include "tests/support/deadaddress.h"
#include "tests/support/event.h"
#include "tests/support/loggedlines.h"

namespace rtcbase {
namespace {

/// A server socket on a free port of this machine; nothing is ever accepted, which is enough to be connected to.
class Listening {
 public:
  explicit Listening(rtc::Thread& thread) : thread_(thread) {
    thread_.BlockingCall([this] {
      socket_.reset(thread_.socketserver()->CreateSocket(AF_INET, SOCK_STREAM));
      socket_->Bind(rtc::SocketAddress("127.0.0.1", 0));
      socket_->Listen(5);
      port = socket_->GetLocalAddress().port();
    });
  }
  ~Listening() {
    thread_.BlockingCall([this] { socket_.reset(); });
  }
  int port = 0;

 private:
  rtc::Thread& thread_;
  std::unique_ptr<rtc::Socket> socket_;
};

class ConnectorTest : public testing::Test {
 protected:
  ConnectorTest() { thread_->Start(); }

  /// The error of one connection, 0 when there is a socket.
  int connect(const Connector::Target& target, const rtc::ProxyInfo& proxy = {}) {
    std::unique_ptr<Connector> connector;
    std::unique_ptr<rtc::Socket> connected;
    int result = -1;
    wyltest::Event done;
    thread_->BlockingCall([&] {
      connector = std::make_unique<Connector>();
      connector->connect(target, proxy, [&](std::unique_ptr<rtc::Socket> socket, int error) {
        EXPECT_EQ(socket == nullptr, error != 0);
        connected = std::move(socket);
        result = error;
        connector.reset();
        done.happened();
      });
    });
    EXPECT_TRUE(done.waited());
    thread_->BlockingCall([&] { connected.reset(); });
    return result;
  }

  const std::unique_ptr<rtc::Thread> thread_ = rtc::Thread::CreateWithSocketServer();
};

TEST_F(ConnectorTest, ConnectsToAddressesAndNames) {
  const Listening server(*thread_);
  EXPECT_EQ(connect({"127.0.0.1", server.port}), 0);
  EXPECT_EQ(connect({"localhost", server.port}), 0);  // Also where the name means ::1 first, which refuses.
}

TEST_F(ConnectorTest, DoesNotWaitForAnAddressThatLeadsNowhere) {
  const Listening server(*thread_);
  const wyltest::DeadAddress dead(server.port);
  ASSERT_TRUE(dead.isReady());
  const auto begin = std::chrono::steady_clock::now();
  EXPECT_EQ(connect({"two.addresses", server.port}), 0);
  EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::milliseconds(900));
}

TEST_F(ConnectorTest, NoticesANetworkThatIsBackBeforeTheSystemTriesAgain) {
  const Listening server(*thread_);
  const wyltest::DeadAddress dead(server.port);
  ASSERT_TRUE(dead.isReady());
  Connector connector;
  std::unique_ptr<rtc::Socket> connected;
  wyltest::Event done;
  const auto begin = std::chrono::steady_clock::now();
  thread_->BlockingCall([&] {
    connector.connect({"127.0.0.2", server.port}, {}, [&](std::unique_ptr<rtc::Socket> socket, int error) {
      EXPECT_EQ(error, 0);
      connected = std::move(socket);
      done.happened();
    });
  });
  dead.answer();
  wyltest::Clock::skip(500);
  EXPECT_TRUE(done.waited());
  EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::milliseconds(900));
  thread_->BlockingCall([&] { connected.reset(); });
}

TEST_F(ConnectorTest, SaysWhyItFailed) {
  int refusing;
  {
    const Listening server(*thread_);
    refusing = server.port;
  }
  EXPECT_EQ(connect({"127.0.0.1", refusing}), ECONNREFUSED);
  EXPECT_NE(connect({"no-such-host.invalid", 80}), 0);
}

TEST_F(ConnectorTest, ACancelledConnectionIsNotReported) {
  const Listening server(*thread_);
  Connector connector;
  thread_->BlockingCall([&] {
    connector.connect({"127.0.0.1", server.port}, {}, [](auto, int) { ADD_FAILURE() << "was cancelled"; });
    connector.cancel();
  });
  EXPECT_EQ(connect({"127.0.0.1", server.port}), 0);  // By now the first would have been reported.
}

TEST_F(ConnectorTest, AsksProxiesForNothingThatTheyWouldMisunderstand) {
  const Listening server(*thread_);
  rtc::ProxyInfo proxy;
  proxy.address = rtc::SocketAddress("127.0.0.1", server.port);
  proxy.type = rtc::PROXY_SOCKS5;
  EXPECT_EQ(connect({"::1", 80}, proxy), ENOTSUP);
  EXPECT_EQ(connect({std::string(256, 'a'), 80}, proxy), ENOTSUP);
  proxy.type = rtc::PROXY_HTTPS;
  EXPECT_EQ(connect({"a.test:80 HTTP/1.0\r\n\r\nGET http://b.test/ HTTP/1.0\r\nX-Rest: ", 80}, proxy), ENOTSUP);
}

TEST_F(ConnectorTest, AProxyMayFallSilentAfterItHasAskedForAPassword) {
  const wyltest::Descriptor proxy(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
  const wyltest::Descriptor guest(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
  sockaddr_in address = {.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
  auto* const generic = reinterpret_cast<sockaddr*>(&address);
  socklen_t length = sizeof(address);
  ASSERT_EQ(bind(proxy.get(), generic, length) | listen(proxy.get(), 0) | getsockname(proxy.get(), generic, &length),
            0);
  rtc::ProxyInfo info;
  info.type = rtc::PROXY_UNKNOWN;
  info.address = rtc::SocketAddress("127.0.0.1", ntohs(address.sin_port));
  info.username = "anna";

  Connector connector;
  wyltest::Event done;
  thread_->BlockingCall([&] {
    connector.connect({"127.0.0.1", 80}, info, [&](auto, int error) {
      EXPECT_EQ(error, ETIMEDOUT);
      done.happened();
    });
  });
  const wyltest::Descriptor first(accept(proxy.get(), nullptr, nullptr));
  ASSERT_EQ(::connect(guest.get(), generic, length), 0);  // There is no room for anybody else.
  constexpr std::string_view kQuestion = "HTTP/1.0 407 Who?\r\nProxy-Authenticate: Basic realm=\"a\"\r\n\r\n";
  EXPECT_GT(send(first.get(), kQuestion.data(), kQuestion.size(), MSG_NOSIGNAL), 0);
  for (char byte; recv(first.get(), &byte, 1, 0) > 0;) {  // Until it is closed.
  }
  wyltest::Clock::skip(1);  // It tries again, with the password,
  wyltest::Clock::skip(2000);
  EXPECT_TRUE(done.waited());
  wyltest::Clock::skip(1000);  // and in the end nothing looks after the connection any more.
}

TEST_F(ConnectorTest, WritesDownWhatPassesIfAsked) {
  const wyltest::LoggedLines log;
  const Listening server(*thread_);
  const std::string said = "GET /\r\nPasswd=x\r\n\x01\x02\nab\nagain\n";
  for (const bool isHex : {false, true}) {
    Connector connector;
    std::unique_ptr<rtc::Socket> connected;
    wyltest::Event done;
    thread_->BlockingCall([&] {
      connector.logTraffic({.label = isHex ? "hex" : "text", .isHex = isHex});
      connector.connect({"127.0.0.1", server.port}, {}, [&](std::unique_ptr<rtc::Socket> socket, int /*error*/) {
        connected = std::move(socket);
        connected->Send(said.data(), said.size());
        done.happened();
      });
    });
    EXPECT_TRUE(done.waited());
    thread_->BlockingCall([&] { connected.reset(); });
  }
  const auto endsWith = [](const std::string& end) { return testing::EndsWith(end + "\n"); };
  EXPECT_THAT(log.with("[text] >> "),
              testing::ElementsAre(endsWith(">> GET /"), endsWith(">> ## omitted for privacy ##"),
                                   endsWith(">> ## 6 consecutive unprintable ##"), endsWith(">> again")));
  EXPECT_THAT(log.with("[hex] >> "),
              testing::ElementsAre(endsWith(">> GET /..Passwd=x.....ab.a 47455420 2f0d0a50 61737377 643d780d 0a01020a "
                                            "61620a61"),
                                   endsWith(">> gain.                    6761696e 0a")));
}

}  // namespace
}  // namespace rtcbase
