#include "objc/values/text.h"

#import <Foundation/Foundation.h>

#include <algorithm>
#include <cstdint>

namespace values {
namespace {

/// The character that begins there, and how many bytes it has; none for what is not UTF-8.
struct Character {
  uint32_t code = 0;
  size_t length = 0;
};

Character characterAt(const std::string& text, size_t at) {
  const auto first = static_cast<uint8_t>(text[at]);
  if (first < 0x80) return {first, 1};
  const size_t length = first < 0xc0 ? 0 : first < 0xe0 ? 2 : first < 0xf0 ? 3 : first < 0xf8 ? 4 : 0;
  if (length == 0 || text.size() - at < length) return {};
  uint32_t code = first & (0x7f >> length);
  for (size_t i = 1; i < length; ++i) {
    const auto next = static_cast<uint8_t>(text[at + i]);
    if ((next & 0xc0) != 0x80) return {};
    code = code << 6 | (next & 0x3f);
  }
  constexpr uint32_t kFirstOfLength[] = {0, 0, 0x80, 0x800, 0x10000};
  const bool isSurrogate = code >= 0xd800 && code < 0xe000;
  if (code < kFirstOfLength[length] || code > 0x10ffff || isSurrogate) return {};
  return {code, length};
}

NSString* repaired(const std::string& text) {
  std::u16string result;
  for (size_t at = 0; at < text.size();) {
    const Character character = characterAt(text, at);
    if (character.length == 0) {
      result += u'?';
    } else if (character.code < 0x10000) {
      result += static_cast<char16_t>(character.code);
    } else {
      result += static_cast<char16_t>(0xd7c0 + (character.code >> 10));
      result += static_cast<char16_t>(0xdc00 + (character.code & 0x3ff));
    }
    at += std::max<size_t>(character.length, 1);
  }
  return [NSString stringWithCharacters:reinterpret_cast<const unichar*>(result.data()) length:result.size()];
}

}  // namespace

NSString* toObjC(const std::string& text) {
  NSString* const parsed = [[NSString alloc] initWithBytes:text.data()
                                                    length:text.size()
                                                  encoding:NSUTF8StringEncoding];
  return parsed ? [parsed autorelease] : repaired(text);
}

std::string toCpp(NSString* text) {
  NSData* const bytes = [text dataUsingEncoding:NSUTF8StringEncoding allowLossyConversion:YES];
  return std::string(static_cast<const char*>([bytes bytes]), [bytes length]);
}

}  // namespace values
