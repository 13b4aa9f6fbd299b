#include "wyl/wylbase/signalchannal/tcpsignaltransport.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <memory>
#include <string>

#include "tests/support/event.h"
#include "wyl/global/globalmanager.h"

namespace rtcbase {
namespace {

/// A system that resets the connection takes from the server what it has not read yet, on some systems.
TEST(TCPSignalTransportTest, IsClosedAndNotResetWhileSomethingUnreadWaits) {
  struct Owner final : SignalTransport::Owner {
    void onConnected(const rtc::SocketAddress&, const rtc::SocketAddress&) override { connected.happened(); }
    void onReceived(std::string_view) override {}
    void onClosed() override {}
    wyltest::Event connected;
  } owner;
  sockaddr_in address = {.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
  auto* const generic = reinterpret_cast<sockaddr*>(&address);
  socklen_t length = sizeof(address);
  const int listening = socket(AF_INET, SOCK_STREAM, 0);
  ASSERT_EQ(bind(listening, generic, length) + listen(listening, 1) + getsockname(listening, generic, &length), 0);

  const auto thread = rtc::Thread::CreateWithSocketServer();
  thread->Start();
  SignalTransportPtr transport;
  thread->BlockingCall([&] {
    transport.reset(new TCPSignalTransport(owner));
    transport->connect({.host = "127.0.0.1", .port = ntohs(address.sin_port)}, {});
  });
  const int server = accept(listening, nullptr, nullptr);
  ASSERT_TRUE(owner.connected.waited());
  thread->BlockingCall([&] {
    EXPECT_EQ(send(server, "\0\1?", 3, 0), 3);
    transport->send({"farewell"});
    transport.reset();
  });
  EXPECT_EQ(send(server, "\0\1?", 3, MSG_NOSIGNAL), 3) << "reset";
  std::string received(100, ' ');
  EXPECT_EQ(recv(server, received.data(), 10, MSG_WAITALL), 10);
  EXPECT_EQ(received.substr(0, 10), std::string("\0\10farewell", 10));
  EXPECT_EQ(recv(server, received.data(), received.size(), 0), 0);
  close(server);
  close(listening);
  rtcimp::GlobalManager::Destroy();
}

}  // namespace
}  // namespace rtcbase
