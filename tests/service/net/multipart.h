#ifndef TESTS_SERVICE_NET_MULTIPART_H_
#define TESTS_SERVICE_NET_MULTIPART_H_

#include <map>
#include <string>
#include <string_view>

namespace wyltest {

/// A field of a form that came as "multipart/form-data".
struct FormField {
  std::string fileName;  ///< Empty for a plain value.
  std::string content;
};

/// The fields by name; none when the bytes are no such form.
std::map<std::string, FormField> readForm(std::string_view contentType, std::string_view body);

}  // namespace wyltest

#endif  // TESTS_SERVICE_NET_MULTIPART_H_
