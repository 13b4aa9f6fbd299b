#include "wyl/wylcommon/options/optiontext.h"

#include <algorithm>
#include <charconv>
#include <iterator>

#include "absl/strings/match.h"

namespace rtcimp {
namespace {

/// The number that the text begins with, or 0.
template <typename Number>
Number numberIn(const std::string& text) {
  Number number{};
  const char* const start = text.data() + std::min(text.find_first_not_of(" \t+"), text.size());
  std::from_chars(start, text.data() + text.size(), number);
  return number;
}

}  // namespace

std::string withDigits(float number, int digits) {
  char text[64];  // The largest one has 39 before its point.
  return {text, std::to_chars(text, std::end(text), number, std::chars_format::fixed, digits).ptr};
}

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
      return numberIn<int32_t>(text);
    case 2:
      return numberIn<float>(text);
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
  if (const float* number = std::get_if<float>(&value)) return withDigits(*number, 6);
  return loggedText(value);
}

}  // namespace rtcimp
