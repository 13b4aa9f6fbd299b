#ifndef EXAMPLES_GROWINGFILE_H_
#define EXAMPLES_GROWINGFILE_H_

#include <filesystem>
#include <fstream>
#include <string>
#include <utility>

/// A file that is written during a call. It ends when the disk is full, and can be read as far as it came.
class GrowingFile : public std::ofstream {
 public:
  /// Called once by whoever writes, when the rest gets lost: the disk is full, or somebody has deleted the file.
  using WhenCut = void (*)(const std::string& path);

  GrowingFile(std::string path, WhenCut whenCut)
      : std::ofstream(path, std::ios::binary), path_(std::move(path)), whenCut_(whenCut) {}

  /// Whether all that was written is in the file.
  bool save() {
    std::error_code error;
    if (flush() && std::filesystem::exists(path_, error)) return true;
    setstate(std::ios::failbit);
    if (const WhenCut tell = std::exchange(whenCut_, nullptr)) tell(path_);
    return false;
  }

 private:
  const std::string path_;
  WhenCut whenCut_;
};

#endif  // EXAMPLES_GROWINGFILE_H_
