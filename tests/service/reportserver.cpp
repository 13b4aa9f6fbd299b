/*
 * Collects the reports that clients send over KCP, and can lose packets or fall silent on demand.
 * onReadable() feeds each datagram to the KCP session of its sender, joins what comes out and cuts
 * it into frames, which onFrame() answers or stores. work() then sends what is due and keeps a
 * timer going while something is unacknowledged. Sessions and loss settings are touched only on
 * the loop, which is why the public methods go through loop_.run() for them.
 */
#include "tests/service/reportserver.h"

#include "tests/service/pdu.h"

namespace wyltest {
namespace {

// KCP rejects packets of another conversation, so clients have to use the same number.
constexpr uint32_t kConversation = 0x123456;

// Cut to 32 bits, as KCP expects; it wraps after about 49 days, and KCP compares times by their
// difference.
uint32_t now() {
  const auto time = std::chrono::steady_clock::now().time_since_epoch();
  return std::chrono::duration_cast<std::chrono::milliseconds>(time).count();
}

}  // namespace

struct ReportServer::Client : std::enable_shared_from_this<Client> {
  Client(ReportServer& server, const sockaddr_in& address)
      : server(server), address(address), kcp(ikcp_create(kConversation, this)) {
    ikcp_wndsize(kcp, 128, 128);
    // KCP calls this for each packet it sends, so losses strike outgoing packets as well as
    // incoming ones.
    ikcp_setoutput(kcp, [](const char* bytes, int size, ikcpcb*, void* user) {
      const auto& client = *static_cast<Client*>(user);
      if (!client.server.isLost()) client.server.port_.send({bytes, static_cast<size_t>(size)}, client.address);
      return 0;
    });
  }
  ~Client() { ikcp_release(kcp); }

  void send(const std::string& body) const {
    // The high byte comes first: 300 bytes give 1 and 44. Two bytes hold lengths up to 65535.
    const std::string length = {static_cast<char>(body.size() >> 8), static_cast<char>(body.size())};
    const std::string frame = length + body;
    // Only queues the frame; work() has to follow to send it.
    ikcp_send(kcp, frame.data(), static_cast<int>(frame.size()));
  }

  ReportServer& server;
  const sockaddr_in address;
  ikcpcb* const kcp;
  std::string unread;
  bool isWorking = false;
};

ReportServer::ReportServer(EventLoop& loop) : loop_(loop) {
  loop_.run([this] { loop_.watch(port_.socket(), [this] { onReadable(); }); });
}

ReportServer::~ReportServer() {
  loop_.run([this] {
    // Comes first, so that no packet can create a client again after the clear.
    loop_.unwatch(port_.socket());
    clients_.clear();
  });
}

std::string ReportServer::next() {
  return reports_.next([](const auto&) { return true; }, "report");
}

std::vector<std::string> ReportServer::received() const {
  return reports_.all([](const auto&) { return true; });
}

size_t ReportServer::clients() const {
  size_t count = 0;
  loop_.run([&] { count = clients_.size(); });
  return count;
}

void ReportServer::send(const std::string& bytes) {
  loop_.run([&] {
    for (const auto& [port, client] : clients_) {
      client->send(bytes);
      work(*client);
    }
  });
}

void ReportServer::disappear(bool gone) {
  loop_.run([&] { isGone_ = gone; });
}

void ReportServer::loseEvery(int interval) {
  loop_.run([&] { lossInterval_ = interval; });
}

// Counts both directions together: an interval of 3 loses every third packet, and 0 none. While
// the server is gone, packets are not counted.
bool ReportServer::isLost() { return isGone_ || (lossInterval_ > 0 && ++packets_ % lossInterval_ == 0); }

void ReportServer::onReadable() {
  std::string packet;
  sockaddr_in from = {};
  while (port_.receive(&packet, &from)) {
    if (isLost()) continue;
    // A client that comes back from another port gets a new session.
    std::shared_ptr<Client>& client = clients_[ntohs(from.sin_port)];
    if (!client) client = std::make_shared<Client>(*this, from);
    ikcp_input(client->kcp, packet.data(), static_cast<long>(packet.size()));
    for (int size = ikcp_peeksize(client->kcp); size >= 0; size = ikcp_peeksize(client->kcp)) {
      std::string message(size, '\0');
      ikcp_recv(client->kcp, message.data(), size);
      // A frame may be spread over several messages or share one, so the bytes are gathered first.
      client->unread += message;
    }
    while (client->unread.size() >= 2) {
      // Without the casts, bytes from 0x80 up could count as negative. A length of 300 waits until
      // 302 bytes are there.
      const size_t length =
          static_cast<unsigned char>(client->unread[0]) << 8 | static_cast<unsigned char>(client->unread[1]);
      if (client->unread.size() < 2 + length) break;
      onFrame(*client, client->unread.substr(2, length));
      client->unread.erase(0, 2 + length);
    }
    work(*client);
  }
}

void ReportServer::onFrame(Client& client, const std::string& frame) {
  // Exactly these two bytes are answered with a PONG and don't appear among the reports.
  if (frame != std::string("\x08\x01")) return reports_.add(frame);
  room_pdu::Packet pong;
  pong.set_type(room_pdu::PONG);
  client.send(pong.SerializePartialAsString());
}

/// Until the client has acknowledged everything.
void ReportServer::work(Client& client) {
  // Has to precede the flush, which does nothing in a session that was never updated.
  ikcp_update(client.kcp, now());
  ikcp_flush(client.kcp);  // Does not wait for the next interval.
  // Counts what is unsent and what is unacknowledged. The flag allows one pending timer per
  // client, however often this is called.
  if (ikcp_waitsnd(client.kcp) == 0 || std::exchange(client.isWorking, true)) return;
  // Holds the client weakly, so a timer that outlasts it finds nothing and ends.
  loop_.after(std::chrono::milliseconds(10), [this, known = client.weak_from_this()] {
    const auto client = known.lock();
    if (!client) return;
    client->isWorking = false;
    work(*client);
  });
}

}  // namespace wyltest
