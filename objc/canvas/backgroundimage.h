#ifndef OBJC_CANVAS_BACKGROUNDIMAGE_H_
#define OBJC_CANVAS_BACKGROUNDIMAGE_H_

#import <AppKit/AppKit.h>

#include <functional>
#include <memory>
#include <string>

#include "wyl/rthttprequest.h"

namespace canvas {

/// Brings the image behind a board, which is a file here or one of the room. Of the main thread.
class BackgroundImage {
 public:
  /// Calls `show` on the main thread, sooner or later, unless the image cannot be had, is the one of the last call, or
  /// this is gone first.
  void load(const std::string& source, std::function<void(NSImage*)> show);

 private:
  std::string source_;
  std::shared_ptr<std::function<void(NSImage*)>> show_;
  std::shared_ptr<rtcbase::RtHttpRequest> request_;
};

}  // namespace canvas

#endif  // OBJC_CANVAS_BACKGROUNDIMAGE_H_
