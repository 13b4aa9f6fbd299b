#ifndef TESTS_OBJC_CANVAS_PAINTER_H_
#define TESTS_OBJC_CANVAS_PAINTER_H_

#include <cstdint>
#include <functional>
#include <string>

#include "objc/platform/strong.h"
#import "tests/objc/canvas/easel.h"
#include "tests/service/standinservice.h"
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
class Painter : public Easel {
 public:
  /// `width` and `height` are those of the view.
  Painter(const std::string& userId, double width, double height);
  ~Painter();

  /// As after the constructor, once more.
  void join();

  /// The board is 1000 wide and 500 high.
  void createBoard();
  /// Waits for the board of somebody else.
  void openBoard();

  /// What the window shows at a place of the board, as 0xRRGGBB.
  uint32_t colourAt(NSPoint boardPoint) const;
  /// Whether the window shows anything there but white, or comes to do so.
  bool sees(NSPoint boardPoint) const;
  bool seesNothing(NSPoint boardPoint) const;
  /// In how many bytes the view shows something else than that.
  int differencesTo(const std::string& picture) const;

  WYLWhiteboard* boards() const { return [WYLWhiteboard getWhiteboard:room_.get()]; }
  WYLRoom* room() const { return room_.get(); }

 private:
  const std::string userId_;
  platform::Strong<WYLRoom*> room_;
};

}  // namespace wyltest

#endif  // TESTS_OBJC_CANVAS_PAINTER_H_
