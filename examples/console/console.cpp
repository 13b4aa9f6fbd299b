#include "console.h"

#include <algorithm>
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

void Console::add(const std::string& usage, const std::string& help, Action action) {
  commands_.push_back({usage, help, std::move(action)});
}

void Console::run(std::istream& input) {
  for (std::string line; std::getline(input, line) && line != "quit";) {
    if (line == "help") {
      printHelp();
    } else if (!line.empty()) {
      runLine(line);
    }
  }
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
  command->action(arguments);
}

void Console::printHelp() const {
  for (const Command& command : commands_) JsonLine("command", command.usage).add("help", command.help);
  JsonLine("command", "quit").add("help", "shuts down and ends the program");
}
