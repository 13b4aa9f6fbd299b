#include "tests/service/filestore.h"

#include <algorithm>
#include <cctype>
#include <utility>

namespace wyltest {

std::string FileStore::keep(const std::string& fileName, std::string content) {
  std::string name = fileName;
  const auto isUnsafe = [](unsigned char byte) { return !std::isalnum(byte) && byte != '.'; };
  std::replace_if(name.begin(), name.end(), isUnsafe, '_');
  const std::string path = "/files/" + std::to_string(files_.size() + 1) + "/" + name;
  files_[path] = std::move(content);
  return path;
}

const std::string* FileStore::find(const std::string& path) const {
  const auto found = files_.find(path);
  return found == files_.end() ? nullptr : &found->second;
}

}  // namespace wyltest
