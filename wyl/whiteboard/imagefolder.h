#ifndef WYL_WHITEBOARD_IMAGEFOLDER_H_
#define WYL_WHITEBOARD_IMAGEFOLDER_H_

#include <memory>
#include <string>

namespace rtcimp {

/// A folder for temporary images, for this user's eyes only. It goes with its object. Those of killed processes go when
/// the next one is made.
class ImageFolder {
 public:
  /// Null when there can be none.
  static std::unique_ptr<ImageFolder> create();
  ~ImageFolder();

  const std::string& path() const { return path_; }

 private:
  ImageFolder(std::string path, int lock);

  const std::string path_;
  const int lock_;
};

}  // namespace rtcimp

#endif  // WYL_WHITEBOARD_IMAGEFOLDER_H_
