#include "wyl/httpmodule/diskcache.h"

#include <openssl/evp.h>

#include <algorithm>
#include <fstream>
#include <iterator>
#include <system_error>

#include "wyl/log/log.h"
#include "wyl/wylcommon/text/textcodec.h"

namespace rtcbase {
namespace {

namespace fs = std::filesystem;

constexpr size_t kHashLength = 64;  // In hexadecimal.

/// "<hash>.<index>". The folder may hold other things.
bool isOwn(const std::string& file) {
  return file.size() > kHashLength + 1 && file[kHashLength] == '.' &&
         file.find_first_not_of("0123456789abcdef") == kHashLength &&
         file.find_first_not_of("0123456789", kHashLength + 1) == std::string::npos;
}

}  // namespace

DiskCache::DiskCache(const std::string& folder, size_t limit) : folder_(folder), limit_(limit) {
  std::error_code error;
  if (fs::create_directory(folder_, error)) fs::permissions(folder_, fs::perms::owner_all, error);
  for (fs::directory_iterator file(folder_, error), end; !error && file != end; file.increment(error)) {
    const std::string name = file->path().filename().string();
    std::error_code gone;
    if (!isOwn(name) || !file->is_regular_file(gone)) continue;
    const size_t size = file->file_size(gone);
    if (gone) continue;
    Entry& entry = entries_[name.substr(0, kHashLength)];
    entry.size += size;
    entry.written = std::max(entry.written, file->last_write_time(gone));
    totalSize_ += size;
  }
  if (error) WYL_LOG_OF(this, WARNING) << "no cache in " << folder << ": " << error.message();
  CheckLimit();
}

bool DiskCache::WriteResource(const std::string& id, const std::vector<std::string>& streams) {
  const std::string name = nameOf(id);
  deleteFiles(name);
  size_t size = 0;
  for (const std::string& stream : streams) size += stream.size();
  if (size > limit_) return false;

  bool isWritten = true;
  for (size_t index = 0; index < streams.size(); ++index) {
    const fs::path path = pathOf(name, index);
    const fs::path unfinished = path.string() + ".part";  // Nobody reads half a stream.
    std::ofstream file(unfinished, std::ios::binary | std::ios::trunc);
    file << streams[index] << std::flush;
    std::error_code error;
    isWritten = isWritten && file.good();
    fs::rename(unfinished, path, error);
    isWritten = isWritten && !error;
  }
  entries_[name] = {size, fs::file_time_type::clock::now()};
  totalSize_ += size;
  if (isWritten) {
    CheckLimit();
  } else {
    WYL_LOG_OF(this, WARNING) << "Couldn't create cache file in " << folder_.string();
    deleteFiles(name);
  }
  return isWritten;
}

std::optional<std::string> DiskCache::ReadResource(const std::string& id, size_t index) const {
  std::ifstream file(pathOf(nameOf(id), index), std::ios::binary);
  if (!file) return {};
  return std::string(std::istreambuf_iterator<char>(file), {});
}

void DiskCache::Purge() {
  while (!entries_.empty()) deleteFiles(entries_.begin()->first);
}

std::string DiskCache::nameOf(const std::string& id) {
  unsigned char hash[EVP_MAX_MD_SIZE];
  unsigned int size = 0;
  EVP_Digest(id.data(), id.size(), hash, &size, EVP_sha256(), nullptr);
  return to_hex_string({reinterpret_cast<const char*>(hash), size});
}

std::filesystem::path DiskCache::pathOf(const std::string& name, size_t index) const {
  return folder_ / (name + "." + std::to_string(index));
}

void DiskCache::deleteFiles(const std::string& name) {
  std::error_code error;
  for (size_t index = 0; fs::remove(pathOf(name, index), error); ++index) {
  }
  const auto entry = entries_.find(name);
  if (entry == entries_.end()) return;
  totalSize_ -= entry->second.size;
  entries_.erase(entry);  // Which may hold the name.
}

void DiskCache::CheckLimit() {
  while (totalSize_ > limit_) {
    const auto oldest = std::min_element(entries_.begin(), entries_.end(), [](const auto& left, const auto& right) {
      return left.second.written < right.second.written;
    });
    deleteFiles(oldest->first);
  }
}

}  // namespace rtcbase
