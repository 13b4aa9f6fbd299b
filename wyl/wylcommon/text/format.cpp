#include "wyl/wylcommon/text/format.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>

namespace rtcimp {

size_t SafeSnprintf(char* buffer, size_t size, const char* format, ...) {
  if (size == 0) return 0;
  va_list values;
  va_start(values, format);
  const int length = std::vsnprintf(buffer, size, format, values);
  va_end(values);
  if (length >= 0) return std::min<size_t>(length, size - 1);
  buffer[0] = '\0';  // A failed conversion leaves the buffer in any state.
  return 0;
}

std::string singleLine(std::string text) {
  const auto isControl = [](unsigned char byte) { return byte < ' ' || byte == 0x7f; };
  std::replace_if(text.begin(), text.end(), isControl, ' ');
  return text;
}

}  // namespace rtcimp
