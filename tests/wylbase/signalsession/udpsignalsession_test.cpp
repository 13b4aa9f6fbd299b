#include "wyl/wylbase/signalsession/udpsignalsession.h"

#include <gmock/gmock.h>
#include <signal.h>

#include <cstdio>
#include <stdexcept>

#include "tests/service/pdu.h"
#include "tests/service/reportserver.h"
#include "tests/support/arrivals.h"
#include "tests/support/clock.h"
#include "wyl/resultcode.h"

namespace rtcimp {
namespace {

using testing::ElementsAre;
using wyltest::Clock;
using enum SignalState;

/// A session with a thread of its own, and the server that it talks to.
class UDPSignalSessionTest : public testing::Test, private UDPSignalSession::Listener {
 protected:
  template <typename Call>
  auto with(Call&& call) {
    return thread_->BlockingCall([&] { return call(*session_); });
  }
  UDPSignalSessionTest() {
    loop_.start();
    thread_->Start();
    thread_->BlockingCall([this] { session_ = std::make_unique<UDPSignalSession>(static_cast<Listener&>(*this)); });
  }
  ~UDPSignalSessionTest() override {
    thread_->BlockingCall([this] { session_.reset(); });
    loop_.stop();
  }

  int connect() { return connect(server_.port()); }
  int connect(int port) {
    return with([port](UDPSignalSession& session) { return session.Connect("localhost", port); });
  }
  int send(const std::string& pdu) {
    return with([&](UDPSignalSession& session) { return session.Send(pdu); });
  }
  SignalState nextState() {
    return states_.next([](auto) { return true; }, "state");
  }
  std::string nextPdu() {
    return pdus_.next([](const auto&) { return true; }, "pdu");
  }
  void passSilentTime() {
    for (int seconds = 0; seconds < 9; ++seconds) Clock::skip(1000);
  }
  /// The server has answered, and everything that was sent before has arrived.
  void exchange() {
    send("are you there?");
    while (server_.next() != "are you there?") {
    }
    server_.send("yes");
    while (nextPdu() != "yes") {
    }
  }

  wyltest::EventLoop loop_;
  wyltest::ReportServer server_{loop_};
  const std::unique_ptr<rtc::Thread> thread_ = rtc::Thread::CreateWithSocketServer();

 private:
  void OnStateChange(SignalState state, int /*err*/) override { states_.add(state); }
  void OnReceive(std::string_view pdu) override { pdus_.add(std::string(pdu)); }

  std::unique_ptr<UDPSignalSession> session_;
  wyltest::Arrivals<SignalState> states_;
  wyltest::Arrivals<std::string> pdus_;
};

TEST_F(UDPSignalSessionTest, CarriesPdusOfEveryLengthBothWays) {
  EXPECT_EQ(send("too early"), WYL_Error_Network_Failure);
  EXPECT_EQ(connect(), WYL_Success);
  EXPECT_EQ(nextState(), open);
  for (const size_t length : {1, 100, 1374, 1375, 30000, 32765}) {
    const std::string pdu(length, 'x');
    EXPECT_EQ(send(pdu), WYL_Success);
    EXPECT_EQ(server_.next(), pdu);
    server_.send(pdu);
    EXPECT_EQ(nextPdu(), pdu);
  }
  EXPECT_EQ(send(""), WYL_Error_Invalid_Arg);
  EXPECT_EQ(send(std::string(32766, 'x')), WYL_Error_Invalid_Arg);
}

/// A program with another KCP than ours.
class KcpEcho {
 public:
  KcpEcho() {
    if (std::fscanf(output_, "%d %d", &process_, &port_) != 2) throw std::runtime_error("no " KCP_ECHO);
  }
  ~KcpEcho() {
    kill(process_, SIGKILL);
    pclose(output_);
  }
  int port() const { return port_; }

 private:
  FILE* const output_ = popen("exec '" KCP_ECHO "'", "r");
  int process_ = 0;
  int port_ = 0;
};

TEST_F(UDPSignalSessionTest, UnderstandsTheKcpOfOthers) {
  const KcpEcho server;
  connect(server.port());
  EXPECT_EQ(nextState(), open);
  for (const size_t length : {1, 1374, 1375, 32765}) {
    const std::string pdu(length, 'x');
    EXPECT_EQ(send(pdu), WYL_Success);
    std::string back = nextPdu();
    while (back == "\x08\x01") back = nextPdu();  // Our pings come back, too.
    EXPECT_EQ(back, pdu);
  }
}

TEST_F(UDPSignalSessionTest, RefusesAddressesOfNoUse) {
  for (const int port : {-1, 0, 65536}) {
    EXPECT_EQ(with([&](UDPSignalSession& session) { return session.Connect("127.0.0.1", port); }),
              WYL_Error_Invalid_Arg);
  }
  EXPECT_EQ(with([&](UDPSignalSession& session) { return session.Connect("", 80); }), WYL_Error_Invalid_Arg);
}

TEST_F(UDPSignalSessionTest, EveryPduArrivesOnceAndInOrderOverABadLineAndAfterOutages) {
  constexpr int kOutages = 4;  // More than a session may fail in a row.
  with([](UDPSignalSession& session) { session.SetReconnectMaxTimes(3); });
  connect();
  server_.loseEvery(10);
  int sent = 0;
  for (int outage = 0; outage < kOutages; ++outage) {
    EXPECT_EQ(nextState(), open);
    for (int i = 0; i < 10; ++i) ASSERT_EQ(send(std::to_string(sent++) + std::string(3000, ' ')), WYL_Success);
    exchange();  // Of what arrives just before an outage, nobody can tell whether it did.
    server_.disappear(true);
    for (int i = 0; i < 10; ++i) ASSERT_EQ(send(std::to_string(sent++)), WYL_Success) << "nobody knows yet";
    passSilentTime();
    EXPECT_EQ(nextState(), reconnecting);
    server_.disappear(false);
  }
  ASSERT_EQ(nextState(), open);
  exchange();
  std::vector<int> numbers;
  for (const std::string& pdu : server_.received()) {
    if (isdigit(pdu.front())) numbers.push_back(std::stoi(pdu));
  }
  for (int i = 0; i < sent; ++i) ASSERT_EQ(numbers.at(i), i);
  EXPECT_EQ(numbers.size(), static_cast<size_t>(sent));
  EXPECT_EQ(server_.clients(), 1 + static_cast<size_t>(kOutages)) << "each connection comes from another port";
}

TEST_F(UDPSignalSessionTest, GivesUpWithoutAnAnswerAndHandsBackWhatIsLeft) {
  with([](UDPSignalSession& session) { session.SetReconnectMaxTimes(2); });
  server_.disappear(true);
  connect();
  for (int attempt = 0; attempt < 3; ++attempt) {
    EXPECT_EQ(nextState(), open) << "nobody can tell yet";
    if (attempt < 2) send(attempt == 0 ? "one" : "two");
    passSilentTime();
    EXPECT_EQ(nextState(), reconnecting);
  }
  EXPECT_EQ(nextState(), closed);
  EXPECT_EQ(send("three"), WYL_Error_Network_Failure);
  EXPECT_THAT(with([](UDPSignalSession& session) { return session.DisConnect(); }), ElementsAre("one", "two"));
}

TEST_F(UDPSignalSessionTest, AServerMayWantANewConnection) {
  connect();
  EXPECT_EQ(nextState(), open);
  exchange();
  server_.send({0, 0, 0, 1, 2});
  EXPECT_EQ(nextState(), reconnecting);
  Clock::skip(3000);
  EXPECT_EQ(nextState(), open);
  exchange();
  EXPECT_EQ(server_.clients(), 2u);
}

TEST_F(UDPSignalSessionTest, AServerMayRefuseTheSession) {
  connect();
  EXPECT_EQ(nextState(), open);
  exchange();
  room_pdu::OpenRep reply;
  reply.set_id(room_pdu::OPEN_REP);
  reply.set_result(401);
  server_.send(wyltest::makePdu(room_pdu::OPEN_REP, reply).SerializePartialAsString());
  EXPECT_EQ(nextState(), closed);
}

}  // namespace
}  // namespace rtcimp
