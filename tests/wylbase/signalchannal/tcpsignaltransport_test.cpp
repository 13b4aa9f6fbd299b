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

/// Connected to a server of which the test holds the other end.
class TCPSignalTransportTest : public testing::Test, protected SignalTransport::Owner {
 protected:
  TCPSignalTransportTest() {
    sockaddr_in address = {.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    auto* const generic = reinterpret_cast<sockaddr*>(&address);
    socklen_t length = sizeof(address);
    const int listening = socket(AF_INET, SOCK_STREAM, 0);
    EXPECT_EQ(bind(listening, generic, length) + listen(listening, 1) + getsockname(listening, generic, &length), 0);
    thread_->Start();
    thread_->BlockingCall([&] {
      transport_.reset(new TCPSignalTransport(*this));
      transport_->connect({.host = "127.0.0.1", .port = ntohs(address.sin_port)}, {});
    });
    server_ = accept(listening, nullptr, nullptr);
    close(listening);
    EXPECT_TRUE(connected_.waited());
  }
  ~TCPSignalTransportTest() override {
    thread_->BlockingCall([this] { transport_.reset(); });
    thread_->Stop();
    close(server_);
    rtcimp::GlobalManager::Destroy();
  }

  void onConnected(const rtc::SocketAddress&, const rtc::SocketAddress&) override { connected_.happened(); }
  void onReceived(std::string_view) override {
    if (++received_ == 1) {
      thread_->PostTask([this] {
        receivedBeforeOthers_ = received_;
        othersHadTheirTurn_.happened();
      });
    }
  }
  void onClosed() override {}

  const std::unique_ptr<rtc::Thread> thread_ = rtc::Thread::CreateWithSocketServer();
  SignalTransportPtr transport_;
  int server_ = -1;
  int received_ = 0, receivedBeforeOthers_ = 0;
  wyltest::Event connected_, othersHadTheirTurn_;
};

/// A system that resets the connection takes from the server what it has not read yet, on some systems.
TEST_F(TCPSignalTransportTest, IsClosedAndNotResetWhileSomethingUnreadWaits) {
  thread_->BlockingCall([&] {
    EXPECT_EQ(send(server_, "\0\1?", 3, 0), 3);
    transport_->send({"farewell"});
    transport_.reset();
  });
  EXPECT_EQ(send(server_, "\0\1?", 3, MSG_NOSIGNAL), 3) << "reset";
  std::string received(100, ' ');
  EXPECT_EQ(recv(server_, received.data(), 10, MSG_WAITALL), 10);
  EXPECT_EQ(received.substr(0, 10), std::string("\0\10farewell", 10));
  EXPECT_EQ(recv(server_, received.data(), received.size(), 0), 0);
}

TEST_F(TCPSignalTransportTest, LeavesTheThreadToOthersDuringAFlood) {
  std::string flood;
  for (int i = 0; i < 20'000; ++i) flood.append("\0\1?", 3);
  thread_->BlockingCall([&] { EXPECT_EQ(send(server_, flood.data(), flood.size(), 0), std::ssize(flood)); });
  ASSERT_TRUE(othersHadTheirTurn_.waited());
  EXPECT_LT(receivedBeforeOthers_, 5'000);
}

}  // namespace
}  // namespace rtcbase
