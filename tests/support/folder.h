#ifndef TESTS_SUPPORT_FOLDER_H_
#define TESTS_SUPPORT_FOLDER_H_

#include <cstdlib>
#include <filesystem>
#include <string>

namespace wyltest {

/// A folder of the test's own, which goes with everything in it.
class Folder {
 public:
  Folder() { mkdtemp(path_.data()); }
  ~Folder() { std::filesystem::remove_all(path_); }

  std::string path(const std::string& file) const { return path_ + "/" + file; }

 private:
  std::string path_ = std::filesystem::temp_directory_path() / "wyltest-XXXXXX";
};

}  // namespace wyltest

#endif  // TESTS_SUPPORT_FOLDER_H_
