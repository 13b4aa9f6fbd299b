#include "wyl/wylcommon/text/textcodec.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <system_error>

#include "rtc_base/string_encode.h"

namespace rtcbase {
namespace {

constexpr struct {
  char character;
  std::string_view name;
} kEntities[] = {{'"', "quot"}, {'&', "amp"}, {'\'', "apos"}, {'<', "lt"}, {'>', "gt"}};

/// Runs a coder: `next` takes the next piece off the source and gives back what is written for it, or nothing to end
/// there. A byte of the source becomes `growth` bytes at most.
template <typename Next>
size_t code(char* buffer, size_t size, std::string_view source, size_t growth, Next next) {
  if (!buffer) return growth * source.size() + 1;
  if (size == 0) return 0;
  size_t written = 0;
  while (!source.empty()) {
    const std::string step = next(source);
    if (step.empty() || step.size() >= size - written) break;
    written += step.copy(buffer + written, step.size());
  }
  buffer[written] = '\0';
  return written;
}

char take(std::string_view& source) {
  const char first = source.front();
  source.remove_prefix(1);
  return first;
}

bool isAscii(char c) { return static_cast<uint8_t>(c) < 0x80; }

bool isUnsafeIn(std::string_view unsafe, char marker, char c) {
  return c == marker || c == '\0' || unsafe.find(c) != std::string_view::npos;
}

bool isUnsafeInUrl(char c) {
  constexpr std::string_view kPunctuation = "\"#$%&+,/:;<=>?@[\\]^`{|}";
  return isAscii(c) && (c <= ' ' || c == 0x7f || kPunctuation.find(c) != std::string_view::npos);
}

std::string escaped(char c, char marker) {
  const auto byte = static_cast<uint8_t>(c);
  return {marker, hex_digit(byte >> 4), hex_digit(byte & 0xf)};
}

std::string takeUnescaped(std::string_view& source, char marker) {
  uint8_t high = 0, low = 0;
  const bool isEscape =
      source.size() > 2 && source[0] == marker && hex_digit_value(source[1], high) && hex_digit_value(source[2], low);
  if (!isEscape) return {take(source)};
  source.remove_prefix(3);
  return {static_cast<char>(high << 4 | low)};
}

std::string entityOf(char c) {
  for (const auto& entity : kEntities) {
    if (entity.character == c) return "&" + std::string(entity.name) + ";";
  }
  return {c};
}

std::string numericReference(uint32_t codePoint) { return "&#" + std::to_string(codePoint) + ";"; }

/// The character of an entity's name or number; nothing for an unknown one.
std::string characterOf(std::string_view entity) {
  for (const auto& known : kEntities) {
    if (known.name == entity) return {known.character};
  }
  if (!entity.starts_with('#')) return {};
  const bool isHex = entity.starts_with("#x");
  const char* const end = entity.data() + entity.size();
  uint32_t codePoint = 0;
  const auto number = std::from_chars(entity.data() + (isHex ? 2 : 1), end, codePoint, isHex ? 16 : 10);
  if (number.ec != std::errc() || number.ptr != end) return {};
  char character[4];
  return {character, utf8_encode(character, sizeof(character), codePoint)};
}

}  // namespace

size_t escape(char* buffer, size_t size, const char* source, size_t length, const char* unsafe, char marker) {
  return code(buffer, size, {source, length}, 3, [=](std::string_view& rest) {
    const char c = take(rest);
    return isUnsafeIn(unsafe, marker, c) ? escaped(c, marker) : std::string{c};
  });
}

size_t unescape(char* buffer, size_t size, const char* source, size_t length, char marker) {
  return code(buffer, size, {source, length}, 1, [=](std::string_view& rest) { return takeUnescaped(rest, marker); });
}

size_t prefix_escape(char* buffer, size_t size, const char* source, size_t length, const char* unsafe, char marker) {
  return code(buffer, size, {source, length}, 2, [=](std::string_view& rest) {
    const char c = take(rest);
    return isUnsafeIn(unsafe, marker, c) ? std::string{marker, c} : std::string{c};
  });
}

size_t prefix_unescape(char* buffer, size_t size, const char* source, size_t length, char marker) {
  return code(buffer, size, {source, length}, 1, [=](std::string_view& rest) {
    const char c = take(rest);
    return std::string{c == marker && !rest.empty() ? take(rest) : c};
  });
}

const char* EscapeCharset() { return "/"; }

char filename_safe_char(char character) {
  constexpr std::string_view kRefused = "\"*/:<>?\\|";
  const bool isSafe = isAscii(character) && character >= ' ' && kRefused.find(character) == std::string_view::npos;
  return isSafe ? character : '_';
}

size_t url_encode(char* buffer, size_t size, const char* source, size_t length) {
  return code(buffer, size, {source, length}, 3, [](std::string_view& rest) {
    const char c = take(rest);
    return isUnsafeInUrl(c) ? escaped(c, '%') : std::string{c};
  });
}

size_t url_decode(char* buffer, size_t size, const char* source, size_t length) {
  return code(buffer, size, {source, length}, 1, [](std::string_view& rest) {
    if (rest.front() != '+') return takeUnescaped(rest, '%');
    take(rest);
    return std::string(" ");
  });
}

size_t html_entity_encode(char* buffer, size_t size, const char* source, size_t length) {
  return code(buffer, size, {source, length}, 6, [](std::string_view& rest) {
    if (isAscii(rest.front()) && rest.front() != '\'') return entityOf(take(rest));  // HTML 4 knows no "&apos;".
    uint32_t codePoint = static_cast<uint8_t>(rest.front());
    rest.remove_prefix(std::max<size_t>(1, utf8_decode(rest.data(), rest.size(), codePoint)));
    return numericReference(codePoint);
  });
}

size_t xml_entity_encode(char* buffer, size_t size, const char* source, size_t length) {
  return code(buffer, size, {source, length}, 6, [](std::string_view& rest) { return entityOf(take(rest)); });
}

size_t xml_entity_decode(char* buffer, size_t size, const char* source, size_t length) {
  return code(buffer, size, {source, length}, 1, [](std::string_view& rest) {
    if (rest.front() != '&') return std::string{take(rest)};
    const size_t end = rest.find(';');
    if (end == std::string_view::npos) return std::string();
    const std::string_view entity = rest.substr(1, end - 1);
    rest.remove_prefix(end + 1);
    return characterOf(entity);
  });
}

size_t html_entity_decode(char* buffer, size_t size, const char* source, size_t length) {
  return xml_entity_decode(buffer, size, source, length);
}

size_t to_hex(char* buffer, size_t size, const char* bytes, size_t length) {
  return to_hex_delimited(buffer, size, bytes, length, '\0');
}

size_t to_hex_delimited(char* buffer, size_t size, const char* bytes, size_t length, char delimiter) {
  if (!buffer) return (delimiter ? 3 : 2) * length + 1;
  const std::string text = to_hex_string_delimited({bytes, length}, delimiter);
  if (text.size() >= size) return 0;
  buffer[text.copy(buffer, size)] = '\0';
  return text.size();
}

std::string to_hex_string(std::string_view bytes) { return to_hex_string_delimited(bytes, '\0'); }

std::string to_hex_string_delimited(std::string_view bytes, char delimiter) {
  return rtc::hex_encode_with_delimiter({bytes.data(), bytes.size()}, delimiter);
}

size_t from_hex(char* buffer, size_t size, const char* hex, size_t length) {
  return from_hex_delimited(buffer, size, hex, length, '\0');
}

size_t from_hex_delimited(char* buffer, size_t size, const char* hex, size_t length, char delimiter) {
  if (!buffer) return length / 2;
  return rtc::hex_decode_with_delimiter({buffer, size}, {hex, length}, delimiter);
}

char hex_digit(unsigned value) { return value < 16 ? "0123456789abcdef"[value] : '!'; }

bool hex_digit_value(char digit, uint8_t& value) {
  return std::from_chars(&digit, &digit + 1, value, 16).ec == std::errc();
}

size_t utf8_decode(const char* source, size_t length, uint32_t& codePoint) {
  if (length == 0) return 0;
  const auto lead = static_cast<uint8_t>(source[0]);
  const int ones = std::countl_one(lead);  // As many as the sequence has bytes; none for ASCII.
  const size_t count = std::max(ones, 1);
  if (ones == 1 || ones > 4 || count > length) return 0;

  uint32_t bits = lead & (0x7f >> ones);
  for (size_t i = 1; i < count; ++i) {
    if ((source[i] & 0xc0) != 0x80) return 0;
    bits = bits << 6 | (source[i] & 0x3f);
  }
  codePoint = bits;
  return count;
}

size_t utf8_encode(char* buffer, size_t size, uint32_t codePoint) {
  if (codePoint > 0x1fffff) return 0;
  const size_t count = codePoint < 0x80 ? 1 : codePoint < 0x800 ? 2 : codePoint < 0x10000 ? 3 : 4;
  if (!buffer) return count;
  if (count > size) return 0;
  for (size_t i = count - 1; i > 0; --i, codePoint >>= 6) buffer[i] = static_cast<char>(0x80 | (codePoint & 0x3f));
  constexpr uint8_t kLeads[] = {0, 0xc0, 0xe0, 0xf0};
  buffer[0] = static_cast<char>(kLeads[count - 1] | codePoint);
  return count;
}

}  // namespace rtcbase
