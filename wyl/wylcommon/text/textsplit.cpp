#include "wyl/wylcommon/text/textsplit.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace rtcbase {

size_t split_fields(std::string_view text, char delimiter, std::vector<std::string>& fields) {
  fields.clear();
  while (true) {
    const size_t end = text.find(delimiter);
    fields.emplace_back(text.substr(0, end));
    if (end == std::string_view::npos) return fields.size();
    text.remove_prefix(end + 1);
  }
}

size_t split_tokens(std::string_view text, char delimiter, std::vector<std::string>& fields) {
  split_fields(text, delimiter, fields);
  std::erase(fields, "");
  return fields.size();
}

size_t split_tokens_append(std::string_view text, char delimiter, std::vector<std::string>& fields) {
  std::vector<std::string> tokens;
  split_tokens(text, delimiter, tokens);
  std::move(tokens.begin(), tokens.end(), std::back_inserter(fields));
  return fields.size();
}

size_t split_tokens_marked(std::string_view text, char delimiter, char start, char end,
                           std::vector<std::string>& fields) {
  fields.clear();
  while (true) {
    const size_t open = text.find(start);
    const size_t close = open == std::string_view::npos ? open : text.find(end, open + 1);
    if (close == std::string_view::npos) return split_tokens_append(text, delimiter, fields);
    split_tokens_append(text.substr(0, open), delimiter, fields);
    fields.emplace_back(text.substr(open + 1, close - open - 1));
    text.remove_prefix(close + 1);
  }
}

bool split_first(std::string_view text, char delimiter, std::string& token, std::string& rest) {
  const size_t end = text.find(delimiter);
  if (end == std::string_view::npos) return false;
  const size_t next = std::min(text.find_first_not_of(delimiter, end), text.size());
  std::string remaining(text.substr(next));  // `text` may be one of the results.
  token = text.substr(0, end);
  rest = std::move(remaining);
  return true;
}

}  // namespace rtcbase
