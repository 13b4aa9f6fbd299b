#include "jsonline.h"

#include <unistd.h>

#include <cstdio>

namespace {

std::FILE* output = stdout;

std::string quoted(std::string_view text) {
  std::string json = "\"";
  for (const char c : text) {
    if (c == '"' || c == '\\') {
      json += '\\';
      json += c;
    } else if (static_cast<unsigned char>(c) < 0x20) {
      char escaped[8];
      std::snprintf(escaped, sizeof(escaped), "\\u%04x", c);
      json += escaped;
    } else {
      json += c;
    }
  }
  return json + "\"";
}

}  // namespace

JsonLine::~JsonLine() {
  const std::string line = text() + "\n";
  std::fwrite(line.data(), 1, line.size(), output);
  std::fflush(output);
}

JsonObject& JsonObject::add(std::string_view key, std::string_view value) { return addRaw(key, quoted(value)); }

JsonObject& JsonObject::add(std::string_view key, const std::vector<JsonObject>& list) {
  std::string json;
  for (const JsonObject& object : list) json += (json.empty() ? "[" : ",") + object.text();
  return addRaw(key, json.empty() ? "[]" : json + "]");
}

JsonObject& JsonObject::addMembersOf(const JsonObject& other) {
  if (!members_.empty() && !other.members_.empty()) members_ += ",";
  members_ += other.members_;
  return *this;
}

JsonObject& JsonObject::addRaw(std::string_view key, std::string_view json) {
  if (!members_.empty()) members_ += ",";
  members_.append(quoted(key)).append(":").append(json);
  return *this;
}

void JsonLine::ownStandardOutput() {
  output = fdopen(dup(STDOUT_FILENO), "w");
  dup2(STDERR_FILENO, STDOUT_FILENO);
}
