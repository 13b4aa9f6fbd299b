#include "tests/storm/artist.h"

#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <stdexcept>

namespace wyltest {

const Ideas<Artist> kArtistIdeas = {
    {"join", nullptr, 4},           {"joinAgain", nullptr, 1},       {"leave", nullptr, 1}, {"startAnew", nullptr, 1},
    {"openMicrophone", nullptr, 2}, {"closeMicrophone", nullptr, 1}, {"mute", nullptr, 1},  {"unmute", nullptr, 1},
    {"publishCamera", nullptr, 2},  {"unpublishCamera", nullptr, 1}, {"speak", nullptr, 2}, {"makeBoard", nullptr, 1},
    {"openBoard", nullptr, 2},      {"paint", nullptr, 20},
};

Artist::Artist(const std::string& serviceUrl, Story& story) : story_(story) {
  int ends[2];
  if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) throw std::runtime_error("no socket");
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  posix_spawn_file_actions_adddup2(&files, ends[1], STDIN_FILENO);
  posix_spawn_file_actions_adddup2(&files, ends[1], STDOUT_FILENO);
  const char* const command[] = {ARTIST, "-service", serviceUrl.c_str(), nullptr};
  const int error = posix_spawn(&process_, ARTIST, &files, nullptr, const_cast<char**>(command), environ);
  posix_spawn_file_actions_destroy(&files);
  close(ends[1]);
  connection_ = fdopen(ends[0], "r+");
  if (error != 0) throw std::runtime_error("cannot start " ARTIST);
  answer("login");
}

Artist::~Artist() {
  ask("end");
  fclose(connection_);
  int status = 0;
  waitpid(process_, &status, 0);
  if (status != 0) story_.fault("an application can end", std::string(kName) + ": " + std::to_string(status));
}

void Artist::act(const Step& step) {
  story_.tell(kName, step.what + " " + ask(step.what + " " + std::to_string(step.chance)));
}

void Artist::actInCallback(const Step& step) { ask("inCallback " + step.what + " " + std::to_string(step.chance)); }

std::string Artist::misses(const Truth& truth) {
  Truth others = truth;
  others.videos.erase(kName);
  const std::string is = listOf(others), seen = ask("sees");
  return seen == is ? "" : "there is " + is + ", and " + kName + " sees " + seen;
}

std::string Artist::misses(const Drawings& drawings) {
  const std::string is = listOf(drawings), seen = ask("seesDrawn");
  return seen == is ? "" : "drawn is " + is + ", and " + kName + " sees " + seen;
}

std::string Artist::isPainted() {
  const std::lock_guard lock(turn_);
  return hear("isPainted");
}

std::string Artist::ask(const std::string& question) {
  const std::lock_guard lock(turn_);
  return story_.call(kName, question, [&] { return hear(question); });
}

std::string Artist::hear(const std::string& question) {
  const std::string line = question + "\n";
  send(fileno(connection_), line.data(), line.size(), MSG_NOSIGNAL);
  return answer(question);
}

std::string Artist::answer(const std::string& question) {
  std::string answer;
  for (int letter; (letter = getc(connection_)) != '\n'; answer += static_cast<char>(letter)) {
    if (letter == EOF) story_.fault("no call ends an application", std::string(kName) + ": " + question);
  }
  return answer;
}

}  // namespace wyltest
