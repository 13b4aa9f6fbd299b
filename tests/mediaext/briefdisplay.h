#ifndef TESTS_MEDIAEXT_BRIEFDISPLAY_H_
#define TESTS_MEDIAEXT_BRIEFDISPLAY_H_

#include <netinet/in.h>
#include <sys/socket.h>
#include <sys/un.h>

#include <cstdint>
#include <cstdlib>
#include <string>
#include <thread>

#include "tests/service/net/descriptor.h"

namespace wyltest {

/// This process's display while it lives: greets its client as the real one does, and is gone.
class BriefDisplay {
 public:
  BriefDisplay() : real_(std::getenv("DISPLAY")) {
    sockaddr_in address = {.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    socklen_t size = sizeof(address);
    auto* const generic = reinterpret_cast<sockaddr*>(&address);
    if (bind(listening_.get(), generic, size) != 0 || listen(listening_.get(), 1) != 0) return;
    getsockname(listening_.get(), generic, &size);
    constexpr int kFirstPort = 6000;
    setenv("DISPLAY", ("127.0.0.1:" + std::to_string(ntohs(address.sin_port) - kFirstPort)).c_str(), /*replace=*/1);
    thread_ = std::thread([this] { greet(); });
  }
  ~BriefDisplay() {
    shutdown(listening_.get(), SHUT_RDWR);
    thread_.join();
    setenv("DISPLAY", real_.c_str(), /*replace=*/1);
  }

 private:
  void greet() const {
    const Descriptor client(accept(listening_.get(), nullptr, nullptr));
    const Descriptor server(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
    sockaddr_un address = {.sun_family = AF_UNIX, .sun_path = {}};
    ("/tmp/.X11-unix/X" + real_.substr(1)).copy(address.sun_path, sizeof(address.sun_path) - 1);
    if (connect(server.get(), reinterpret_cast<const sockaddr*>(&address), sizeof(address)) != 0) return;

    char text[1 << 16];
    send(server.get(), text, recv(client.get(), text, sizeof(text), 0), 0);
    struct {
      uint16_t unused[3], words;
    } head;  // Of the greeting.
    recv(server.get(), &head, sizeof(head), MSG_PEEK | MSG_WAITALL);
    const size_t length = sizeof(head) + size_t{4} * head.words;
    send(client.get(), text, recv(server.get(), text, length, MSG_WAITALL), 0);
  }

  const std::string real_;
  const Descriptor listening_{socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)};
  std::thread thread_;
};

}  // namespace wyltest

#endif  // TESTS_MEDIAEXT_BRIEFDISPLAY_H_
