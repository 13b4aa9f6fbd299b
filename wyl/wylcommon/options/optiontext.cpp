#include "wyl/wylcommon/options/optiontext.h"

#include <algorithm>
#include <cstdlib>

#include "absl/strings/match.h"

namespace rtcimp {

OptionValue OptionForm::parse(const std::string& text) const {
  if (words) {
    const auto word = std::find_if(words->begin(), words->end(),
                                   [&](const auto& known) { return absl::EqualsIgnoreCase(known.first, text); });
    return (word == words->end() ? words->front() : *word).second;
  }
  switch (type.index()) {
    case 0:
      return text == "true";
    case 1:
      return std::atoi(text.c_str());
    case 2:
      return static_cast<float>(std::atof(text.c_str()));
    default:
      return text;
  }
}

std::string OptionForm::format(const OptionValue& value) const {
  if (words) {
    const auto word = std::find_if(words->begin(), words->end(),
                                   [&](const auto& known) { return OptionValue(known.second) == value; });
    return word == words->end() ? "" : word->first;
  }
  if (const bool* flag = std::get_if<bool>(&value)) return *flag ? "true" : "false";
  if (const float* number = std::get_if<float>(&value)) return std::to_string(*number);
  return loggedText(value);
}

}  // namespace rtcimp
