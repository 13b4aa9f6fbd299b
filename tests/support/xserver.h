#ifndef TESTS_SUPPORT_XSERVER_H_
#define TESTS_SUPPORT_XSERVER_H_

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <string>

namespace wyltest {

/// A display of the test's own without a screen to look at, which this process uses while it lives.
class XServer {
 public:
  explicit XServer(const std::string& size = "1280x720") {
    int number[2];
    if (pipe2(number, O_CLOEXEC) != 0) return;
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, number[1], STDOUT_FILENO);
    posix_spawn_file_actions_addopen(&files, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
    const std::string screen = size + "x24";
    // Without "-noreset" it begins anew whenever its last client goes, and turns away who comes meanwhile.
    const char* const command[] = {"Xvfb",    "-noreset", "-displayfd",   "1",    "-nolisten", "tcp",
                                   "-screen", "0",        screen.c_str(), nullptr};
    if (posix_spawnp(&process_, command[0], &files, nullptr, const_cast<char**>(command), environ) != 0) process_ = 0;
    posix_spawn_file_actions_destroy(&files);
    close(number[1]);

    std::string name = ":";  // The server tells its number when it is ready.
    for (char digit; read(number[0], &digit, 1) == 1 && digit != '\n';) name += digit;
    close(number[0]);
    isRunning_ = name.size() > 1;
    setenv("DISPLAY", name.c_str(), /*replace=*/1);
  }
  ~XServer() {
    stop();
    unsetenv("DISPLAY");
  }

  bool isRunning() const { return isRunning_; }
  pid_t process() const { return process_; }

  /// Keeps its connections, and answers nothing.
  void freeze() const { kill(process_, SIGSTOP); }
  void thaw() const { kill(process_, SIGCONT); }

  void stop() {
    if (process_ == 0) return;
    kill(process_, SIGTERM);
    waitpid(process_, nullptr, 0);
    process_ = 0;
  }

 private:
  pid_t process_ = 0;
  bool isRunning_ = false;
};

}  // namespace wyltest

#endif  // TESTS_SUPPORT_XSERVER_H_
