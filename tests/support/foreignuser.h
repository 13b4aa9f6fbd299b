#ifndef TESTS_SUPPORT_FOREIGNUSER_H_
#define TESTS_SUPPORT_FOREIGNUSER_H_

#include <clocale>
#include <cstdlib>
#include <stdexcept>
#include <string>

#include "tests/support/environment.h"
#include "tests/support/folder.h"

namespace wyltest {

/// The application speaks its user's language while this lives, as toolkits arrange it: "de_DE" writes one and a half
/// as "1,5", and in "tr_TR" no "i" belongs to "I".
class ForeignUser {
 public:
  explicit ForeignUser(const std::string& language) {
    const std::string name = language + ".UTF-8";
    if (std::system(("localedef --no-archive -f UTF-8 -i " + language + " " + folder_.path(name)).c_str()) != 0 ||
        !std::setlocale(LC_ALL, name.c_str())) {
      throw std::runtime_error("no locale " + name);
    }
  }
  ~ForeignUser() { std::setlocale(LC_ALL, "C"); }

 private:
  const Folder folder_;
  const Environment places_{"LOCPATH", folder_.path("")};
};

}  // namespace wyltest

#endif  // TESTS_SUPPORT_FOREIGNUSER_H_
