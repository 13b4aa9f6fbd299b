#ifndef WYL_WYLCOMMON_VALUES_LONGESTSIDE_H_
#define WYL_WYLCOMMON_VALUES_LONGESTSIDE_H_

namespace rtcimp {

/// Of a picture that the application feeds or shows: more than any camera or screen has, and little enough for every
/// calculation with bytes.
inline constexpr int kLongestSide = 16384;

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_VALUES_LONGESTSIDE_H_
