#ifndef OBJC_CANVAS_BOARDPICTURE_H_
#define OBJC_CANVAS_BOARDPICTURE_H_

#import <AppKit/AppKit.h>

#include <functional>
#include <string>
#include <vector>

#include "objc/canvas/drawing.h"
#include "objc/platform/strong.h"
#include "wyl/annotation/drawntexts.h"

namespace canvas {

/// What is drawn on a board, and its picture. To draw thousands of objects anew for each move of the pointer would take
/// longer than the pointer does, so only what changes is painted. Everything is in the coordinates of a flipped view.
class BoardPicture {
 public:
  /// Where a board of that size is, and which part of the view shows it.
  void show(const Place& board, NSRect part, NSSize size);
  /// White without a colour.
  void setBackground(NSColor* colour, NSImage* image);

  const std::vector<Drawing>& drawings() const { return drawings_; }

  // These answer what has to be displayed anew.

  /// On top.
  NSRect add(Drawing drawing);
  /// What the texts say is all that there is. `nameOf` tells the names of users, for marks that show one.
  NSRect update(const qelv::wyl::DrawnTexts& texts, const std::function<NSString*(const std::string&)>& nameOf);

  /// `top` is on top of all others, also of what it replaces. It may be null.
  void draw(NSRect part, const Drawing* top);

 private:
  using Drawings = std::vector<Drawing>;

  void paintAll() { picture_ = {}; }
  /// Paints a part from the first of these drawings on: with 0, anew. Answers the part.
  NSRect paint(NSRect part, size_t first);
  platform::Strong<NSImage*> paintBackground() const;
  Place placeInPicture() const;
  NSRect inPicture(NSRect part) const;

  Drawings drawings_;  // From the lowest to the highest.
  Place board_;
  NSRect part_ = NSZeroRect;
  NSSize size_ = NSZeroSize;
  platform::Strong<NSColor*> colour_;
  platform::Strong<NSImage*> background_;

  // Of that part of the view. Nil when it has to be painted from the beginning.
  platform::Strong<NSImage*> picture_, below_;
};

}  // namespace canvas

#endif  // OBJC_CANVAS_BOARDPICTURE_H_
