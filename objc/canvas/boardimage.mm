#include "objc/canvas/boardimage.h"

namespace canvas {
namespace {

/// Sixteen photos, or a hundred pictures of a screen.
constexpr NSInteger kMostPixels = 200'000'000;

NSInteger pixelsOf(NSImage* image) {
  NSInteger pixels = 0;
  for (NSImageRep* const part in [image representations]) pixels += [part pixelsWide] * [part pixelsHigh];
  return pixels;
}

}  // namespace

std::shared_ptr<BoardImage> BoardImage::open(NSString* file) {
  const std::shared_ptr<BoardImage> image(new BoardImage(file));
  return image->get() ? image : nullptr;
}

NSImage* BoardImage::get() {
  const platform::Strong<NSImage*> known = image_;
  forget();
  @autoreleasepool {  // It would keep what others have to make room for.
    image_ = known ? known : platform::Strong<NSImage*>::adopt([[NSImage alloc] initWithContentsOfFile:file_.get()]);
    if (!image_) return nil;
    inMemory().push_front(this);
    NSInteger pixels = 0;
    for (BoardImage* const image : std::list(inMemory())) {
      pixels += pixelsOf(image->image_.get());
      if (pixels > kMostPixels && image != this) image->forget();
    }
  }
  return image_.get();
}

void BoardImage::forget() {
  inMemory().remove(this);
  image_ = {};
}

std::list<BoardImage*>& BoardImage::inMemory() {
  static auto& images = *new std::list<BoardImage*>;
  return images;
}

}  // namespace canvas
