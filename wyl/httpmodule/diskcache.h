#ifndef WYL_HTTPMODULE_DISKCACHE_H_
#define WYL_HTTPMODULE_DISKCACHE_H_

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace rtcbase {

/// Resources in the files of one folder, up to a size; then the one that was written longest ago goes first. A resource
/// has an id, which may be any text, and some streams, each in a file. The names of the files say nothing of the id, so
/// no id leads out of the folder. Belongs to one thread; several processes may share the folder.
class DiskCache {
 public:
  /// Makes the folder if it is not there, for this user only.
  DiskCache(const std::string& folder, size_t limit);

  /// Replaces all streams of the resource. False when they cannot be written, or are larger than the limit.
  bool WriteResource(const std::string& id, const std::vector<std::string>& streams);

  /// Nothing when that stream is not there.
  std::optional<std::string> ReadResource(const std::string& id, size_t index) const;

  void DeleteResource(const std::string& id) { deleteFiles(nameOf(id)); }
  void Purge();

  size_t totalSize() const { return totalSize_; }

 private:
  struct Entry {
    size_t size = 0;  // Of all its files.
    std::filesystem::file_time_type written = std::filesystem::file_time_type::min();
  };

  static std::string nameOf(const std::string& id);
  std::filesystem::path pathOf(const std::string& name, size_t index) const;
  void deleteFiles(const std::string& name);
  void CheckLimit();

  const std::filesystem::path folder_;
  const size_t limit_;
  std::map<std::string, Entry> entries_;  // By the name of their files.
  size_t totalSize_ = 0;
};

}  // namespace rtcbase

#endif  // WYL_HTTPMODULE_DISKCACHE_H_
