#ifndef OBJC_CANVAS_BACKGROUNDIMAGE_H_
#define OBJC_CANVAS_BACKGROUNDIMAGE_H_

#import <AppKit/AppKit.h>

#include <functional>
#include <memory>
#include <string>

#include "wyl/rthttprequest.h"

namespace canvas {

/// Brings the image behind a board. Of the main thread.
class BackgroundImage {
 public:
  /// Calls `show` on the main thread, at once or later: with nil when there is no image, and not at all when it is the
  /// one of the last call, or cannot be had or shown. Then the next call tries again. `source` is an address of the
  /// service, and may be a file only for own boards: others do not say what is opened here.
  void load(const std::string& source, bool isOwn, std::function<void(NSImage*)> show);

 private:
  std::string source_;
  std::shared_ptr<std::function<void(NSImage*)>> show_;
  std::shared_ptr<rtcbase::RtHttpRequest> request_;
};

}  // namespace canvas

#endif  // OBJC_CANVAS_BACKGROUNDIMAGE_H_
