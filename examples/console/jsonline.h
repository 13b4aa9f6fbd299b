#ifndef EXAMPLES_CONSOLE_JSONLINE_H_
#define EXAMPLES_CONSOLE_JSONLINE_H_

#include <cstdint>
#include <string>
#include <string_view>

/// One line of output: a JSON object whose members stand in the order in which they were added. It is printed when the
/// statement that makes it ends, whole even when several threads print.
///
///   JsonLine("callback", "onInitResult").add("result", result);
class JsonLine {
 public:
  JsonLine(std::string_view key, std::string_view value) { add(key, value); }
  ~JsonLine();

  JsonLine(const JsonLine&) = delete;
  JsonLine& operator=(const JsonLine&) = delete;

  JsonLine& add(std::string_view key, std::string_view value);
  JsonLine& add(std::string_view key, const char* value) { return add(key, std::string_view(value)); }
  JsonLine& add(std::string_view key, int64_t value) { return addRaw(key, std::to_string(value)); }
  JsonLine& add(std::string_view key, int value) { return addRaw(key, std::to_string(value)); }
  JsonLine& add(std::string_view key, uint32_t value) { return addRaw(key, std::to_string(value)); }
  JsonLine& add(std::string_view key, bool value) { return addRaw(key, value ? "true" : "false"); }

  /// Only these lines go to standard output from here on; whatever else the process prints goes to standard error.
  static void ownStandardOutput();

 private:
  JsonLine& addRaw(std::string_view key, std::string_view json);

  std::string members_;
};

#endif  // EXAMPLES_CONSOLE_JSONLINE_H_
