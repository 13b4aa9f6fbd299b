#include "wyl/whiteboard/imagefiles.h"

#include <algorithm>
#include <filesystem>
#include <system_error>
#include <utility>
#include <vector>

#include "wyl/resultcode.h"

namespace rtcimp {
namespace {

constexpr int kTimeout = 5'000;  // Milliseconds, of the first attempt; large files get more.

constexpr uintmax_t kLargestImage = 64 << 20;  // The kit's HTTP client takes no more, so others could not fetch it.
constexpr uintmax_t kMostDownloaded = 512 << 20;

/// Others decide how many images there are. Those that came first go first.
void keepWithinLimit(const std::string& folder) {
  std::error_code ignored;
  std::vector<std::filesystem::directory_entry> files;
  uintmax_t size = 0;
  for (const auto& file : std::filesystem::directory_iterator(folder, ignored)) {
    files.push_back(file);
    size += file.file_size(ignored);
  }
  std::ranges::sort(files, {}, [&](const auto& file) { return file.last_write_time(ignored); });
  for (const auto& oldest : files) {
    if (size <= kMostDownloaded) return;
    size -= oldest.file_size(ignored);
    std::filesystem::remove(oldest, ignored);
  }
}

}  // namespace

ImageFiles::Transfer ImageFiles::upload(const std::string& file, Done done) {
  const auto begin = [this, file](int /*failures*/, Done uploaded) -> RestFulClient::Call {
    std::error_code error;
    if (std::filesystem::file_size(file, error) > kLargestImage) return nullptr;
    return files_.uploadfile(file, room_.getRoomToken(), kTimeout,
                             [uploaded = std::move(uploaded)](int result, const std::string& url) {
                               uploaded(result == WYL_Success ? FileUrls::withoutToken(url) : "");
                             });
  };
  return uploads_.add(begin, std::move(done));
}

ImageFiles::Transfer ImageFiles::download(const std::string& url, Done done) {
  const auto begin = [this, url](int failures, Done downloaded) -> RestFulClient::Call {
    if (!folder_) folder_ = ImageFolder::create();
    if (!folder_) return nullptr;
    return files_.downloadfile(urls_.withToken(url, room_.getRoomToken()), folder_->path(), kTimeout << failures,
                               [this, downloaded = std::move(downloaded)](const std::string& file) {
                                 keepWithinLimit(folder_->path());
                                 downloaded(file);
                               });
  };
  return downloads_.add(begin, std::move(done));
}

}  // namespace rtcimp
