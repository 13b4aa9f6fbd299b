#ifndef WYL_WYLCOMMON_OPTIONS_OPTIONTEXT_H_
#define WYL_WYLCOMMON_OPTIONS_OPTIONTEXT_H_

#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "wyl/wylcommon/options/optionvalue.h"

namespace rtcimp {

/// Words that stand for numbers. The first one is the usual value, for a text that is none of them.
using OptionWords = std::vector<std::pair<const char*, int32_t>>;

/// With so many digits behind the point, which is one in every language.
std::string withDigits(float number, int digits);

/// What an option may be, and how it is written as text: by words, or in the plain form of its type ("true", "7",
/// "1.5").
struct OptionForm {
  OptionValue parse(const std::string& text) const;
  std::string format(const OptionValue& value) const;
  bool accepts(const OptionValue& value) const { return !minimum || (*minimum <= value && value <= *maximum); }

  OptionValue type;
  const OptionWords* words = nullptr;
  std::optional<OptionValue> minimum{}, maximum{};
};

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_OPTIONS_OPTIONTEXT_H_
