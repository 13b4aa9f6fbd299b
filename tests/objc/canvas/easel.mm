#import "tests/objc/canvas/easel.h"

using platform::Strong;

namespace wyltest {

Easel::Easel(double width, double height) {
  @autoreleasepool {
    const NSRect frame = NSMakeRect(0, 0, width, height);
    canvas_ = Strong<WYLCanvasView*>::adopt([[WYLCanvasView alloc] initWithFrame:frame]);
    window_ = Strong<NSWindow*>::adopt([[NSWindow alloc] initWithContentRect:frame
                                                                   styleMask:NSTitledWindowMask
                                                                     backing:NSBackingStoreBuffered
                                                                       defer:NO]);
    [window_.get() setReleasedWhenClosed:NO];
    [window_.get() setContentView:canvas_.get()];
    canvas_.get().boardTool = [[[ToolView alloc] initWithFrame:NSMakeRect(15, 20, 208, 40)
                                                    showInView:canvas_.get()
                                                   isSelfBoard:YES] autorelease];
    [window_.get() orderFront:nil];
  }
}

Easel::~Easel() {
  @autoreleasepool {
    [window_.get() close];
  }
}

void Easel::choose(NSString* tool) {
  @autoreleasepool {
    canvas_.get().boardTool.selTitle = tool;
    [canvas_.get().boardTool openTool];
  }
}

NSPoint Easel::inWindow(NSPoint boardPoint) const {
  WYLCanvasView* const canvas = canvas_.get();
  const WYLWhiteboardInfo* const board = canvas.mboardInfo;
  const NSSize view = [canvas bounds].size;
  const NSRect place = [canvas getRenderViewRect:int(board.width)
                                          hBoard:int(board.height)
                                           wView:int(view.width)
                                           hView:int(view.height)];
  return [canvas convertPoint:NSMakePoint(NSMinX(place) + boardPoint.x / canvas.xScale,
                                          NSMinY(place) + boardPoint.y / canvas.yScale)
                       toView:nil];
}

void Easel::point(NSEventType type, NSPoint boardPoint) {
  @autoreleasepool {
    [window_.get() sendEvent:[NSEvent mouseEventWithType:type
                                                location:inWindow(boardPoint)
                                           modifierFlags:0
                                               timestamp:0
                                            windowNumber:[window_.get() windowNumber]
                                                 context:nil
                                             eventNumber:0
                                              clickCount:1
                                                pressure:1]];
  }
}

void Easel::drag(const std::vector<NSPoint>& boardPoints) {
  press(boardPoints.front());
  for (const NSPoint& place : boardPoints) moveTo(place);
  letGo(boardPoints.back());
}

void Easel::paint(Dice& dice) {
  NSArray* const tools = [ToolModel allTools];
  const auto somewhere = [&] { return NSMakePoint(dice.below(1000), dice.below(500)); };
  switch (dice.below(10)) {
    case 0:
      return [canvas() unDo];
    case 1:
      return [canvas() reDo];
    case 2:
      if (dice.oneIn(8)) [canvas() clearBrush];
      return;
    default:
      canvas().boardTool.selColor = [NSColor colorWithCalibratedHue:dice.below(10) / 10.
                                                         saturation:1
                                                         brightness:0.8
                                                              alpha:1];
      canvas().boardTool.lineWidth = 1 + dice.below(20);
      choose([[tools objectAtIndex:dice.below(static_cast<int>([tools count]))] title]);
      drag({somewhere(), somewhere(), somewhere()});
      [canvas().inputTxt setStringValue:@"白板 board"];
      [canvas() doneKeyBoardResponse];  // If it was the tool for texts.
  }
}

std::string Easel::picture() const {
  @autoreleasepool {
    [window_.get() display];
    [canvas_.get() lockFocus];
    NSBitmapImageRep* const picture =
        [[[NSBitmapImageRep alloc] initWithFocusedViewRect:[canvas_.get() bounds]] autorelease];
    [canvas_.get() unlockFocus];
    return std::string(reinterpret_cast<char*>([picture bitmapData]), [picture bytesPerPlane]);
  }
}

}  // namespace wyltest
