#ifndef WYL_ANNOTATION_DRAWINGIMAGES_H_
#define WYL_ANNOTATION_DRAWINGIMAGES_H_

#include <functional>
#include <memory>
#include <string>

namespace rtcimp {

/// Brings the images in drawings to the service and back. On "SDKThread".
class DrawingImages {
 public:
  /// Who lets it go hears nothing of it.
  using Transfer = std::shared_ptr<void>;
  /// Gets the URL of what was uploaded, or the path of a file that is here now; an empty text when it has failed.
  using Done = std::function<void(const std::string& place)>;

  // Null when nothing can be transferred. `done` is not called then, nor for a file that cannot be read or an URL that
  // does not lead to the service.

  virtual Transfer upload(const std::string& file, Done done) = 0;
  virtual Transfer download(const std::string& url, int timeout, Done done) = 0;

 protected:
  ~DrawingImages() = default;
};

}  // namespace rtcimp

#endif  // WYL_ANNOTATION_DRAWINGIMAGES_H_
