#ifndef TESTS_SUPPORT_PROXYPROGRAM_H_
#define TESTS_SUPPORT_PROXYPROGRAM_H_

#include <arpa/inet.h>
#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <iterator>
#include <regex>
#include <string>
#include <vector>

#include "tests/service/net/descriptor.h"
#include "tests/support/folder.h"
#include "tests/support/patience.h"

namespace wyltest {

/// A proxy that others have written, for the user "anna" with the password "secret": `tinyproxy` speaks HTTPS and
/// `microsocks` SOCKS5.
class ProxyProgram {
 public:
  explicit ProxyProgram(const std::string& program) {
    for (int attempt = 0; attempt < 5 && !isRunning(); ++attempt) start(program);
  }
  ~ProxyProgram() { stop(); }

  bool isRunning() const { return process_ > 0; }
  int port() const { return port_; }

  /// Whether somebody has asked for this port.
  bool hasConnectedTo(int port) const {
    std::ifstream log(folder_.path("log"));
    const std::string text(std::istreambuf_iterator<char>(log), {});
    return std::regex_search(text, std::regex(":" + std::to_string(port) + "\\b"));
  }

 private:
  /// Another program may take the port first.
  void start(const std::string& program) {
    port_ = freePort();
    const std::string port = std::to_string(port_);
    std::vector<std::string> words = {program, "-i", "127.0.0.1", "-p", port, "-u", "anna", "-P", "secret"};
    if (program == "tinyproxy") {
      words = {program, "-d", "-c", folder_.path("settings")};
      std::ofstream(folder_.path("settings")) << "Listen 127.0.0.1\nMaxClients 20\nPort " << port << "\n"
                                              << "BasicAuth anna secret\n";
    }
    std::vector<char*> arguments;
    for (std::string& word : words) arguments.push_back(word.data());
    arguments.push_back(nullptr);
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    const std::string log = folder_.path("log");
    for (const int output : {1, 2}) {
      posix_spawn_file_actions_addopen(&files, output, log.c_str(), O_WRONLY | O_CREAT | O_APPEND, 0600);
    }
    if (posix_spawnp(&process_, program.c_str(), &files, nullptr, arguments.data(), environ) != 0) process_ = 0;
    posix_spawn_file_actions_destroy(&files);
    const bool hasSettled = comesTrue([this] {
      if (isRunning() && waitpid(process_, nullptr, WNOHANG) != 0) process_ = 0;
      return !isRunning() || answers();
    });
    if (!hasSettled) stop();
  }

  void stop() {
    if (!isRunning()) return;
    kill(process_, SIGKILL);
    waitpid(process_, nullptr, 0);
    process_ = 0;
  }

  static sockaddr_in local(int port) {
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
  }
  static int freePort() {
    const Descriptor socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
    sockaddr_in address = local(0);
    socklen_t size = sizeof(address);
    static_cast<void>(bind(socket.get(), reinterpret_cast<sockaddr*>(&address), size));
    getsockname(socket.get(), reinterpret_cast<sockaddr*>(&address), &size);
    return ntohs(address.sin_port);
  }
  bool answers() const {
    const Descriptor socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
    const sockaddr_in address = local(port_);
    return connect(socket.get(), reinterpret_cast<const sockaddr*>(&address), sizeof(address)) == 0;
  }

  const Folder folder_;
  pid_t process_ = 0;
  int port_ = 0;
};

}  // namespace wyltest

#endif  // TESTS_SUPPORT_PROXYPROGRAM_H_
