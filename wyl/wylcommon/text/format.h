#ifndef WYL_WYLCOMMON_TEXT_FORMAT_H_
#define WYL_WYLCOMMON_TEXT_FORMAT_H_

#include <cstddef>
#include <string>

namespace rtcimp {

/// Formats like `snprintf`, but answers how many characters `buffer` holds: a text that does not fit is cut.
size_t SafeSnprintf(char* buffer, size_t size, const char* format, ...) __attribute__((format(printf, 3, 4)));

/// A text from outside as log lines may show it: without the line breaks that would make it look like several lines.
std::string singleLine(std::string text);

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_TEXT_FORMAT_H_
