#ifndef EXAMPLES_CONSOLE_CONSOLE_H_
#define EXAMPLES_CONSOLE_CONSOLE_H_

#include <functional>
#include <iosfwd>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

/// Thrown by commands that were given something else.
struct NoNumber {};

/// An argument that is a number; 0 for one that was not given. Throws `NoNumber`.
int number(const std::string& argument);

/// Reads commands, one a line, and runs them.
class Console {
 public:
  /// The words behind a command's name. An optional one that was not given is empty.
  using Arguments = std::vector<std::string>;
  using Action = std::function<void(const Arguments&)>;

  /// `usage` is the name with its arguments, the optional ones in brackets: "join ROOM [PASSWORD]". The last argument
  /// takes the rest of the line. When `action` throws `NoNumber`, the answer is its usage.
  void add(const std::string& usage, const std::string& help, Action action);

  /// Runs this once a second from now on, in place of what did so before, and never at the same time as a command. Null
  /// ends it. To be called by commands.
  void everySecond(std::function<void()> action);

  /// Until "quit" or the end of the input.
  void run(std::istream& input);

 private:
  struct Command {
    std::string usage;
    std::string help;
    Action action;
  };

  void runLine(const std::string& line) const;
  void printHelp(const std::string& about) const;

  std::vector<Command> commands_;

  std::mutex running_;  // Held by whatever runs.
  std::function<void()> everySecond_;
  std::jthread clock_;
};

#endif  // EXAMPLES_CONSOLE_CONSOLE_H_
