// The stand-in service as a program: something to log in to and to join, on this machine.

#include <signal.h>

#include <charconv>
#include <cstring>
#include <exception>
#include <iostream>
#include <optional>
#include <string_view>

#include "tests/service/standinservice.h"

namespace {

constexpr int kPortCount = 6;

constexpr char kUsage[] =
    "usage: wylservice [--port PORT]\n"
    "\n"
    "Serves this machine until it is interrupted. PORT is for HTTP, the five that follow it are for HTTPS, for\n"
    "signalling over TCP, and over WebSocket in plain and with TLS, and for media; without it, free ones are chosen.\n";

std::optional<wyltest::ServicePorts> portsFrom(int count, char** arguments) {
  if (count == 1) return wyltest::ServicePorts();
  if (count != 3 || std::string_view(arguments[1]) != "--port") return std::nullopt;
  const char* const end = arguments[2] + std::strlen(arguments[2]);
  int first = 0;
  if (std::from_chars(arguments[2], end, first).ptr != end || first < 1 || first + kPortCount > 65536) {
    return std::nullopt;
  }
  return wyltest::ServicePorts{first, first + 1, first + 2, first + 3, first + 4, first + 5};
}

void serve(const wyltest::ServicePorts& ports, const sigset_t& ends) {
  wyltest::ServiceSettings settings;
  settings.ports = ports;
  settings.tell = [](const std::string& event) { std::cout << event << std::endl; };

  const wyltest::StandInService service(settings);
  std::cout << "service      " << service.url() << "  " << service.secureUrl() << '\n'
            << "room server  " << service.roomAddress() << "  " << service.webSocketUrl() << "  "
            << service.secureWebSocketUrl() << '\n'
            << "media server 127.0.0.1:" << service.ports().media << '\n'
            << "TLS root     SSL_CERT_FILE=" << service.rootCertificateFile() << std::endl;
  int signal;
  sigwait(&ends, &signal);
}

}  // namespace

int main(int count, char** arguments) {
  const auto ports = portsFrom(count, arguments);
  if (!ports) {
    const wyltest::ServiceSettings settings;
    std::cerr << kUsage << "Log in with the access key \"" << settings.accessKey << "\" and the secret key \""
              << settings.secretKey << "\".\n";
    return 2;
  }

  sigset_t ends;
  sigemptyset(&ends);
  sigaddset(&ends, SIGINT);
  sigaddset(&ends, SIGTERM);
  pthread_sigmask(SIG_BLOCK, &ends, nullptr);  // Before there are threads that could receive them.
  try {
    serve(*ports, ends);
  } catch (const std::exception& error) {
    std::cerr << "wylservice: " << error.what() << '\n';
    return 1;
  }
  return 0;
}
