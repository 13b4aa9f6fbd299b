#include "wyl/whiteboard/imagefiles.h"

#include <cstdlib>
#include <filesystem>
#include <system_error>
#include <utility>

#include "wyl/resultcode.h"

namespace rtcimp {
namespace {

constexpr int kUploadTimeout = 5'000;  // Milliseconds; large files get more.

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
  const auto begin = [this, file](Done uploaded) {
    return files_.uploadfile(file, room_.getRoomToken(), kUploadTimeout,
                             [uploaded = std::move(uploaded)](int result, const std::string& url) {
                               uploaded(result == WYL_Success ? FileUrls::withoutToken(url) : "");
                             });
  };
  return uploads_.add(begin, std::move(done));
}

ImageFiles::Transfer ImageFiles::download(const std::string& url, int timeout, Done done) {
  if (folder_.empty()) folder_ = newFolder();
  if (folder_.empty()) return nullptr;
  const auto begin = [this, url, timeout](Done downloaded) {
    return files_.downloadfile(urls_.withToken(url, room_.getRoomToken()), folder_, timeout, std::move(downloaded));
  };
  return downloads_.add(begin, std::move(done));
}

}  // namespace rtcimp
