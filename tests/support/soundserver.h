#ifndef TESTS_SUPPORT_SOUNDSERVER_H_
#define TESTS_SUPPORT_SOUNDSERVER_H_

#include <poll.h>
#include <signal.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <stdexcept>
#include <string>

#include "tests/support/folder.h"

namespace wyltest {

/// A PulseAudio server of the test's own, which this process uses while it lives. It has the speakers "First" and
/// "Second", the microphones "HearsFirst" and "HearsSecond" in front of them, and the microphones "Tone" and "Silence".
/// "Headset" is a speaker that sounds at "First". The first of each kind is the default one.
class SoundServer {
 public:
  SoundServer() {
    const bool isRunning =
        run("-n --daemonize --exit-idle-time=30 --disable-shm --log-target=file:" + folder_.path("log") +
            module("native-protocol-unix auth-anonymous=1 socket=" + folder_.path("socket")) +
            module("null-sink sink_name=first sink_properties=device.description=First") +
            module("null-sink sink_name=second sink_properties=device.description=Second") +
            module("remap-sink master=first sink_properties=device.description=Headset") +
            module("remap-source master=first.monitor source_properties=device.description=HearsFirst") +
            module("remap-source master=second.monitor source_properties=device.description=HearsSecond") +
            module("null-source max_latency_msec=20 description=Silence") +
            module("sine-source source_properties=device.description=Tone"));
    if (!isRunning) throw std::runtime_error("no sound server: " SOUND_SERVER);
    setenv("PULSE_SERVER", ("unix:" + folder_.path("socket")).c_str(), /*replace=*/1);
  }
  ~SoundServer() {
    unsetenv("PULSE_SERVER");
    pollfd end{.fd = static_cast<int>(syscall(SYS_pidfd_open, process(), 0)), .events = POLLIN};
    if (run("--kill")) poll(&end, 1, /*timeout=*/10000);  // Until then it uses the folder.
    close(end.fd);
  }

  /// Keeps its connections, and answers nothing.
  void freeze() { kill(process(), SIGSTOP); }
  void thaw() { kill(process(), SIGCONT); }

  bool unplugHeadset() { return std::system("pactl unload-module module-remap-sink") == 0; }
  bool unplugTone() { return std::system("pactl unload-module module-sine-source") == 0; }
  bool plugTone() {
    return std::system("pactl load-module module-sine-source source_properties=device.description=Tone") == 0;
  }
  bool preferSecondSpeaker() { return std::system("pactl set-default-sink second") == 0; }
  /// As a server that has just started.
  bool unplugEverything() {
    return std::system("pactl unload-module module-null-sink") == 0 &&
           std::system("pactl unload-module module-null-source") == 0 && unplugTone();
  }
  bool plugSpeaker() { return std::system("pactl load-module module-null-sink") == 0; }
  /// "HearsFirst" and "HearsSecond".
  bool unplugEars() { return std::system("pactl unload-module module-remap-source") == 0; }

 private:
  static std::string module(const std::string& nameAndArguments) { return " --load='module-" + nameAndArguments + "'"; }

  pid_t process() const {
    pid_t server = 0;
    std::ifstream(folder_.path("pid")) >> server;
    return server;
  }

  /// The server answers as soon as it is ready.
  bool run(const std::string& arguments) const {
    const std::string home = folder_.path("");
    return std::system(("HOME=" + home + " PULSE_RUNTIME_PATH=" + home + " '" SOUND_SERVER "' " + arguments).c_str()) ==
           0;
  }

  const Folder folder_;
};

}  // namespace wyltest

#endif  // TESTS_SUPPORT_SOUNDSERVER_H_
