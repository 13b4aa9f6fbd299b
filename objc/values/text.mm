#include "objc/values/text.h"

#import <Foundation/Foundation.h>

#include <algorithm>
#include <cstdint>

namespace values {
namespace {

/// How many bytes the character has that begins there; 0 for what is not UTF-8.
size_t characterAt(const std::string& text, size_t at) {
  const auto first = static_cast<uint8_t>(text[at]);
  if (first < 0x80) return 1;
  const size_t length = first < 0xc0 ? 0 : first < 0xe0 ? 2 : first < 0xf0 ? 3 : first < 0xf8 ? 4 : 0;
  if (length == 0 || text.size() - at < length) return 0;
  uint32_t code = first & (0x7f >> length);
  for (size_t i = 1; i < length; ++i) {
    const auto next = static_cast<uint8_t>(text[at + i]);
    if ((next & 0xc0) != 0x80) return 0;
    code = code << 6 | (next & 0x3f);
  }
  constexpr uint32_t kFirstOfLength[] = {0, 0, 0x80, 0x800, 0x10000};
  const bool isHalf = code >= 0xd800 && code < 0xe000;
  return code < kFirstOfLength[length] || code > 0x10ffff || isHalf ? 0 : length;
}

std::string repaired(std::string text) {
  for (size_t at = 0; at < text.size();) {
    const size_t length = characterAt(text, at);
    if (length == 0) text[at] = '?';
    at += std::max<size_t>(length, 1);
  }
  return text;
}

/// Nil for what is not UTF-8.
NSString* parsed(const std::string& text) {
  return [[[NSString alloc] initWithBytes:text.data() length:text.size() encoding:NSUTF8StringEncoding] autorelease];
}

}  // namespace

NSString* toObjC(const std::string& text) {
  NSString* const result = parsed(text);
  return result ? result : parsed(repaired(text));
}

std::string toCpp(NSString* text) {
  NSData* const bytes = [text dataUsingEncoding:NSUTF8StringEncoding allowLossyConversion:YES];
  return std::string(static_cast<const char*>([bytes bytes]), [bytes length]);
}

}  // namespace values
