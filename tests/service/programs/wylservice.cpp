// The stand-in service as a program: something to log in to and to join, on this machine.

#include <signal.h>

#include <algorithm>
#include <charconv>
#include <cstring>
#include <exception>
#include <iostream>
#include <iterator>
#include <optional>
#include <string_view>

#include "tests/service/standinservice.h"

namespace {

// They are consecutive, so the highest PORT is 65536 - 6 = 65530, which makes 65535 the last one
// in use.
constexpr int kPortCount = 6;

constexpr char kUsage[] =
    "usage: wylservice [--port PORT] [--loss PERCENT]\n"
    "\n"
    "Serves this machine until it is interrupted. PORT is for HTTP, the five that follow it are for HTTPS, for\n"
    "signalling over TCP, and over WebSocket in plain and with TLS, and for media; without it, free ones are chosen.\n"
    "PERCENT of the media's packets get lost, on each way from and to a client.\n";

// A port of 0 stands for no choice: serve() then leaves the ports of the settings as they are.
struct Options {
  int port = 0;
  int loss = 0;
};

// Nothing for an unknown name, a name without a value, or a value that is not a whole number
// within its limits. When an option is repeated, the last one counts.
std::optional<Options> optionsFrom(int count, char** arguments) {
  Options options;
  // The pointers lead into `options`, so parsing a value stores it directly.
  const struct {
    std::string_view name;
    int* value;
    int least, most;
  } known[] = {{"--port", &options.port, 1, 65536 - kPortCount}, {"--loss", &options.loss, 0, 100}};

  for (int i = 1; i < count; i += 2) {
    const auto option =
        std::find_if(std::begin(known), std::end(known), [&](const auto& o) { return o.name == arguments[i]; });
    if (option == std::end(known) || i + 1 == count) return std::nullopt;
    const char* const end = arguments[i + 1] + std::strlen(arguments[i + 1]);
    const auto [rest, error] = std::from_chars(arguments[i + 1], end, *option->value);
    // All three checks are needed: "80x" leaves a rest, a number too large for an int sets only
    // the error and leaves the value as it was, and 70000 is read well but is above the limit.
    if (rest != end || error != std::errc() || *option->value < option->least || *option->value > option->most)
      return std::nullopt;
  }
  return options;
}

// The caller must have blocked `ends` already, or a signal would end the process instead of waking
// sigwait().
void serve(const Options& options, const sigset_t& ends) {
  const int port = options.port;
  wyltest::ServiceSettings settings;
  if (port != 0) settings.ports = {port, port + 1, port + 2, port + 3, port + 4, port + 5};
  // Flushes after each event, so that it shows at once even when the output goes into a pipe.
  settings.tell = [](const std::string& event) { std::cout << event << std::endl; };

  wyltest::StandInService service(settings);
  // The point makes this a floating-point division: 5 becomes 0.05, where whole numbers would give
  // 0.
  service.media().setLinks({.loss = options.loss / 100.});
  std::cout << "service      " << service.url() << "  " << service.secureUrl() << '\n'
            << "room server  " << service.roomAddress() << "  " << service.webSocketUrl() << "  "
            << service.secureWebSocketUrl() << '\n'
            << "media server 127.0.0.1:" << service.ports().media << '\n'
            << "TLS root     SSL_CERT_FILE=" << service.rootCertificateFile() << std::endl;
  int signal;
  // Returning from here destroys the service in the ordinary way.
  sigwait(&ends, &signal);
}

}  // namespace

int main(int count, char** arguments) {
  const auto options = optionsFrom(count, arguments);
  if (!options) {
    const wyltest::ServiceSettings settings;
    std::cerr << kUsage << "Log in with the access key \"" << settings.accessKey << "\" and the secret key \""
              << settings.secretKey << "\".\n";
    // Wrong arguments give 2, a service that fails gives 1.
    return 2;
  }

  sigset_t ends;
  sigemptyset(&ends);
  sigaddset(&ends, SIGINT);
  sigaddset(&ends, SIGTERM);
  // Threads inherit the mask of the one that starts them, so the signals stay pending until
  // sigwait() takes them.
  pthread_sigmask(SIG_BLOCK, &ends, nullptr);  // Before there are threads that could receive them.
  try {
    serve(*options, ends);
  } catch (const std::exception& error) {
    std::cerr << "wylservice: " << error.what() << '\n';
    return 1;
  }
  return 0;
}
