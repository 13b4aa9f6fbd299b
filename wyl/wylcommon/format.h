#ifndef WYL_WYLCOMMON_FORMAT_H_
#define WYL_WYLCOMMON_FORMAT_H_

#include <cstddef>

namespace rtcimp {

/// Formats like `snprintf`, but answers how many characters `buffer` holds: a text that does not fit is cut.
size_t SafeSnprintf(char* buffer, size_t size, const char* format, ...) __attribute__((format(printf, 3, 4)));

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_FORMAT_H_
