#include "tests/service/tests/rawmediaclient.h"

#include <utility>

#include "tests/service/media/stun.h"

namespace wyltest {

RawMediaClient::RawMediaClient(EventLoop& loop, const MediaServer& server, const MediaServer::Invitation& invitation,
                               std::function<void(std::string_view packet)> receive)
    : loop_(loop), receive_(std::move(receive)) {
  server_.sin_family = AF_INET;
  server_.sin_port = htons(server.port());
  server_.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  loop_.run([&] {
    loop_.watch(port_.socket(), [this] { read(); });
    port_.send(nominatingRequest(invitation.iceUfrag + ":" + invitation.iceUfrag, invitation.icePassword), server_);
  });
}

RawMediaClient::~RawMediaClient() {
  loop_.run([this] { loop_.unwatch(port_.socket()); });
}

void RawMediaClient::read() {
  std::string packet;
  sockaddr_in from;
  while (port_.receive(&packet, &from)) {
    if (srtp_) {
      receive_(packet);
    } else if (!isStun(packet)) {
      shakeHands(packet);
    }
  }
}

void RawMediaClient::shakeHands(std::string_view packet) {
  dtls_.receive(packet);
  port_.send(dtls_.takeOutgoing(), server_);
  if (dtls_.hasKeys()) srtp_.emplace(dtls_.keys());
}

}  // namespace wyltest
