#ifndef WYL_ANNOTATION_DRAWINGIMAGES_H_
#define WYL_ANNOTATION_DRAWINGIMAGES_H_

#include <functional>
#include <memory>
#include <string>

namespace rtcimp {

/// Brings the images in drawings to the service and back, and does not give up at the first failure. On "SDKThread".
class DrawingImages {
 public:
  /// Who lets it go hears nothing of it.
  using Transfer = std::shared_ptr<void>;
  /// Gets the URL of what was uploaded, or the path of a file that is here now; an empty text when it cannot be done.
  /// Is called once, after the call that has asked for it.
  using Done = std::function<void(const std::string& place)>;

  virtual Transfer upload(const std::string& file, Done done) = 0;
  virtual Transfer download(const std::string& url, Done done) = 0;

 protected:
  ~DrawingImages() = default;
};

}  // namespace rtcimp

#endif  // WYL_ANNOTATION_DRAWINGIMAGES_H_
