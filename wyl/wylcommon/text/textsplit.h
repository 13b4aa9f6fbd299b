#ifndef WYL_WYLCOMMON_TEXT_TEXTSPLIT_H_
#define WYL_WYLCOMMON_TEXT_TEXTSPLIT_H_

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace rtcbase {

/// The functions that fill `fields` answer how many it holds then.

/// Only the fields that are not empty.
size_t split_tokens(std::string_view text, char delimiter, std::vector<std::string>& fields);

// For programs beside the kit, which calls none of these itself.

/// Every field, empty ones included: one more than there are delimiters.
size_t split_fields(std::string_view text, char delimiter, std::vector<std::string>& fields);

/// As `split_tokens`, behind what `fields` has.
size_t split_tokens_append(std::string_view text, char delimiter, std::vector<std::string>& fields);

/// As `split_tokens`, but what stands between a `start` and an `end` mark is one field.
size_t split_tokens_marked(std::string_view text, char delimiter, char start, char end,
                           std::vector<std::string>& fields);

/// Takes the text before the first delimiter; `rest` begins after that delimiter and those directly behind it. Without
/// a delimiter it answers false and leaves both alone.
bool split_first(std::string_view text, char delimiter, std::string& token, std::string& rest);

}  // namespace rtcbase

#endif  // WYL_WYLCOMMON_TEXT_TEXTSPLIT_H_
