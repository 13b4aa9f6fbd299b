// What the media server takes to carry a call, run by hand: build/release/tests/service/media_load [CLIENTS [SECONDS]]

#include <chrono>
#include <cstdlib>
#include <iostream>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "tests/service/mediaserver.h"
#include "tests/service/tests/rawmediaclient.h"

namespace {

using namespace std::chrono_literals;

// A picture of 1280x720 at 2.5 Mbit/s.
constexpr auto kPictureInterval = 33ms;
// 9 packets of 1125 bytes are 81000 bits, which every 33 ms makes about 2.45 Mbit/s.
constexpr int kPacketsInPicture = 9;
constexpr int kPayloadSize = 1125;
constexpr int kPicture = 96;  // Its payload type.

/// Sends a stream and counts what it gets. The SSRC is the node id.
class Client {
 public:
  // The connection is declared last, after the counters, so these are set before its callback can
  // count a packet.
  Client(wyltest::EventLoop& loop, wyltest::MediaServer& server, int nodeId)
      : loop_(loop),
        nodeId_(nodeId),
        connection_(loop, server, server.admit(nodeId), [this](std::string_view packet) { receive(packet); }) {}

  void beginToSend() {
    loop_.run([this] { sendPicture(); });
  }

  uint64_t sent = 0;
  uint64_t received = 0;
  uint64_t unsound = 0;

 private:
  void receive(std::string_view packet) {
    ++received;
    // Deciphers only one packet in a hundred, which keeps the clients' own work small. Of 250
    // packets the 100th and the 200th are checked, and `unsound` counts failures among those
    // alone.
    if (received % 100 == 0 && connection_.decipher(packet).empty()) ++unsound;
  }

  void sendPicture() {
    for (int i = 0; i < kPacketsInPicture; ++i) {
      ++sent;
      // The number keeps the low 16 bits of the count, so 0 follows 65535, as usual for RTP.
      wyltest::RtpPacket packet({.type = kPicture,
                                 .number = static_cast<uint16_t>(sent),
                                 .time = static_cast<uint32_t>(sent / kPacketsInPicture * 3000),
                                 .ssrc = static_cast<uint32_t>(nodeId_)},
                                std::string(kPayloadSize, '\0'));
      packet.setTransportNumber(sent);
      connection_.send(packet.bytes());
    }
    // Each picture schedules the next one, so sending goes on until the loop stops.
    loop_.after(kPictureInterval, [this] { sendPicture(); });
  }

  wyltest::EventLoop& loop_;
  const int nodeId_;
  wyltest::RawMediaClient connection_;
};

}  // namespace

int main(int count, char** arguments) {
  const int clientCount = count > 1 ? std::atoi(arguments[1]) : 10;
  const auto duration = std::chrono::seconds(count > 2 ? std::atoi(arguments[2]) : 10);

  const wyltest::ServiceSettings settings;
  wyltest::EventLoop serverLoop;
  wyltest::MediaServer server(serverLoop, settings);
  wyltest::EventLoop clientLoop;
  serverLoop.start();
  clientLoop.start();

  // Declared after the loops and the server, and so destroyed before them: every client keeps a
  // reference to its loop.
  std::vector<std::unique_ptr<Client>> clients;
  for (int i = 1; i <= clientCount; ++i) {
    clients.push_back(std::make_unique<Client>(clientLoop, server, i));
    server.nextConnected();
  }
  for (int from = 1; from <= clientCount; ++from) {
    for (int to = 1; to <= clientCount; ++to) {
      // Everybody gets the stream of everybody else, so 10 clients make 90 forwardings. The SSRC
      // has to be the one that sendPicture() puts into its packets, the node id.
      if (from != to) server.forward(from, {static_cast<uint32_t>(from)}, to);
    }
  }
  for (const auto& client : clients) client->beginToSend();

  // Taken after all clients are set up, so that the work of connecting them doesn't count.
  const auto before = serverLoop.processorTime();
  std::this_thread::sleep_for(duration);
  const auto work = serverLoop.processorTime() - before;
  // The loops stop before the sums are made, since the counters are plain integers that the client
  // loop's callbacks change.
  serverLoop.stop();
  clientLoop.stop();

  uint64_t sent = 0, received = 0, unsound = 0;
  for (const auto& client : clients) {
    sent += client->sent;
    received += client->received;
    unsound += client->unsound;
  }
  // Each packet should reach all clients but its sender: 27000 sent by 10 clients make 243000 to
  // receive.
  std::cout << clientCount << " clients sent " << sent << " packets in " << duration.count() << " s and got "
            << received << " of " << sent * (clientCount - 1) << " (" << unsound << " unsound)\n"
            << "The server worked for " << 100.0 * work / duration << " % of the time\n";
  return 0;
}
