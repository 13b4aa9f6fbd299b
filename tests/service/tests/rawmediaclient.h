#ifndef TESTS_SERVICE_TESTS_RAWMEDIACLIENT_H_
#define TESTS_SERVICE_TESTS_RAWMEDIACLIENT_H_

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "tests/service/media/dtls.h"
#include "tests/service/media/srtp.h"
#include "tests/service/mediaserver.h"
#include "tests/service/net/port.h"

namespace wyltest {

/// A client of the media server without a media engine: it sends packets that are made by hand. On its loop's thread.
class RawMediaClient {
 public:
  /// `receive` gets all RTP and RTCP that comes, as it comes.
  RawMediaClient(EventLoop& loop, const MediaServer& server, const MediaServer::Invitation& invitation,
                 std::function<void(std::string_view packet)> receive);
  ~RawMediaClient();

  /// From the time on when the server says that it is connected.
  void send(std::string_view plain) { port_.send(srtp_->encipher(plain), server_); }
  std::string decipher(std::string_view packet) { return srtp_->decipher(packet); }

 private:
  void read();
  void shakeHands(std::string_view packet);

  EventLoop& loop_;
  const std::function<void(std::string_view packet)> receive_;
  const UdpPort port_{0};
  sockaddr_in server_ = {};
  Dtls dtls_{Dtls::kPassive};
  std::optional<Srtp> srtp_;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_TESTS_RAWMEDIACLIENT_H_
