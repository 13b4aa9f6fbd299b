/*
 * Builds JSON as text and writes it a line at a time. Values reach `addRaw` as finished JSON; it
 * quotes the key and sets the commas. A JsonLine writes itself in its destructor, to a stream that
 * `ownStandardOutput` can separate from the rest of the process's output.
 */
#include "jsonline.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>

namespace {

// Not guarded by a lock, so `ownStandardOutput` belongs before other threads print.
std::FILE* output = stdout;

/// The length of the character that the text begins with; 0 when that is no UTF-8.
size_t characterAt(std::string_view text) {
  // Reads 0 past the end, which is no continuation byte, so a character cut off by the end fails
  // the loop below.
  const auto byte = [&](size_t i) { return i < text.size() ? static_cast<unsigned char>(text[i]) : 0u; };
  const unsigned first = byte(0);
  if (first < 0x80) return 1;
  const size_t length = first >= 0xf0 ? 4 : first >= 0xe0 ? 3 : 2;
  for (size_t i = 1; i < length; ++i) {
    if (byte(i) >> 6 != 2) return 0;
  }
  // The first two bytes decide: c3 a9 gives 0xc3a9 and passes, while c0 80 gives 0xc080 and is
  // refused. A stray continuation byte falls below 0xc280 too.
  const unsigned start = first << 8 | byte(1);  // Beyond these are longer forms, surrogates, and what is no character.
  const bool isValid = (start >= 0xc280 && start < 0xe000) || (start >= 0xe0a0 && start < 0xeda0) ||
                       (start >= 0xee80 && start < 0xf000) || (start >= 0xf090 && start < 0xf490);
  return isValid ? length : 0;
}

std::string quoted(std::string_view text) {
  std::string json = "\"";
  while (!text.empty()) {
    const size_t length = characterAt(text);
    const std::string_view character = text.substr(0, std::max<size_t>(length, 1));
    if (length == 0) {
      json += "\\ufffd";
    } else if (character == "\"" || character == "\\") {
      json.append("\\").append(character);
    } else if (static_cast<unsigned char>(character[0]) < 0x20) {
      char escaped[8];
      std::snprintf(escaped, sizeof(escaped), "\\u%04x", character[0]);
      json += escaped;
    } else {
      json += character;
    }
    text.remove_prefix(character.size());
  }
  return json + "\"";
}

}  // namespace

JsonLine::~JsonLine() {
  // The newline is part of the one write, which locks the stream, so no other thread's line gets
  // between. Flushing lets a reader at a pipe see the line at once.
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
  // The copy is made first, because it alone still leads to the original output once descriptor 1
  // points to standard error.
  output = fdopen(dup(STDOUT_FILENO), "w");
  dup2(STDERR_FILENO, STDOUT_FILENO);
}
