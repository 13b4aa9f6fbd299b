#import "tests/objc/canvas/painter.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cmath>

#include "objc/platform/mainloop.h"
#import "objc/room/module.h"
#include "objc/values/text.h"
#include "tests/support/patience.h"
#include "tests/support/xserver.h"
#import "wyl/objc/wylengine.h"

using platform::Strong;
using values::toObjC;

/// Waits for what it began.
@interface Waiting : NSObject <WYLEngineDelegate, WYLRoomDelegate> {
 @public
  bool isDone_;
}
@end

@implementation Waiting
- (void)onInitResult:(NSInteger)result {
  isDone_ = result == 0;
}
- (void)onJoinResult:(NSInteger)result {
  isDone_ = result == 0;
}
@end

namespace wyltest {

namespace {

constexpr double kWidth = 1000, kHeight = 500;

WYLWhiteboardInfo* plan(NSString* owner) {
  WYLWhiteboardInfo* const board = [[[WYLWhiteboardInfo alloc] init] autorelease];
  board.boardId = @"plan";
  board.userId = owner;
  board.width = kWidth;
  board.height = kHeight;
  return board;
}

NSColor* colourOf(NSBitmapImageRep* picture, NSPoint place) {
  return [[picture colorAtX:std::lround(place.x)
                          y:std::lround(place.y)] colorUsingColorSpaceName:NSCalibratedRGBColorSpace];
}

}  // namespace

void needsViews() {
  static const XServer server;
  EXPECT_TRUE(platform::startMainLoop());
}

bool runUntil(const std::function<bool()>& isSo) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(kPatience.ms());
  while (true) {
    @autoreleasepool {
      if (isSo()) return true;
      if (std::chrono::steady_clock::now() > end) return false;
      NSEvent* const event = [NSApp nextEventMatchingMask:NSAnyEventMask
                                                untilDate:[NSDate dateWithTimeIntervalSinceNow:0.01]
                                                   inMode:NSDefaultRunLoopMode
                                                  dequeue:YES];
      if (event) [NSApp sendEvent:event];
    }
  }
}

Studio::Studio() {
  needsViews();
  @autoreleasepool {
    const auto login = Strong<Waiting*>::adopt([[Waiting alloc] init]);
    [[WYLEngine instance] initWithServerUrl:toObjC(service.url())
                                  accessKey:@"demo"
                                  secretKey:@"demo-secret"
                                   delegate:login.get()];
    EXPECT_TRUE(runUntil([&] { return login.get()->isDone_; }));
  }
}

Studio::~Studio() {
  @autoreleasepool {
    [WYLEngine destory];
  }
}

Painter::Painter(const std::string& userId, double width, double height)
    : Easel(width, height),
      userId_(userId),
      room_(Strong<WYLRoom*>::adopt([[WYLRoom alloc] initWithNative:qelv::wyl::IRoom::obtain("studio", userId)])) {
  @autoreleasepool {
    boards();  // Hears only what comes after it was made.
  }
  join();
}

void Painter::join() {
  @autoreleasepool {
    const auto join = Strong<Waiting*>::adopt([[Waiting alloc] init]);
    NSString* const name = toObjC(userId_);
    [room_.get() joinWithUser:[[[WYLUser alloc] initWithUserId:name userName:name userData:nil] autorelease]
                     delegate:join.get()];
    EXPECT_TRUE(runUntil([&] { return join.get()->isDone_; }));
  }
}

Painter::~Painter() {
  @autoreleasepool {
    [room_.get() destory];
  }
}

void Painter::createBoard() {
  @autoreleasepool {
    WYLWhiteboardInfo* const board = plan([room_.get().userManager getSelfUserId]);
    EXPECT_EQ([boards() createBoard:board], 0);
    [boards() attachView:canvas() boardInfo:board];
  }
}

void Painter::openBoard() {
  @autoreleasepool {
    EXPECT_TRUE(runUntil([&] { return [boards().publishedBoards count] > 0; }));
    [boards() attachView:canvas() boardInfo:[boards().publishedBoards lastObject]];
  }
}

int Painter::differencesTo(const std::string& other) const {
  const std::string own = picture();
  EXPECT_EQ(own.size(), other.size());
  int count = 0;
  for (size_t i = 0; i < own.size(); ++i) count += std::abs(uint8_t(own[i]) - uint8_t(other[i])) > 0;
  return count;
}

uint32_t Painter::colourAt(NSPoint boardPoint) const {
  @autoreleasepool {
    [window() displayIfNeeded];
    const NSPoint place = [canvas() convertPoint:inWindow(boardPoint) fromView:nil];
    [canvas() lockFocus];
    const NSRect pixel = NSMakeRect(std::round(place.x), std::round(place.y), 1, 1);
    NSBitmapImageRep* const picture = [[[NSBitmapImageRep alloc] initWithFocusedViewRect:pixel] autorelease];
    [canvas() unlockFocus];
    NSColor* const colour = colourOf(picture, NSZeroPoint);
    const auto part = [](CGFloat value) { return static_cast<uint32_t>(std::lround(255 * value)); };
    return part([colour redComponent]) << 16 | part([colour greenComponent]) << 8 | part([colour blueComponent]);
  }
}

bool Painter::sees(NSPoint boardPoint) const {
  return runUntil([&] { return colourAt(boardPoint) != 0xffffff; });
}

bool Painter::seesNothing(NSPoint boardPoint) const {
  return runUntil([&] { return colourAt(boardPoint) == 0xffffff; });
}

}  // namespace wyltest
