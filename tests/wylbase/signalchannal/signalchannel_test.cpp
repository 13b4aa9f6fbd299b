/*
 * Runs the TCP and UDP signal channels against local servers, and checks the blocks they carry,
 * the states they tell and the error codes for wrong calls. The servers work on the event loop of
 * the fixture. The channel's callbacks only fill two queues, from which the test thread takes
 * states with becomes() and blocks with next(). Connect() merely starts a connection, so a test
 * waits for the connected state before it sends.
 */
#include "wyl/signalchannel.h"

#include <gtest/gtest.h>

#include "tests/service/net/server.h"
#include "tests/service/reportserver.h"
#include "tests/support/arrivals.h"
#include "wyl/global/globalmanager.h"
#include "wyl/resultcode.h"

namespace rtcbase {
namespace {

using enum SignalChannel::SignalState;

/// Sends everything back as it came.
class Echo : public wyltest::Server {
 public:
  explicit Echo(wyltest::EventLoop& loop) : Server(loop, {}, nullptr) {
    // Called in the body because the callback uses received, which does not exist before the
    // members are built.
    port = serve(0, nullptr, [this] { return std::make_shared<Visitor>(received); });
  }

  int port;
  wyltest::Arrivals<std::string> received;

 private:
  class Visitor : public wyltest::Connection {
   public:
    explicit Visitor(wyltest::Arrivals<std::string>& received) : received_(received) {}

   private:
    // Reports all bytes as used, as an echo needs no frame boundaries. Enciphered bytes return
    // unchanged, so the channel has to decipher what it sent itself.
    size_t onBytes(std::string_view bytes) override {
      received_.add(std::string(bytes));
      send(std::string(bytes));
      return bytes.size();
    }
    wyltest::Arrivals<std::string>& received_;
  };
  void onCut() override {}
};

class SignalChannelTest : public testing::Test, protected SignalChannel::Listener {
 protected:
  SignalChannelTest() { loop_.start(); }
  ~SignalChannelTest() override {
    // The SDK goes down while the loop that serves its connections still runs.
    rtcimp::GlobalManager::Destroy();
    loop_.stop();
  }

  void becomes(SignalChannel::SignalState state) {
    states_.next([state](auto next) { return next == state; }, "state");
  }
  std::string next() {
    return blocks_.next([](const auto&) { return true; }, "block");
  }

  wyltest::EventLoop loop_;

 private:
  void OnStateChange(SignalChannel* /*channel*/, SignalChannel::SignalState state, int /*err*/) override {
    states_.add(state);
  }
  void OnReceive(SignalChannel* /*channel*/, const char* data, int len) override {
    // Copied by length, so a block may contain zero bytes.
    blocks_.add(std::string(data, static_cast<size_t>(len)));
  }

  wyltest::Arrivals<SignalChannel::SignalState> states_;
  wyltest::Arrivals<std::string> blocks_;
};

TEST_F(SignalChannelTest, CarriesBlocksOverTcpAndEnciphersThemOnceItHasAKey) {
  Echo server(loop_);
  auto channel = TCPSignalChannel::Create("echo", /*autoDetectProxy=*/false);
  EXPECT_EQ(channel->AddListener(this), WYL_Success);
  EXPECT_EQ(channel->AddListener(this), WYL_Error_Operation_Completed);
  EXPECT_EQ(channel->Connect("", server.port), WYL_Error_Invalid_Arg);
  // The largest port is 65535.
  EXPECT_EQ(channel->Connect("localhost", 70000), WYL_Error_Invalid_Arg);
  EXPECT_EQ(channel->Send("early", 0), WYL_Error_Network_Failure);
  ASSERT_EQ(channel->Connect("localhost", server.port), WYL_Success);
  becomes(connected);
  EXPECT_EQ(channel->GetConnectedAddr(), "127.0.0.1");
  EXPECT_EQ(channel->Send("plain", 0), WYL_Success);
  EXPECT_EQ(next(), "plain");

  EXPECT_EQ(channel->SetKey("short"), WYL_Error_Invalid_Arg);
  EXPECT_EQ(channel->SetKey("0123456789abcdef"), WYL_Success);
  // Removes the bytes of "plain", so that the next arrival belongs to the block sent with the key.
  server.received.takeAll();
  EXPECT_EQ(channel->Send("secret", 0), WYL_Success);
  EXPECT_EQ(next(), "secret");
  const std::string sent = server.received.next([](const auto&) { return true; }, "block");
  // The server saw no clear text, yet next() gave "secret": the channel enciphers and deciphers on
  // its own.
  EXPECT_EQ(sent.find("secret"), std::string::npos);

  server.cutConnections();
  becomes(closed);
  // Takes no address, so the channel must remember the one from Connect().
  EXPECT_EQ(channel->ReConnect(), WYL_Success);
  becomes(connected);
  EXPECT_EQ(channel->DisConnect(), WYL_Success);
  EXPECT_EQ(channel->GetState(), closed);
  // The channel object outlives the SDK here and must then refuse to connect. The fixture calls
  // Destroy() once more, so a second call has to be harmless.
  rtcimp::GlobalManager::Destroy();
  EXPECT_EQ(channel->Connect("localhost", server.port), WYL_Error_Not_Initialized);
}

TEST_F(SignalChannelTest, CarriesBlocksOverUdp) {
  wyltest::ReportServer server(loop_);
  auto channel = UDPSignalChannel::Create("reports", /*autoDetectProxy=*/false);
  channel->AddListener(this);
  ASSERT_EQ(channel->Connect("127.0.0.1", server.port()), WYL_Success);
  becomes(connected);
  // The largest block that is accepted; a single byte more is refused. It must reach the server in
  // one piece.
  EXPECT_EQ(channel->Send(std::string(32765, 'x'), 0), WYL_Success);
  EXPECT_EQ(channel->Send(std::string(32766, 'x'), 0), WYL_Error_Invalid_Arg);
  EXPECT_EQ(server.next().size(), 32765u);
  server.send("thanks");
  EXPECT_EQ(next(), "thanks");
}

}  // namespace
}  // namespace rtcbase
