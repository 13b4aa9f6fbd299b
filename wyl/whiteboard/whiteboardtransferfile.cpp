#include "wyl/whiteboard/whiteboardtransferfile.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <limits>
#include <memory>
#include <optional>
#include <utility>

#include "rtc_base/helpers.h"
#include "rtc_base/message_digest.h"
#include "wyl/log/log.h"
#include "wyl/whiteboard/fileurls.h"
#include "wyl/wylcommon/text/textcodec.h"

namespace rtcimp {
namespace {

constexpr size_t kMegabyte = 1024 * 1024;

/// 0 for what cannot be sent.
size_t sizeOf(const std::string& path) {
  std::error_code error;
  const bool isFile = std::filesystem::is_regular_file(path, error);  // What else can be opened may never end.
  const uintmax_t size = isFile ? std::filesystem::file_size(path, error) : 0;
  const bool isReadable = !error && size <= std::numeric_limits<int32_t>::max() && std::ifstream(path).good();
  return isReadable ? size : 0;
}

/// On a full disk, what is left of one file would take the place of the next.
bool writeData2file(const std::string& path, const std::string& bytes) {
  std::ofstream file(path, std::ios::binary);
  file << bytes;
  file.close();
  if (!file.fail()) return true;
  WYL_LOG_LINE(ERROR) << "write failed !filename=" << path;
  std::error_code ignored;
  std::filesystem::remove(path, ignored);
  return false;
}

/// Differs when the URL does, in its query too: some services have one path for all files. The end of the path stays
/// for its extension, as far as file systems allow.
std::string localNameOf(const std::string& url) {
  constexpr size_t kLongestEnd = 64;
  std::string name = url.substr(0, url.find_first_of("?#"));
  name.erase(0, name.rfind('/') + 1);
  if (name.size() > kLongestEnd) name.erase(0, name.size() - kLongestEnd);
  std::transform(name.begin(), name.end(), name.begin(), rtcbase::filename_safe_char);
  return rtc::ComputeDigest(rtc::DIGEST_SHA_256, FileUrls::withoutToken(url)) + "-" + name;
}

/// A path may come from another system.
std::string nameOf(const std::string& path) {
  const size_t backslash = path.rfind('\\');
  return path.substr((backslash != std::string::npos ? backslash : path.rfind('/')) + 1);
}

/// As browsers write them: whatever would end the value or the line is encoded.
std::string inQuotes(const std::string& text) {
  std::string quoted = "\"";
  for (const char character : text) {
    switch (character) {
      case '"':
        quoted += "%22";
        break;
      case '\r':
        quoted += "%0D";
        break;
      case '\n':
        quoted += "%0A";
        break;
      default:
        quoted += character;
    }
  }
  return quoted + "\"";
}

/// A file can hold any text, so nobody may know the boundary before.
std::string newBoundary() {
  std::string digits;
  rtc::CreateRandomString(24, "0123456789", &digits);
  return std::string(26, '-') + digits;
}

/// What stands before the file.
std::string formWith(const std::string& boundary, const std::string& token, const std::string& fileName) {
  const std::string next = "--" + boundary + "\r\n";
  std::string form;
  form.append(next).append("Content-Disposition:form-data;name=\"token\"\r\n\r\n").append(token).append("\r\n");
  form.append(next).append("Content-Disposition:form-data;name=\"file\"; filename=").append(inQuotes(fileName));
  return form.append("\r\nContent-Type: image/jpeg\r\n\r\n");
}

/// One second more for each megabyte; from 4 MB on as long as a line of 1 Mbit/s takes.
int timeFor(size_t size, int timeout) {
  const size_t megabytes = size / kMegabyte;
  if (size <= kMegabyte) return timeout;
  return std::max(timeout, static_cast<int>(megabytes < 4 ? 3'000 + 1'000 * megabytes : 10'000 * megabytes));
}

}  // namespace

WhiteBoardTransferFile::Call WhiteBoardTransferFile::uploadfile(const std::string& path, const std::string& token,
                                                                int timeout, Uploaded done) {
  const size_t size = sizeOf(path);
  if (size == 0) {
    WYL_LOG_OF(this, ERROR) << "read failed!";
    return nullptr;
  }
  const std::string boundary = newBoundary();
  const std::string form = formWith(boundary, token, nameOf(path));
  const auto url = std::make_shared<std::string>();
  return service_.postFile(
      "/uploadfile", "multipart/form-data;boundary=" + boundary, form,
      {.path = path, .size = size, .end = "\r\n--" + boundary + "--\r\n"}, timeFor(form.size() + size, timeout),
      [this, url](const Json::Value& reply) {
        *url = reply["download_url"].asString();
        service_.addFileServer(*url);
      },
      [url, done = std::move(done)](int result) { done(result, *url); });
}

WhiteBoardTransferFile::Call WhiteBoardTransferFile::downloadfile(const std::string& url, const std::string& folder,
                                                                  int timeout, Downloaded done) {
  const std::string place = service_.atNamedAddress(url);
  if (!service_.mayHoldToken(place)) {
    WYL_LOG_OF(this, ERROR) << "not invalid url";
    return nullptr;
  }
  return service_.fetch(
      place, timeout,
      [path = folder + "/" + localNameOf(url), done = std::move(done)](const std::optional<std::string>& bytes) {
        const bool isHere = bytes && !bytes->empty() && writeData2file(path, *bytes);
        done(isHere ? path : "");
      });
}

}  // namespace rtcimp
