#include "wyl/whiteboard/imagefolder.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <system_error>
#include <utility>

namespace rtcimp {
namespace {

namespace fs = std::filesystem;

/// Only folders that were locked when they were new have it: without their lock, they are leftovers.
constexpr char kExtension[] = ".wylsdk";

/// A descriptor that keeps the folder locked until it is closed, at the latest when the process ends. Negative when
/// another has the lock, or the folder is not this user's.
int lock(const fs::path& folder) {
  const int descriptor = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
  if (descriptor < 0) return descriptor;
  struct stat status {};
  const bool isOwn = fstat(descriptor, &status) == 0 && status.st_uid == geteuid();
  if (isOwn && flock(descriptor, LOCK_EX | LOCK_NB) == 0) return descriptor;
  close(descriptor);
  return -1;
}

void removeLeftovers(const fs::path& parent) {
  std::error_code error;
  for (fs::directory_iterator entry(parent, error), end; !error && entry != end; entry.increment(error)) {
    if (entry->path().extension() != kExtension) continue;
    const int descriptor = lock(entry->path());
    if (descriptor < 0) continue;
    std::error_code ignored;
    fs::remove_all(entry->path(), ignored);
    close(descriptor);
  }
}

}  // namespace

std::unique_ptr<ImageFolder> ImageFolder::create() {
  std::error_code error;
  const fs::path parent = fs::temp_directory_path(error);
  if (error) return nullptr;
  removeLeftovers(parent);
  std::string path = parent / "images-XXXXXX";
  if (!mkdtemp(path.data())) return nullptr;
  const int descriptor = lock(path);
  if (descriptor >= 0 && std::rename(path.c_str(), (path + kExtension).c_str()) == 0) path += kExtension;
  return std::unique_ptr<ImageFolder>(new ImageFolder(path, descriptor));
}

ImageFolder::ImageFolder(std::string path, int lock) : path_(std::move(path)), lock_(lock) {}

ImageFolder::~ImageFolder() {
  std::error_code ignored;
  fs::remove_all(path_, ignored);
  close(lock_);
}

}  // namespace rtcimp
