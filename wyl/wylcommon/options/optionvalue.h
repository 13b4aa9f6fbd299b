#ifndef WYL_WYLCOMMON_OPTIONS_OPTIONVALUE_H_
#define WYL_WYLCOMMON_OPTIONS_OPTIONVALUE_H_

#include <cstdint>
#include <string>
#include <type_traits>
#include <variant>

#include "absl/strings/str_cat.h"

namespace rtcimp {

/// An option's value. Callers pass options through untyped pointers; the value held says what they point to.
using OptionValue = std::variant<bool, int32_t, float, std::string>;

/// The value at `source`, which points to the type that `model` holds.
inline OptionValue readLike(const OptionValue& model, const void* source) {
  return std::visit([source](const auto& held) -> OptionValue { return *static_cast<decltype(&held)>(source); }, model);
}

inline void copyTo(void* target, const OptionValue& value) {
  std::visit([target](const auto& held) { *static_cast<std::decay_t<decltype(held)>*>(target) = held; }, value);
}

/// As log lines show it.
inline std::string loggedText(const OptionValue& value) {
  return std::visit([](const auto& held) { return absl::StrCat(held); }, value);
}

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_OPTIONS_OPTIONVALUE_H_
