#ifndef TESTS_SERVICE_FILESTORE_H_
#define TESTS_SERVICE_FILESTORE_H_

#include <map>
#include <string>

namespace wyltest {

/// The files that clients have uploaded, such as the backgrounds of whiteboards.
class FileStore {
 public:
  /// Returns the path at which the file can be fetched.
  std::string keep(const std::string& fileName, std::string content);

  /// Null when there is none.
  const std::string* find(const std::string& path) const;

 private:
  std::map<std::string, std::string> files_;  // By path.
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_FILESTORE_H_
