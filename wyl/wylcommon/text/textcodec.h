#ifndef WYL_WYLCOMMON_TEXT_TEXTCODEC_H_
#define WYL_WYLCOMMON_TEXT_TEXTCODEC_H_

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

/// Texts in the forms that they take in URLs, file names, HTML, XML and hex.
///
/// A coder fills a caller's buffer. It writes only what fits whole, an escape or a character at a time, ends it with a
/// NUL and answers the length without that. With a null buffer it answers a size that is enough. `s_transform` asks and
/// fills:
///
///   s_transform("a b&c", url_encode)     gives "a%20b%26c"
///   s_transform("50%", escape, "", '%')  gives "50%25"
namespace rtcbase {

template <typename... Options>
using Coder = size_t(char* buffer, size_t size, const char* source, size_t length, Options... options);

/// Puts at most `maxlen` bytes of the result into `value` and answers their number.
template <typename... Options>
size_t transform(std::string& value, size_t maxlen, std::string_view source, Coder<Options...>* coder,
                 std::type_identity_t<Options>... options) {
  std::string result(maxlen + 1, '\0');
  result.resize(coder(result.data(), result.size(), source.data(), source.size(), options...));
  value = std::move(result);
  return value.size();
}

template <typename... Options>
std::string s_transform(std::string_view source, Coder<Options...>* coder, std::type_identity_t<Options>... options) {
  std::string result;
  transform(result, coder(nullptr, 0, source.data(), source.size(), options...), source, coder, options...);
  return result;
}

/// The character, or "_" in place of one that is not safe in the file names of every system.
char filename_safe_char(char character);

size_t url_encode(char* buffer, size_t size, const char* source, size_t length);
size_t url_decode(char* buffer, size_t size, const char* source, size_t length);

std::string to_hex_string(std::string_view bytes);

/// Writes all bytes or none, and no NUL behind them. 0 for any text that is not hex throughout.
size_t from_hex(char* buffer, size_t size, const char* hex, size_t length);

// For programs beside the kit, which calls none of these itself.

/// The marker, NULs and the `unsafe` characters become the marker and two hex digits.
size_t escape(char* buffer, size_t size, const char* source, size_t length, const char* unsafe, char marker);
size_t unescape(char* buffer, size_t size, const char* source, size_t length, char marker);

/// The same characters get the marker in front of them.
size_t prefix_escape(char* buffer, size_t size, const char* source, size_t length, const char* unsafe, char marker);
size_t prefix_unescape(char* buffer, size_t size, const char* source, size_t length, char marker);

/// What is unsafe in a file name, for `escape`.
const char* EscapeCharset();

/// Beyond ASCII, HTML gets numeric references and XML the characters themselves.
size_t html_entity_encode(char* buffer, size_t size, const char* source, size_t length);
size_t xml_entity_encode(char* buffer, size_t size, const char* source, size_t length);

/// The result ends before the first "&" that begins neither a numeric reference nor one of XML's five entities.
size_t xml_entity_decode(char* buffer, size_t size, const char* source, size_t length);
size_t html_entity_decode(char* buffer, size_t size, const char* source, size_t length);

/// Hex coders write all or nothing. A NUL as delimiter stands for none.
size_t to_hex(char* buffer, size_t size, const char* bytes, size_t length);
size_t to_hex_delimited(char* buffer, size_t size, const char* bytes, size_t length, char delimiter);
std::string to_hex_string_delimited(std::string_view bytes, char delimiter);
size_t from_hex_delimited(char* buffer, size_t size, const char* hex, size_t length, char delimiter);

/// "!" for a value above 15.
char hex_digit(unsigned value);
bool hex_digit_value(char digit, uint8_t& value);

/// How many bytes the first character takes; 0 when they are not UTF-8.
size_t utf8_decode(const char* source, size_t length, uint32_t& codePoint);

/// Writes no NUL. 0 when the character does not fit or there is none with that number.
size_t utf8_encode(char* buffer, size_t size, uint32_t codePoint);

}  // namespace rtcbase

#endif  // WYL_WYLCOMMON_TEXT_TEXTCODEC_H_
