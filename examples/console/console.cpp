#include "console.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <istream>
#include <sstream>
#include <utility>

#include "jsonline.h"

namespace {

/// At most `most` words; the last one takes the rest of the line.
std::vector<std::string> words(const std::string& line, size_t most) {
  std::istringstream text(line);
  std::vector<std::string> found;
  std::string word;
  while (found.size() + 1 < most && text >> word) found.push_back(word);
  if (std::getline(text >> std::ws, word)) found.push_back(word);
  return found;
}

std::string nameOf(const std::string& usage) { return usage.substr(0, usage.find(' ')); }

}  // namespace

int number(const std::string& argument) {
  int64_t value = 0;  // Sets of flags need all 32 bits.
  const char* const end = argument.data() + argument.size();
  const auto [rest, error] = std::from_chars(argument.data(), end, value);
  if (!argument.empty() && (error != std::errc() || rest != end)) throw NoNumber();
  return static_cast<int>(value);
}

void Console::add(const std::string& usage, const std::string& help, Action action) {
  commands_.push_back({usage, help, std::move(action)});
}

void Console::everySecond(std::function<void()> action) {
  everySecond_ = std::move(action);
  if (clock_.joinable()) return;
  clock_ = std::jthread([this](const std::stop_token& end) {
    std::condition_variable_any ended;
    std::unique_lock lock(running_);
    while (!ended.wait_for(lock, end, std::chrono::seconds(1), [&] { return end.stop_requested(); })) {
      if (everySecond_) everySecond_();
    }
  });
}

void Console::run(std::istream& input) {
  for (std::string line; std::getline(input, line) && line != "quit";) {
    const std::lock_guard lock(running_);
    const std::vector<std::string> found = words(line, 2);
    if (found.empty()) continue;
    if (found.front() == "help") {
      printHelp(found.size() == 1 ? "" : found[1]);
    } else {
      runLine(line);
    }
  }
  clock_ = {};
}

void Console::runLine(const std::string& line) const {
  const std::string name = words(line, 2).front();
  const auto command = std::find_if(commands_.begin(), commands_.end(),
                                    [&](const Command& candidate) { return nameOf(candidate.usage) == name; });
  if (command == commands_.end()) {
    JsonLine("error", "no such command, see help").add("line", line);
    return;
  }
  const size_t most = std::count(command->usage.begin(), command->usage.end(), ' ') + 1;
  const size_t least = most - std::count(command->usage.begin(), command->usage.end(), '[');
  std::vector<std::string> arguments = words(line, most);
  if (arguments.size() < least) {
    JsonLine("error", "usage: " + command->usage).add("line", line);
    return;
  }
  arguments.erase(arguments.begin());
  arguments.resize(most - 1);
  try {
    command->action(arguments);
  } catch (const NoNumber&) {
    JsonLine("error", "usage: " + command->usage).add("line", line);
  }
}

void Console::printHelp(const std::string& about) const {
  for (const Command& command : commands_) {
    if (command.usage.find(about) != std::string::npos) JsonLine("command", command.usage).add("help", command.help);
  }
  if (!about.empty()) return;
  JsonLine("command", "help [TEXT]").add("help", "the commands, or those with this text: help Camera");
  JsonLine("command", "quit").add("help", "shuts down and ends the program");
}
