#ifndef WYL_WYLCOMMON_TEXT_ENUMTEXT_H_
#define WYL_WYLCOMMON_TEXT_ENUMTEXT_H_

#include <cstddef>
#include <string>

namespace rtcimp {

/// The text of an enum whose values count up from 0; `other` for a value outside.
template <typename Enum, size_t count>
std::string enumText(Enum value, const char* const (&texts)[count], const char* other) {
  const auto index = static_cast<size_t>(value);
  return index < count ? texts[index] : other;
}

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_TEXT_ENUMTEXT_H_
