#ifndef TESTS_OBJC_CANVAS_PAINTER_H_
#define TESTS_OBJC_CANVAS_PAINTER_H_

#import <AppKit/AppKit.h>

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "objc/platform/strong.h"
#include "tests/service/standinservice.h"
#import "wyl/objc/wylcanvasview.h"
#import "wyl/objc/wylroom.h"

namespace wyltest {

/// Gives the process a display: one for all its tests, since AppKit connects once.
void needsViews();

/// Runs the application until something is so. False when that takes too long.
bool runUntil(const std::function<bool()>& isSo);

/// The service, with the engine logged in. Needs a display.
class Studio {
 public:
  Studio();
  ~Studio();

  StandInService service;
};

/// Somebody in the room "studio", with a window that shows the board "plan".
class Painter {
 public:
  /// `width` and `height` are those of the view.
  Painter(const std::string& userId, double width, double height);
  ~Painter();
  Painter(const Painter&) = delete;
  Painter& operator=(const Painter&) = delete;

  /// As after the constructor, once more.
  void join();

  /// The board is 1000 wide and 500 high.
  void createBoard();
  /// Waits for the board of somebody else.
  void openBoard();

  /// A tool, by its Chinese title.
  void choose(NSString* tool);
  /// Presses the pointer, moves it, and lets it go.
  void drag(const std::vector<NSPoint>& boardPoints);
  void press(NSPoint boardPoint) { point(NSLeftMouseDown, boardPoint); }
  void moveTo(NSPoint boardPoint) { point(NSLeftMouseDragged, boardPoint); }
  void letGo(NSPoint boardPoint) { point(NSLeftMouseUp, boardPoint); }

  /// What the window shows at a place of the board, as 0xRRGGBB.
  uint32_t colourAt(NSPoint boardPoint) const;
  /// Whether the window shows anything there but white, or comes to do so.
  bool sees(NSPoint boardPoint) const;
  bool seesNothing(NSPoint boardPoint) const;
  /// Everything that the view shows, as bytes.
  std::string picture() const;
  /// In how many bytes the view shows something else than that.
  int differencesTo(const std::string& picture) const;

  NSPoint inWindow(NSPoint boardPoint) const;
  NSWindow* window() const { return window_.get(); }
  WYLCanvasView* canvas() const { return canvas_.get(); }
  WYLWhiteboard* boards() const { return [WYLWhiteboard getWhiteboard:room_.get()]; }
  WYLRoom* room() const { return room_.get(); }

 private:
  void point(NSEventType type, NSPoint boardPoint);

  const std::string userId_;
  platform::Strong<WYLRoom*> room_;
  platform::Strong<NSWindow*> window_;
  platform::Strong<WYLCanvasView*> canvas_;
};

}  // namespace wyltest

#endif  // TESTS_OBJC_CANVAS_PAINTER_H_
