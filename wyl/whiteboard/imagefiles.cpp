#include "wyl/whiteboard/imagefiles.h"

#include <cstdlib>
#include <filesystem>
#include <system_error>
#include <utility>

#include "wyl/resultcode.h"

namespace rtcimp {
namespace {

constexpr int kTimeout = 5'000;  // Milliseconds, of the first attempt; large files get more.

constexpr uintmax_t kLargestImage = 64 << 20;  // The kit's HTTP client takes no more, so others could not fetch it.

/// For this user's eyes only; empty when there can be none.
std::string newFolder() {
  std::error_code error;
  std::string path = std::filesystem::temp_directory_path(error) / "wyl-images-XXXXXX";
  return !error && mkdtemp(path.data()) ? path : "";
}

}  // namespace

ImageFiles::~ImageFiles() {
  std::error_code ignored;
  if (!folder_.empty()) std::filesystem::remove_all(folder_, ignored);
}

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
    if (folder_.empty()) folder_ = newFolder();
    if (folder_.empty()) return nullptr;
    return files_.downloadfile(urls_.withToken(url, room_.getRoomToken()), folder_, kTimeout << failures,
                               std::move(downloaded));
  };
  return downloads_.add(begin, std::move(done));
}

}  // namespace rtcimp
