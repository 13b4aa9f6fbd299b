#ifndef TESTS_SERVICE_MEDIASERVER_H_
#define TESTS_SERVICE_MEDIASERVER_H_

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "tests/service/media/rtp.h"
#include "tests/service/net/port.h"
#include "tests/service/net/server.h"
#include "tests/service/servicesettings.h"
#include "tests/support/arrivals.h"

namespace wyltest {

class Delivery;

/// Takes the clients' media and hands it on as it is told. Clients have the node ids of the room server, and streams
/// the SSRCs that their senders gave them. What concerns a client that was not admitted has no effect.
class MediaServer : public Server {
 public:
  // For tests.

  /// Those whose media can flow: ICE has found a path, and DTLS has made the keys.
  std::set<int> connected() const;
  /// The next client that gets so far, be it for the first time or again.
  int nextConnected();

  struct Stream {
    int nodeId;
    uint32_t ssrc;
  };
  /// The next stream that a client begins to send.
  Stream nextStream();

  /// What came from a client, and what went to it, by SSRC.
  std::map<uint32_t, RtpTraffic> receivedFrom(int nodeId) const;
  std::map<uint32_t, RtpTraffic> sentTo(int nodeId) const;

  /// Every so many-th packet of the streams that go to this client gets lost; with 0 none does.
  void loseEvery(int count, int nodeId);

  // For rooms.

  /// What a client has to know to connect.
  struct Invitation {
    std::string iceUfrag;  ///< These two are for both ends.
    std::string icePassword;
    std::string fingerprint;  ///< SHA-1, as "4A:AD:...".
    std::string setup;        ///< The server's part in DTLS.
    std::vector<std::string> candidates;
  };
  /// Who is here already has to connect anew, and nothing is forwarded from or to it any more.
  Invitation admit(int nodeId);
  void dismiss(int nodeId);

  /// Sends a stream of one client to another, now and whenever it flows, and sees to what the receiver asks for: lost
  /// packets, and key frames. Of a stream in several sizes, `ssrcs` are those that the receiver may get, the smallest
  /// first: it gets the largest that flows, always under the first SSRC. The next call for that one replaces the
  /// others.
  void forward(int fromNodeId, const std::vector<uint32_t>& ssrcs, int toNodeId);
  void stopForwarding(int fromNodeId, uint32_t firstSsrc, int toNodeId);

  // For the service.

  MediaServer(EventLoop& loop, const ServiceSettings& settings);
  ~MediaServer() override;

  /// Of UDP. The one of TCP is another, unless the settings name one for both.
  int port() const { return udp_.number(); }

 private:
  struct Client;
  struct Path;
  class UdpPath;
  class TcpPath;

  void onCut() override;
  void readUdp();
  void onPacket(const std::shared_ptr<Path>& path, std::string_view packet);
  void onBindingRequest(const std::shared_ptr<Path>& path, std::string_view packet);
  void onConnected(int nodeId);
  void onRtp(Client& sender, const RtpPacket& packet);
  void onRtcp(Client& client, std::string_view packet);
  void deliver(RtpPacket packet, Delivery& delivery, Client& receiver);
  void deliverAgain(uint32_t ssrc, const std::vector<uint16_t>& numbers, Client& receiver);
  void reportSoon(int nodeId);

  Client* find(int nodeId) const;
  /// Whose stream this is that the receiver gets under this SSRC.
  Client* senderOf(uint32_t ssrc, const Client& receiver) const;

  const UdpPort udp_;
  std::vector<std::string> candidates_;
  std::map<int, std::shared_ptr<Client>> clients_;         // By node id.
  std::map<uint64_t, std::shared_ptr<UdpPath>> udpPaths_;  // By address.

  Arrivals<int> connections_;
  Arrivals<Stream> streams_;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_MEDIASERVER_H_
