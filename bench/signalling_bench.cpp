// What a signalling session costs beside a bare connection on the same machine: the same PDUs of 200 bytes go one by
// one through both. `Open` is the time from `Connect` to the open session: two round trips over TCP, three over
// WebSocket.

#include <arpa/inet.h>
#include <benchmark/benchmark.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <string>
#include <thread>
#include <vector>

#include "rtc_base/event.h"
#include "rtc_base/time_utils.h"
#include "tests/service/net/descriptor.h"
#include "tests/service/net/http.h"
#include "tests/service/net/websocket.h"
#include "wyl/wylbase/signalchannal/streamframes.h"
#include "wyl/wylbase/signalsession/signalsession.h"

namespace rtcimp {
namespace {

using Transport = SignalSession::Transport;
using wyltest::Descriptor;

constexpr int kPdus = 10000;  // An iteration.
constexpr size_t kPduSize = 200;

/// A blocking connection.
class Stream {
 public:
  explicit Stream(int socket) : socket_(socket) {
    const int on = 1;
    setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
  }

  void write(std::string_view bytes) const { send(socket_.get(), bytes.data(), bytes.size(), MSG_NOSIGNAL); }
  std::string read() const {
    std::string bytes(65536, '\0');
    bytes.resize(std::max<ssize_t>(recv(socket_.get(), bytes.data(), bytes.size(), 0), 0));
    return bytes;
  }
  void read(size_t size) const {
    static char buffer[65536];
    while (size > 0) size -= std::min<size_t>(size, recv(socket_.get(), buffer, sizeof buffer, 0));
  }
  void close() { shutdown(socket_.get(), SHUT_RDWR); }

 private:
  Descriptor socket_;
};

/// A port of this machine.
class Port {
 public:
  Port() {
    listen(socket_.get(), SOMAXCONN);  // Chooses the port.
    socklen_t length = sizeof address_;
    getsockname(socket_.get(), address(), &length);
  }
  int number() const { return ntohs(address_.sin_port); }
  Stream accept() const { return Stream(::accept(socket_.get(), nullptr, nullptr)); }
  Stream connect() {
    const int socket = ::socket(AF_INET, SOCK_STREAM, 0);
    if (::connect(socket, address(), sizeof address_) != 0) std::abort();
    return Stream(socket);
  }

 private:
  sockaddr* address() { return reinterpret_cast<sockaddr*>(&address_); }

  Descriptor socket_{::socket(AF_INET, SOCK_STREAM, 0)};
  sockaddr_in address_;
};

std::string frameOf(const std::string& pdu, Transport transport) {
  if (transport == Transport::webSocket) return wyltest::webSocketFrame(wyltest::WebSocketFrame::kBinary, pdu);
  std::string frame;
  rtcbase::appendFrame(pdu, &frame);
  return frame;
}

/// The server's part in opening a session.
Stream acceptSession(const Port& port, Transport transport) {
  Stream stream = port.accept();
  if (transport == Transport::webSocket) {
    wyltest::HttpRequest request;
    wyltest::readHttpRequest(stream.read(), &request);
    stream.write(wyltest::httpReply(101,
                                    "Upgrade: websocket\r\nConnection: Upgrade\r\nSec-WebSocket-Accept: " +
                                        wyltest::webSocketAccept(request.headers["sec-websocket-key"]) + "\r\n",
                                    ""));
  }
  stream.read();
  room_pdu::OpenRep reply;
  reply.set_id(0);
  reply.set_result(0);
  stream.write(frameOf(packPacket(room_pdu::OPEN_REP, 0, 0, toBytes(reply)), transport));
  return stream;
}

/// A session with a thread of its own.
class Client : public SignalSession::Listener {
 public:
  explicit Client(Transport transport) {
    thread_->Start();
    thread_->BlockingCall([&] {
      session = SignalSession::Create({.transport = transport});
      session->AddListener(this);
    });
  }
  virtual ~Client() {
    thread_->BlockingCall([this] { session.reset(); });
  }

  /// Returns how many seconds it took.
  double open(int port) {
    opened_.Reset();
    thread_->PostTask([this, port] {
      askedAt_ = rtc::TimeNanos();
      session->Connect("127.0.0.1", port);
    });
    opened_.Wait(rtc::Event::kForever);
    return static_cast<double>(openedAt_ - askedAt_) / rtc::kNumNanosecsPerSec;
  }
  void close() {
    thread_->BlockingCall([this] { session->DisConnect(); });
  }
  /// The number of a PDU to come.
  void expect(int number) { expected_ = number; }
  void waitForExpected() { received_.Wait(rtc::Event::kForever); }

  std::shared_ptr<SignalSession> session;

 private:
  void OnStateChange(SignalSession*, SignalState state, int) override {
    if (state != SignalState::open) return;
    openedAt_ = rtc::TimeNanos();
    opened_.Set();
  }
  void OnReceive(SignalSession*, const room_pdu::Packet& pdu) override {
    if (pdu.priority() == expected_) received_.Set();
  }

  const std::unique_ptr<rtc::Thread> thread_ = rtc::Thread::CreateWithSocketServer();
  int64_t askedAt_ = 0;
  int64_t openedAt_ = 0;
  rtc::Event opened_;
  rtc::Event received_;
  std::atomic<int> expected_{0};
};

void countPdus(benchmark::State& state) { state.SetItemsProcessed(state.iterations() * kPdus); }

void SentBare(benchmark::State& state) {
  Port port;
  const Stream client = port.connect();
  Stream server = port.accept();
  const std::string frame = frameOf(std::string(kPduSize, 'x'), Transport::tcp);
  for (auto _ : state) {
    std::thread reader([&] { server.read(kPdus * frame.size()); });
    for (int i = 0; i < kPdus; ++i) client.write(frame);
    reader.join();
  }
  countPdus(state);
}
BENCHMARK(SentBare)->UseRealTime();

void SentThroughSession(benchmark::State& state, Transport transport) {
  const Port port;
  Client client(transport);
  std::thread opener([&] { client.open(port.number()); });
  Stream server = acceptSession(port, transport);
  opener.join();
  const size_t frameSize = kPduSize + (transport == Transport::tcp ? 2 : 8);
  std::string answers;  // To all pings of an iteration: without them the session keeps everything.
  for (int i = 0; i < 50; ++i) answers += frameOf(packPacket(room_pdu::PONG, 0, 0, ""), transport);
  for (auto _ : state) {
    std::thread reader([&] { server.read(kPdus * frameSize); });
    for (int i = 0; i < kPdus; ++i) client.session->Send(std::string(kPduSize, 'x'));
    reader.join();
    server.write(answers);
  }
  countPdus(state);
}
BENCHMARK_CAPTURE(SentThroughSession, Tcp, Transport::tcp)->UseRealTime();
BENCHMARK_CAPTURE(SentThroughSession, WebSocket, Transport::webSocket)->UseRealTime();

/// Numbered from `first` on.
std::vector<std::string> framesFrom(int first, Transport transport) {
  std::vector<std::string> frames;
  for (int i = 0; i < kPdus; ++i) {
    const std::string pdu = packPacket(room_pdu::PUBLIC_TEXT_MSG, 0, 0, std::string(kPduSize - 16, 'x'), first + i);
    frames.push_back(frameOf(pdu, transport));
  }
  return frames;
}

void ReceivedBare(benchmark::State& state) {
  Port port;
  Stream client = port.connect();
  const Stream server = port.accept();
  const std::vector<std::string> frames = framesFrom(1 << 20, Transport::tcp);
  for (auto _ : state) {
    std::thread reader([&] { client.read(kPdus * frames[0].size()); });
    for (const std::string& frame : frames) server.write(frame);
    reader.join();
  }
  countPdus(state);
}
BENCHMARK(ReceivedBare)->UseRealTime();

void ReceivedThroughSession(benchmark::State& state, Transport transport) {
  const Port port;
  Client client(transport);
  std::thread opener([&] { client.open(port.number()); });
  const Stream server = acceptSession(port, transport);
  opener.join();
  for (int first = 1 << 20; auto _ : state) {
    state.PauseTiming();
    const std::vector<std::string> frames = framesFrom(first, transport);
    first += kPdus;
    client.expect(first - 1);
    state.ResumeTiming();
    for (const std::string& frame : frames) server.write(frame);
    client.waitForExpected();
  }
  countPdus(state);
}
BENCHMARK_CAPTURE(ReceivedThroughSession, Tcp, Transport::tcp)->UseRealTime();
BENCHMARK_CAPTURE(ReceivedThroughSession, WebSocket, Transport::webSocket)->UseRealTime();

/// Of one byte, between two threads that wait for it.
void RoundTrip(benchmark::State& state) {
  Port port;
  Stream client = port.connect();
  const Stream server = port.accept();
  std::thread echo([&] {
    for (std::string bytes; !(bytes = server.read()).empty();) server.write(bytes);
  });
  for (auto _ : state) {
    client.write("x");
    client.read();
  }
  client.close();
  echo.join();
}
BENCHMARK(RoundTrip)->UseRealTime();

void OpenBare(benchmark::State& state) {
  Port port;
  std::thread server([&] {
    for (auto i = state.max_iterations; i > 0; --i) acceptSession(port, Transport::tcp).read();
  });
  for (auto _ : state) {
    const Stream client = port.connect();
    client.write("request");
    client.read();
  }
  server.join();
}
BENCHMARK(OpenBare)->UseRealTime();

void Open(benchmark::State& state, Transport transport) {
  const Port port;
  Client client(transport);
  std::thread server([&] {
    for (auto i = state.max_iterations; i > 0; --i) {
      const Stream stream = acceptSession(port, transport);
      while (!stream.read().empty()) {
      }
    }
  });
  for (auto _ : state) {
    state.SetIterationTime(client.open(port.number()));
    client.close();
  }
  server.join();
}
BENCHMARK_CAPTURE(Open, Tcp, Transport::tcp)->UseManualTime();
BENCHMARK_CAPTURE(Open, WebSocket, Transport::webSocket)->UseManualTime();

}  // namespace
}  // namespace rtcimp
