#ifndef TESTS_SUPPORT_FIREFOXPROFILE_H_
#define TESTS_SUPPORT_FIREFOXPROFILE_H_

#include <filesystem>
#include <fstream>
#include <string>

#include "tests/support/folder.h"

namespace wyltest {

/// A home folder with a Firefox whose default profile has these settings, a line each.
class FirefoxProfile {
 public:
  explicit FirefoxProfile(const std::string& settings) {
    std::filesystem::create_directories(folder() + "/b");
    std::ofstream(folder() + "/profiles.ini") << "[Profile0]\nName=a\nIsRelative=1\nPath=a\n\n"
                                              << "[Profile1]\nName=b\nIsRelative=1\nPath=b\nDefault=1\n\n"
                                              << "[Profile2]\nPath=c\n";
    std::ofstream(folder() + "/b/prefs.js") << settings;
  }
  std::string home() const { return home_.path(""); }
  std::string folder() const { return home_.path(".mozilla/firefox"); }

 private:
  const Folder home_;
};

}  // namespace wyltest

#endif  // TESTS_SUPPORT_FIREFOXPROFILE_H_
