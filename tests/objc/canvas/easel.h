#ifndef TESTS_OBJC_CANVAS_EASEL_H_
#define TESTS_OBJC_CANVAS_EASEL_H_

#import <AppKit/AppKit.h>

#include <string>
#include <vector>

#include "objc/platform/strong.h"
#include "tests/storm/dice.h"
#import "wyl/objc/wylcanvasview.h"

namespace wyltest {

/// A window with a canvas, and the hand of its user. Places are those of the board.
class Easel {
 public:
  /// `width` and `height` are those of the view.
  Easel(double width, double height);
  ~Easel();
  Easel(const Easel&) = delete;
  Easel& operator=(const Easel&) = delete;

  /// A tool, by its Chinese title.
  void choose(NSString* tool);
  /// Presses the pointer, moves it, and lets it go.
  void drag(const std::vector<NSPoint>& boardPoints);
  void press(NSPoint boardPoint) { point(NSLeftMouseDown, boardPoint); }
  void moveTo(NSPoint boardPoint) { point(NSLeftMouseDragged, boardPoint); }
  void letGo(NSPoint boardPoint) { point(NSLeftMouseUp, boardPoint); }
  /// Any of the things that one can do.
  void paint(Dice& dice);

  /// Everything that the view shows, as bytes.
  std::string picture() const;

  NSPoint inWindow(NSPoint boardPoint) const;
  NSWindow* window() const { return window_.get(); }
  WYLCanvasView* canvas() const { return canvas_.get(); }

 private:
  void point(NSEventType type, NSPoint boardPoint);

  platform::Strong<NSWindow*> window_;
  platform::Strong<WYLCanvasView*> canvas_;
};

}  // namespace wyltest

#endif  // TESTS_OBJC_CANVAS_EASEL_H_
