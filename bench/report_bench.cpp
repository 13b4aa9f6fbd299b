// How long a report of 100 KB takes to the service over a bad line: 20 per cent of all packets get lost in either
// direction, and a round trip takes 100 ms. TCP of this machine's system does the same in the same run. It is much
// faster: KCP has the settings of the service, which let a call's own packets go first.
//
// The line exists in a private network, which takes root or a system that lets every user have one.

#include <arpa/inet.h>
#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <ikcp.h>
#include <linux/if_tun.h>
#include <net/if.h>
#include <poll.h>
#include <sched.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <deque>
#include <random>
#include <string>
#include <thread>
#include <utility>

#include "rtc_base/event.h"
#include "tests/service/net/descriptor.h"
#include "wyl/wylbase/signalsession/udpsignalsession.h"

namespace rtcimp {
namespace {

using std::chrono::milliseconds;
using std::chrono::steady_clock;
using wyltest::Descriptor;

constexpr double kLoss = 0.2;
constexpr milliseconds kWay{50};
constexpr size_t kPdu = 25'000;  // The service takes 32 KB at once.
constexpr int kPdus = 4;

constexpr char kHere[] = "10.9.0.1";
constexpr char kOverTheLine[] = "10.9.0.2";  // Here again.

sockaddr_in addressOf(const char* host, int port) {
  sockaddr_in address = {};
  address.sin_family = AF_INET;
  address.sin_port = htons(port);
  inet_pton(AF_INET, host, &address.sin_addr);
  return address;
}

void check(bool isDone, const char* what) {
  if (isDone) return;
  std::perror(what);
  std::exit(1);
}

/// Hands every packet back with its two addresses exchanged, late and not always.
class BadLine {
 public:
  /// Before there are other threads.
  BadLine() {
    check(unshare(getuid() == 0 ? CLONE_NEWNET : CLONE_NEWUSER | CLONE_NEWNET) == 0, "a private network");
    line_ = Descriptor(open("/dev/net/tun", O_RDWR | O_CLOEXEC));
    ifreq request = {};
    std::strcpy(request.ifr_name, "line");
    request.ifr_flags = IFF_TUN | IFF_NO_PI;
    check(ioctl(line_.get(), TUNSETIFF, &request) == 0, "a network device");
    const Descriptor socket(::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0));
    const auto set = [&](auto what, const char* address) {
      const sockaddr_in value = addressOf(address, 0);
      std::memcpy(&request.ifr_addr, &value, sizeof(value));
      check(ioctl(socket.get(), what, &request) == 0, "an address");
    };
    set(SIOCSIFADDR, kHere);
    set(SIOCSIFNETMASK, "255.255.255.0");
    request.ifr_flags = IFF_UP | IFF_RUNNING;
    check(ioctl(socket.get(), SIOCSIFFLAGS, &request) == 0, "the line");
    std::thread([this] { carry(); }).detach();
  }

 private:
  [[noreturn]] void carry() {
    std::mt19937 random(1);
    std::deque<std::pair<steady_clock::time_point, std::string>> packets;
    for (;;) {
      const auto now = steady_clock::now();
      for (; !packets.empty() && packets.front().first <= now; packets.pop_front()) {
        const std::string& packet = packets.front().second;
        check(write(line_.get(), packet.data(), packet.size()) > 0, "a packet");
      }
      pollfd input = {line_.get(), POLLIN, 0};
      if (poll(&input, 1, packets.empty() ? 100 : 1) <= 0) continue;
      std::string packet(2000, '\0');
      packet.resize(std::max<ssize_t>(read(line_.get(), packet.data(), packet.size()), 0));
      if (packet.empty() || packet[0] >> 4 != 4) continue;
      if (std::uniform_real_distribution()(random) < kLoss) continue;
      std::swap_ranges(&packet[12], &packet[16], &packet[16]);
      packets.emplace_back(steady_clock::now() + kWay, std::move(packet));
    }
  }

  Descriptor line_{-1};
};

int portOf(const Descriptor& socket) {
  sockaddr_in address;
  socklen_t size = sizeof(address);
  getsockname(socket.get(), reinterpret_cast<sockaddr*>(&address), &size);
  return ntohs(address.sin_port);
}

Descriptor bound(int type) {
  Descriptor socket(::socket(AF_INET, type | SOCK_CLOEXEC, 0));
  const sockaddr_in address = addressOf(kHere, 0);
  check(bind(socket.get(), reinterpret_cast<const sockaddr*>(&address), sizeof(address)) == 0, "a port");
  return socket;
}

/// Takes reports as the service does, until all are there.
void receiveOverKcp(const Descriptor& socket) {
  struct Peer {
    int socket;
    sockaddr_in address;
  } peer = {socket.get(), {}};
  ikcpcb* const kcp = ikcp_create(0x123456, &peer);
  ikcp_wndsize(kcp, 128, 128);
  ikcp_setoutput(kcp, [](const char* bytes, int size, ikcpcb*, void* user) {
    const Peer& to = *static_cast<Peer*>(user);
    return static_cast<int>(
        sendto(to.socket, bytes, size, 0, reinterpret_cast<const sockaddr*>(&to.address), sizeof(to.address)));
  });
  std::string buffer(65536, '\0');
  for (int reports = 0; reports < kPdus;) {
    pollfd input = {socket.get(), POLLIN, 0};
    if (poll(&input, 1, 10) > 0) {
      socklen_t size = sizeof(peer.address);
      const ssize_t count =
          recvfrom(socket.get(), buffer.data(), buffer.size(), 0, reinterpret_cast<sockaddr*>(&peer.address), &size);
      ikcp_input(kcp, buffer.data(), count);
    }
    ikcp_update(kcp, std::chrono::duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
    for (int size; (size = ikcp_recv(kcp, buffer.data(), static_cast<int>(buffer.size()))) > 0;) {
      reports += size > static_cast<int>(kPdu);  // Others are pings.
    }
  }
  ikcp_release(kcp);
}

void setTime(benchmark::State& state, steady_clock::time_point start) {
  state.SetIterationTime(std::chrono::duration<double>(steady_clock::now() - start).count());
}

class Client final : private UDPSignalSession::Listener {
 public:
  explicit Client(int port) {
    thread_->Start();
    thread_->BlockingCall([&] { session_.Connect(kOverTheLine, port); });
    open_.Wait(rtc::Event::kForever);
  }
  ~Client() {
    thread_->BlockingCall([this] { session_.DisConnect(); });
  }
  void send() {
    thread_->BlockingCall([this] {
      for (int i = 0; i < kPdus; ++i) check(session_.Send(std::string(kPdu, 'x')) == 0, "a report");
    });
  }

 private:
  void OnStateChange(SignalState state, int /*err*/) override {
    if (state == SignalState::open) open_.Set();
  }
  void OnReceive(std::string_view /*pdu*/) override {}

  const std::unique_ptr<rtc::Thread> thread_ = rtc::Thread::CreateWithSocketServer();
  UDPSignalSession session_{*this};
  rtc::Event open_;
};

void ReportOverKcp(benchmark::State& state) {
  for (auto _ : state) {
    const Descriptor server = bound(SOCK_DGRAM);
    Client client(portOf(server));
    const auto start = steady_clock::now();
    client.send();
    receiveOverKcp(server);
    setTime(state, start);
  }
}

void ReportOverTcp(benchmark::State& state) {
  for (auto _ : state) {
    const Descriptor listening = bound(SOCK_STREAM);
    listen(listening.get(), 1);
    const Descriptor client(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
    const sockaddr_in address = addressOf(kOverTheLine, portOf(listening));
    check(connect(client.get(), reinterpret_cast<const sockaddr*>(&address), sizeof(address)) == 0, "a connection");
    const Descriptor server(accept(listening.get(), nullptr, nullptr));
    const auto start = steady_clock::now();
    std::thread writer([&] {
      const std::string report(kPdus * kPdu, 'x');
      check(send(client.get(), report.data(), report.size(), MSG_NOSIGNAL) > 0, "a report");
    });
    std::string buffer(65536, '\0');
    for (size_t left = kPdus * kPdu; left > 0;) left -= recv(server.get(), buffer.data(), buffer.size(), 0);
    setTime(state, start);
    writer.join();
  }
}

BENCHMARK(ReportOverKcp)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(5);
BENCHMARK(ReportOverTcp)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(5);

}  // namespace
}  // namespace rtcimp

int main(int count, char** arguments) {
  const rtcimp::BadLine line;
  benchmark::Initialize(&count, arguments);
  benchmark::RunSpecifiedBenchmarks();
}
