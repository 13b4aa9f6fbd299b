#ifndef EXAMPLES_CONSOLE_JSONLINE_H_
#define EXAMPLES_CONSOLE_JSONLINE_H_

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

/// A JSON object whose members stand in the order in which they were added.
class JsonObject {
 public:
  JsonObject& add(std::string_view key, std::string_view value);
  JsonObject& add(std::string_view key, const std::string& value) { return add(key, std::string_view(value)); }
  JsonObject& add(std::string_view key, const char* value) { return add(key, std::string_view(value)); }
  JsonObject& add(std::string_view key, int64_t value) { return addRaw(key, std::to_string(value)); }
  JsonObject& add(std::string_view key, int value) { return addRaw(key, std::to_string(value)); }
  JsonObject& add(std::string_view key, uint32_t value) { return addRaw(key, std::to_string(value)); }
  JsonObject& add(std::string_view key, bool value) { return addRaw(key, value ? "true" : "false"); }
  JsonObject& add(std::string_view key, const std::vector<JsonObject>& list);
  JsonObject& addMembersOf(const JsonObject& other);

  std::string text() const { return "{" + members_ + "}"; }

 private:
  JsonObject& addRaw(std::string_view key, std::string_view json);

  std::string members_;
};

/// One line of output, printed when the statement that makes it ends, whole even when several threads print.
///
///   JsonLine("callback", "onInitResult").add("result", result);
class JsonLine : public JsonObject {
 public:
  JsonLine(std::string_view key, std::string_view value) { add(key, value); }
  ~JsonLine();

  JsonLine(const JsonLine&) = delete;
  JsonLine& operator=(const JsonLine&) = delete;

  /// Only these lines go to standard output from here on; whatever else the process prints goes to standard error.
  static void ownStandardOutput();
};

#endif  // EXAMPLES_CONSOLE_JSONLINE_H_
