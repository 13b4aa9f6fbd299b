#include "wyl/report/reportcache.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdint>
#include <cstring>
#include <filesystem>
#include <utility>

#include "wyl/log/log.h"

namespace rtcimp {
namespace {

constexpr int kMostFiles = 100;
constexpr off_t kMostBytes = 16 << 20;

/// A length in the byte order of the machine, then the report.
std::string recordOf(const std::string& report) {
  const auto length = static_cast<int32_t>(report.size());
  return std::string(reinterpret_cast<const char*>(&length), sizeof(length)) + report;
}

off_t sizeOf(int file) {
  struct stat status {};
  return fstat(file, &status) == 0 ? status.st_size : 0;
}

bool write(int file, const std::string& bytes) {
  return ::write(file, bytes.data(), bytes.size()) == static_cast<ssize_t>(bytes.size());
}

}  // namespace

ReportCache::ReportCache(const std::string& folder, const std::string& name)
    : stem_((std::filesystem::path(folder) / name).string()) {}

ReportCache::~ReportCache() { close(); }

void ReportCache::add(const std::string& report) {
  if (!open()) return;
  const off_t size = sizeOf(file_);
  if (size + static_cast<off_t>(report.size()) > kMostBytes) {
    warn(path_ + " is full, reports get lost");
  } else if (!write(file_, recordOf(report))) {
    warn(std::string("write erro,errmsg = ") + strerror(errno));
    if (ftruncate(file_, size) != 0) close();  // Half a record would hide all that follow.
  }
}

std::vector<std::string> ReportCache::read() {
  if (!open()) return {};
  std::string bytes(sizeOf(file_), '\0');
  const ssize_t size = pread(file_, bytes.data(), bytes.size(), 0);
  std::string_view rest(bytes.data(), size > 0 ? size : 0);
  std::vector<std::string> reports;
  for (int32_t length = 0; rest.size() >= sizeof(length); rest.remove_prefix(length)) {
    std::memcpy(&length, rest.data(), sizeof(length));
    rest.remove_prefix(sizeof(length));
    if (length < 1 || static_cast<size_t>(length) > rest.size()) break;
    reports.emplace_back(rest.substr(0, length));
  }
  return reports;
}

void ReportCache::replace(const std::vector<std::string>& reports) {
  if (!open()) return;
  if (reports.empty()) {
    unlink(path_.c_str());
    return close();
  }
  std::string bytes;
  for (const std::string& report : reports) bytes += recordOf(report);
  if (ftruncate(file_, 0) == 0 && write(file_, bytes)) return;
  warn(std::string("write erro,errmsg = ") + strerror(errno));
  if (ftruncate(file_, 0) != 0) close();
}

bool ReportCache::open() {
  for (int number = 1; file_ < 0 && number <= kMostFiles; ++number) {
    path_ = stem_ + (number > 1 ? "-" + std::to_string(number) : "") + ".dat";
    file_ = ::open(path_.c_str(), O_RDWR | O_CREAT | O_APPEND | O_CLOEXEC | O_NOFOLLOW, 0600);
    if (file_ < 0) break;
    struct stat status {};
    const bool isOwn = flock(file_, LOCK_EX | LOCK_NB) == 0 && fstat(file_, &status) == 0 && status.st_nlink > 0;
    if (!isOwn) close();  // Used by another, or just deleted by it.
  }
  if (file_ < 0) warn("open filename" + path_ + ",failed,errmsg = " + strerror(errno));
  return file_ >= 0;
}

void ReportCache::warn(const std::string& fault) {
  if (!std::exchange(hasWarned_, true)) WYL_LOG_OF(this, WARNING) << fault;
}

void ReportCache::close() {
  if (file_ >= 0) ::close(std::exchange(file_, -1));
}

}  // namespace rtcimp
