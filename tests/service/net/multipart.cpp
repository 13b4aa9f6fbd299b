/*
 * Splits a form at its boundary, going from delimiter to delimiter; between two of them stand
 * header lines, an empty line and the content. A form counts only as a whole: if a part is broken
 * or the closing delimiter is missing, the fields read before are dropped too.
 */
#include "tests/service/net/multipart.h"

namespace wyltest {
namespace {

constexpr std::string_view kBoundary = "boundary=";

/// The value in quotes that follows `;name=`, with or without a blank.
std::string parameter(std::string_view head, const std::string& name) {
  // The separator belongs to the mark, as "name" would otherwise be found within "filename".
  for (const char* const separator : {";", "; "}) {
    const std::string mark = separator + name + "=\"";
    const size_t found = head.find(mark);
    if (found == std::string_view::npos) continue;
    const std::string_view value = head.substr(found + mark.size());
    return std::string(value.substr(0, value.find('"')));
  }
  return "";
}

}  // namespace

std::map<std::string, FormField> readForm(std::string_view contentType, std::string_view body) {
  const size_t boundary = contentType.find(kBoundary);
  if (!contentType.starts_with("multipart/form-data") || boundary == std::string_view::npos) return {};
  const std::string delimiter = "\r\n--" + std::string(contentType.substr(boundary + kBoundary.size()));

  // Lets a delimiter at the very start of the body be found like the others.
  const std::string form = "\r\n" + std::string(body);
  std::map<std::string, FormField> fields;
  size_t start = form.find(delimiter);
  while (start != std::string::npos && form.compare(start + delimiter.size(), 2, "--") != 0) {
    const size_t head = start + delimiter.size();
    const size_t content = form.find("\r\n\r\n", head);
    start = form.find(delimiter, head);
    // Also true without an empty line, when `content` is `npos`.
    if (start == std::string::npos || content >= start) return {};
    const std::string_view lines = std::string_view(form).substr(head, content - head);
    // With `content` at 50 and the next delimiter at 60, this takes six bytes from 54. A repeated
    // name replaces the earlier field.
    fields[parameter(lines, "name")] = {parameter(lines, "filename"), form.substr(content + 4, start - content - 4)};
  }
  return start == std::string::npos ? std::map<std::string, FormField>() : fields;
}

}  // namespace wyltest
