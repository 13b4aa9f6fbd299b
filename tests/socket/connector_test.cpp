#include "wyl/wylbase/socket/connector.h"

#include <dlfcn.h>
#include <gmock/gmock.h>
#include <netdb.h>

#include "tests/support/event.h"

/// The look-up of this program: "two.addresses" has 127.0.0.2 and 127.0.0.1.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints, addrinfo** found) {
  static const auto real = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
  if (strcmp(name, "two.addresses") != 0) return real(name, service, hints, found);
  real("127.0.0.2", service, hints, found);
  addrinfo* last = *found;
  while (last->ai_next) last = last->ai_next;
  return real("127.0.0.1", service, hints, &last->ai_next);
}

namespace rtcbase {
namespace {

/// A server socket on a free port of this machine; nothing is ever accepted, which is enough to be connected to.
class Listening {
 public:
  explicit Listening(rtc::Thread& thread, const char* address = "127.0.0.1", int wantedPort = 0, int backlog = 5)
      : thread_(thread) {
    thread_.BlockingCall([&] {
      socket_.reset(thread_.socketserver()->CreateSocket(AF_INET, SOCK_STREAM));
      socket_->Bind(rtc::SocketAddress(address, wantedPort));
      socket_->Listen(backlog);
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
  const Listening crowded(*thread_, "127.0.0.2", server.port, /*backlog=*/0);  // Takes one.
  Connector first;
  wyltest::Event isFull;
  thread_->BlockingCall([&] { first.connect({"127.0.0.2", server.port}, {}, [&](auto, int) { isFull.happened(); }); });
  ASSERT_TRUE(isFull.waited());

  EXPECT_EQ(connect({"two.addresses", server.port}), 0);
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

}  // namespace
}  // namespace rtcbase
