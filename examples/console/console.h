#ifndef EXAMPLES_CONSOLE_CONSOLE_H_
#define EXAMPLES_CONSOLE_CONSOLE_H_

#include <functional>
#include <iosfwd>
#include <string>
#include <vector>

/// Reads commands, one a line, and runs them.
class Console {
 public:
  /// The words behind a command's name. An optional one that was not given is empty.
  using Arguments = std::vector<std::string>;
  using Action = std::function<void(const Arguments&)>;

  /// `usage` is the name with its arguments, the optional ones in brackets: "join ROOM [PASSWORD]". The last argument
  /// takes the rest of the line.
  void add(const std::string& usage, const std::string& help, Action action);

  /// Until "quit" or the end of the input.
  void run(std::istream& input);

 private:
  struct Command {
    std::string usage;
    std::string help;
    Action action;
  };

  void runLine(const std::string& line) const;
  void printHelp() const;

  std::vector<Command> commands_;
};

#endif  // EXAMPLES_CONSOLE_CONSOLE_H_
