#include "tests/service/mediaserver.h"

#include <utility>

#include "tests/service/digest.h"
#include "tests/service/media/delivery.h"
#include "tests/service/media/medialink.h"
#include "tests/service/media/mediastream.h"
#include "tests/service/media/rtcp.h"
#include "tests/service/media/stun.h"
#include "tests/service/media/transportfeedback.h"
#include "tests/service/net/numbers.h"

namespace wyltest {
namespace {

/// How often clients hear what arrives of their packets.
constexpr std::chrono::milliseconds kReportInterval{50};
constexpr int kMostReports = 31;

}  // namespace

struct MediaServer::Client {
  Client(int nodeId, std::function<void()> connected) : nodeId(nodeId), link(std::move(connected)) {}

  /// Tells it how its packets arrive.
  void report();

  const int nodeId;
  MediaLink link;
  const std::string iceUfrag = hexadecimal(randomBytes(4));
  const std::string icePassword = hexadecimal(randomBytes(12));

  std::map<uint32_t, MediaStream> streams;  // That it sends, by SSRC.
  std::map<uint32_t, Delivery> deliveries;  // Of what others send, by the SSRC that this client knows.
  uint16_t lastTransportNumber = 0;         // Of all deliveries.

  int lossInterval = 0;

  TransportFeedback feedback;
  bool reportsSoon = false;
};

void MediaServer::Client::report() {
  std::string reports;
  int count = 0;
  uint32_t anySsrc = 0;
  for (auto& [ssrc, stream] : streams) {
    if (!stream.reception.hasNews() || count == kMostReports) continue;
    reports += stream.reception.report(ssrc);
    ++count;
    anySsrc = ssrc;
  }
  link.send(rtcpPacket(RtcpType::kReceiverReport, count, reports) + feedback.take(anySsrc));
}

struct MediaServer::Path : MediaPath {
  void close() {
    if (const auto user = client.lock()) user->link.lose(*this);
  }

  sockaddr_in address = {};
  std::weak_ptr<Client> client;
};

class MediaServer::UdpPath : public Path {
 public:
  UdpPath(MediaServer& server, const sockaddr_in& to) : server_(server) { address = to; }

 private:
  void sendPacket(std::string_view packet) override {
    if (!server_.isSilent()) server_.udp_.send(packet, address);
  }

  MediaServer& server_;
};

/// For clients whose UDP is blocked. Each packet follows its length (RFC 4571).
class MediaServer::TcpPath : public Connection, public Path {
 public:
  explicit TcpPath(MediaServer& server) : server_(server) {}

 private:
  void sendPacket(std::string_view packet) override { send(numberBytes(packet.size(), 2) + std::string(packet)); }

  size_t onBytes(std::string_view bytes) override {
    const size_t end = 2 + readNumber(bytes.substr(0, 2));
    if (bytes.size() < 2 || bytes.size() < end) return 0;
    address = clientAddress();
    server_.onPacket(std::static_pointer_cast<TcpPath>(shared_from_this()), bytes.substr(2, end - 2));
    return end;
  }
  void onClosed() override { Path::close(); }

  MediaServer& server_;
};

std::set<int> MediaServer::connected() const {
  std::set<int> ready;
  loop_.run([&] {
    for (const auto& [nodeId, client] : clients_) {
      if (client->link.isReady()) ready.insert(nodeId);
    }
  });
  return ready;
}

int MediaServer::nextConnected() {
  return connections_.next([](int) { return true; }, "media connection");
}

MediaServer::Stream MediaServer::nextStream() {
  return streams_.next([](const Stream&) { return true; }, "media stream");
}

std::map<uint32_t, RtpTraffic> MediaServer::receivedFrom(int nodeId) const {
  std::map<uint32_t, RtpTraffic> traffic;
  loop_.run([&] {
    const Client* const client = find(nodeId);
    if (!client) return;
    for (const auto& [ssrc, stream] : client->streams) traffic[ssrc] = stream.traffic;
  });
  return traffic;
}

std::map<uint32_t, RtpTraffic> MediaServer::sentTo(int nodeId) const {
  std::map<uint32_t, RtpTraffic> traffic;
  loop_.run([&] {
    const Client* const client = find(nodeId);
    if (!client) return;
    for (const auto& [ssrc, delivery] : client->deliveries) traffic[ssrc] = delivery.traffic;
  });
  return traffic;
}

void MediaServer::loseEvery(int count, int nodeId) {
  loop_.run([&] {
    if (Client* const client = find(nodeId)) client->lossInterval = count;
  });
}

MediaServer::Invitation MediaServer::admit(int nodeId) {
  Invitation invitation = {.fingerprint = Dtls::fingerprint(), .setup = "active", .candidates = candidates_};
  loop_.run([&] {
    dismiss(nodeId);
    const auto client = std::make_shared<Client>(nodeId, [this, nodeId] { onConnected(nodeId); });
    clients_[nodeId] = client;
    invitation.iceUfrag = client->iceUfrag;
    invitation.icePassword = client->icePassword;
  });
  return invitation;
}

void MediaServer::dismiss(int nodeId) {
  loop_.run([&] {
    clients_.erase(nodeId);
    std::erase_if(udpPaths_, [](const auto& entry) { return entry.second->client.expired(); });
    for (const auto& [otherId, other] : clients_) {
      for (auto& [ssrc, stream] : other->streams) stream.removeReceiver(nodeId);
    }
  });
}

void MediaServer::forward(int fromNodeId, const std::vector<uint32_t>& ssrcs, int toNodeId) {
  loop_.run([&] {
    Client* const sender = find(fromNodeId);
    Client* const receiver = find(toNodeId);
    if (!sender || !receiver || ssrcs.empty()) return;
    stopForwarding(fromNodeId, ssrcs.front(), toNodeId);
    receiver->deliveries[ssrcs.front()].setSizes(ssrcs);
    for (const uint32_t ssrc : ssrcs) {
      sender->streams[ssrc].addReceiver(toNodeId, ssrcs.front());
      sender->link.send(keyFrameRequest(ssrc));  // A new receiver can show nothing before it.
    }
  });
}

void MediaServer::stopForwarding(int fromNodeId, uint32_t firstSsrc, int toNodeId) {
  loop_.run([&] {
    Client* const sender = find(fromNodeId);
    Client* const receiver = find(toNodeId);
    if (!sender || !receiver) return;
    for (const uint32_t ssrc : receiver->deliveries[firstSsrc].sizes()) sender->streams[ssrc].removeReceiver(toNodeId);
  });
}

MediaServer::MediaServer(EventLoop& loop, const ServiceSettings& settings)
    : Server(loop, /*latency=*/std::chrono::milliseconds(0), settings.tell), udp_(settings.ports.media) {
  initialiseSrtp();
  const int tcpPort = serve(settings.ports.media, nullptr, [this] { return std::make_shared<TcpPath>(*this); });
  candidates_ = {
      "candidate:1 1 udp 2130706431 127.0.0.1 " + std::to_string(udp_.number()) + " typ host",
      "candidate:2 1 tcp 1671430143 127.0.0.1 " + std::to_string(tcpPort) + " typ host tcptype passive",
  };
  loop_.watch(udp_.socket(), [this] { readUdp(); });
}

MediaServer::~MediaServer() = default;

void MediaServer::onCut() {
  for (const auto& [address, path] : udpPaths_) path->close();
  udpPaths_.clear();
  connections_.takeAll();
  streams_.takeAll();
}

void MediaServer::readUdp() {
  std::string packet;
  sockaddr_in from;
  while (udp_.receive(&packet, &from)) {
    if (!isHere()) continue;
    std::shared_ptr<UdpPath>& path = udpPaths_[uint64_t{from.sin_addr.s_addr} << 16 | from.sin_port];
    if (!path) path = std::make_shared<UdpPath>(*this, from);
    onPacket(std::shared_ptr(path), packet);
  }
}

void MediaServer::onPacket(const std::shared_ptr<Path>& path, std::string_view packet) {
  if (isStun(packet)) return onBindingRequest(path, packet);
  const auto client = path->client.lock();
  if (!client) return;
  std::string plain = client->link.receive(packet);
  if (plain.empty()) return;
  isRtcp(plain) ? onRtcp(*client, plain) : onRtp(*client, RtpPacket(std::move(plain)));
}

void MediaServer::onBindingRequest(const std::shared_ptr<Path>& path, std::string_view packet) {
  const auto request = readBindingRequest(packet);
  if (!request) return;
  for (const auto& [nodeId, client] : clients_) {
    if (!request->username.starts_with(client->iceUfrag + ":")) continue;
    if (!request->isSignedWith(client->icePassword)) return;
    if (path->client.lock() != client) path->close();  // Whoever had this address is gone.
    path->client = client;
    path->sendPacket(bindingResponse(*request, path->address, client->icePassword));
    if (request->nominates) client->link.use(path);
    return;
  }
}

void MediaServer::onConnected(int nodeId) {
  find(nodeId)->feedback = {};  // A new connection counts anew.
  connections_.add(nodeId);
  tell("client " + std::to_string(nodeId) + " has a media connection");
}

void MediaServer::onRtp(Client& sender, const RtpPacket& packet) {
  const uint32_t ssrc = packet.ssrc();
  if (const auto number = packet.transportNumber()) sender.feedback.add(*number, std::chrono::steady_clock::now());
  reportSoon(sender.nodeId);

  MediaStream& stream = sender.streams[ssrc];
  if (stream.traffic.packets == 0) streams_.add({sender.nodeId, ssrc});
  stream.add(packet);
  for (const auto& [nodeId, knownSsrc] : stream.receivers()) {
    Client& receiver = *find(nodeId);
    Delivery& delivery = receiver.deliveries[knownSsrc];
    if (delivery.takes(packet)) deliver(packet, delivery, receiver);
    if (delivery.wants(ssrc) && stream.mayAskForKeyFrame()) sender.link.send(keyFrameRequest(ssrc));
  }
}

void MediaServer::onRtcp(Client& client, std::string_view packet) {
  const RtcpNews news = readRtcp(packet);
  for (const auto& [ssrc, report] : news.senderReports) {
    MediaStream& stream = client.streams[ssrc];
    stream.reception.onSenderReport(report);
    for (const auto& [nodeId, knownSsrc] : stream.receivers()) {
      Client& receiver = *find(nodeId);
      const Delivery& delivery = receiver.deliveries[knownSsrc];
      if (delivery.size() == ssrc) receiver.link.send(delivery.adaptReport(report));
    }
  }
  for (const auto& [ssrc, numbers] : news.missing) deliverAgain(ssrc, numbers, client);
  for (const uint32_t ssrc : news.undecodable) {
    Client* const sender = senderOf(ssrc, client);
    if (sender) sender->link.send(keyFrameRequest(client.deliveries[ssrc].size()));
  }
}

void MediaServer::deliver(RtpPacket packet, Delivery& delivery, Client& receiver) {
  if (!receiver.link.isReady()) return;
  delivery.adapt(packet);
  packet.setTransportNumber(++receiver.lastTransportNumber);
  delivery.traffic.add(packet);
  if (receiver.lossInterval != 0 && delivery.traffic.packets % receiver.lossInterval == 0) return;
  receiver.link.send(packet.bytes());
}

void MediaServer::deliverAgain(uint32_t ssrc, const std::vector<uint16_t>& numbers, Client& receiver) {
  Client* const sender = senderOf(ssrc, receiver);
  if (!sender) return;
  Delivery& delivery = receiver.deliveries[ssrc];
  const MediaStream& stream = sender->streams[delivery.size()];
  std::vector<uint16_t> missingHere;
  for (const uint16_t number : numbers) {
    const auto original = delivery.toSender(number);
    if (!original) continue;
    const RtpPacket* const packet = stream.find(*original);
    packet ? deliver(*packet, delivery, receiver) : missingHere.push_back(*original);
  }
  if (!missingHere.empty()) sender->link.send(packetRequest(delivery.size(), missingHere));
}

void MediaServer::reportSoon(int nodeId) {
  if (std::exchange(find(nodeId)->reportsSoon, true)) return;
  loop_.after(kReportInterval, [this, nodeId] {
    Client* const sender = find(nodeId);
    if (sender && std::exchange(sender->reportsSoon, false)) sender->report();
  });
}

MediaServer::Client* MediaServer::find(int nodeId) const {
  const auto found = clients_.find(nodeId);
  return found == clients_.end() ? nullptr : found->second.get();
}

MediaServer::Client* MediaServer::senderOf(uint32_t ssrc, const Client& receiver) const {
  for (const auto& [nodeId, client] : clients_) {
    const auto stream = client->streams.find(ssrc);
    if (stream != client->streams.end() && stream->second.receivers().contains(receiver.nodeId)) return client.get();
  }
  return nullptr;
}

}  // namespace wyltest
