#ifndef OBJC_CANVAS_BOARDIMAGE_H_
#define OBJC_CANVAS_BOARDIMAGE_H_

#import <AppKit/AppKit.h>

#include <list>
#include <memory>

#include "objc/platform/strong.h"

namespace canvas {

/// An image that was put onto a board. A file of a few bytes can become a hundred megabytes, and anybody may draw as
/// many as he likes: those that were not painted for the longest time are read again when they are needed. For the main
/// thread.
class BoardImage {
 public:
  /// Null when there is none in the file.
  static std::shared_ptr<BoardImage> open(NSString* file);
  ~BoardImage() { forget(); }
  BoardImage(const BoardImage&) = delete;
  BoardImage& operator=(const BoardImage&) = delete;

  NSImage* get();

 private:
  explicit BoardImage(NSString* file) : file_(file) {}

  void forget();
  /// The last one painted first.
  static std::list<BoardImage*>& inMemory();

  const platform::Strong<NSString*> file_;
  platform::Strong<NSImage*> image_;  // While it is in memory.
};

}  // namespace canvas

#endif  // OBJC_CANVAS_BOARDIMAGE_H_
