#ifndef TESTS_CONSOLE_CONSOLEPROCESS_H_
#define TESTS_CONSOLE_CONSOLEPROCESS_H_

#include <string>
#include <vector>

namespace wyltest {

/// A wylconsole in a process of its own, driven as from a shell.
class ConsoleProcess {
 public:
  ConsoleProcess(const std::string& serviceUrl, const std::string& userId);
  ~ConsoleProcess();

  ConsoleProcess(const ConsoleProcess&) = delete;
  ConsoleProcess& operator=(const ConsoleProcess&) = delete;

  void type(const std::string& command);

  /// Waits for a line that has all these texts in this order, and throws when none comes. Each line is seen once.
  std::string sees(const std::vector<std::string>& texts);

  /// Ends it, and returns its exit status.
  int quit();

  /// Ends it without a word.
  void kill();

 private:
  void readMore();

  std::string name_;
  int process_ = 0;
  int input_ = -1;
  int output_ = -1;
  std::string unread_;  // Of a line that is not complete.
  std::vector<std::string> lines_;
};

}  // namespace wyltest

#endif  // TESTS_CONSOLE_CONSOLEPROCESS_H_
