#include "tests/console/consoleprocess.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <stdexcept>
#include <utility>

namespace wyltest {
namespace {

constexpr int kPatienceMs = 20'000;

bool hasInOrder(const std::string& line, const std::vector<std::string>& texts) {
  size_t end = 0;
  return std::all_of(texts.begin(), texts.end(), [&](const std::string& text) {
    const size_t found = line.find(text, end);
    end = found + text.size();
    return found != std::string::npos;
  });
}

}  // namespace

ConsoleProcess::ConsoleProcess(const std::string& serviceUrl, const std::string& userId) : name_(userId) {
  int input[2], output[2];
  if (pipe2(input, O_CLOEXEC) != 0 || pipe2(output, O_CLOEXEC) != 0) throw std::runtime_error("no pipe");
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_adddup2(&actions, input[0], STDIN_FILENO);
  posix_spawn_file_actions_adddup2(&actions, output[1], STDOUT_FILENO);

  std::vector<std::string> words = {WYLCONSOLE, "--service", serviceUrl, "--user", userId};
  std::vector<char*> arguments;
  for (std::string& word : words) arguments.push_back(word.data());
  arguments.push_back(nullptr);
  const int error = posix_spawn(&process_, WYLCONSOLE, &actions, nullptr, arguments.data(), environ);
  posix_spawn_file_actions_destroy(&actions);
  close(input[0]);
  close(output[1]);
  input_ = input[1];
  output_ = output[0];
  if (error != 0) throw std::runtime_error("cannot start " WYLCONSOLE);
}

ConsoleProcess::~ConsoleProcess() {
  if (process_ != 0) quit();
}

void ConsoleProcess::type(const std::string& command) {
  const std::string line = command + "\n";
  if (write(input_, line.data(), line.size()) != ssize_t(line.size())) throw std::runtime_error(name_ + " is gone");
}

std::string ConsoleProcess::sees(const std::vector<std::string>& texts) {
  while (true) {
    const auto line = std::find_if(lines_.begin(), lines_.end(),
                                   [&](const std::string& candidate) { return hasInOrder(candidate, texts); });
    if (line != lines_.end()) {
      std::string seen = std::move(*line);
      lines_.erase(line);
      return seen;
    }
    pollfd more = {output_, POLLIN, 0};
    if (poll(&more, 1, kPatienceMs) <= 0) throw std::runtime_error(name_ + " does not see " + texts.front());
    readMore();
  }
}

void ConsoleProcess::readMore() {
  char bytes[4096];
  const ssize_t length = read(output_, bytes, sizeof(bytes));
  if (length <= 0) throw std::runtime_error(name_ + " has ended");
  unread_.append(bytes, length);
  for (size_t end; (end = unread_.find('\n')) != std::string::npos; unread_.erase(0, end + 1)) {
    lines_.push_back(unread_.substr(0, end));
  }
}

int ConsoleProcess::quit() {
  close(input_);
  int status = 0;
  waitpid(std::exchange(process_, 0), &status, 0);
  close(output_);
  return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

void ConsoleProcess::kill() {
  ::kill(process_, SIGKILL);
  quit();
}

}  // namespace wyltest
