// How long it takes until a move of the mouse is seen, on a board with 500 objects, and until others see what was
// drawn. A second thread is the hand and the eye: it moves the mouse, and looks at the screen until that changes. And
// how long it takes until a board with 5,000 strokes is seen at all.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <ctime>
#include <functional>
#include <thread>
#include <vector>

#include "objc/canvas/boardpicture.h"
#include "objc/canvas/drawing.h"
#include "objc/platform/dispatch.h"
#include "objc/values/text.h"
#import "tests/objc/canvas/painter.h"

#include <X11/Xutil.h>
#include <X11/extensions/XTest.h>

using namespace wyltest;
using canvas::Drawing;
using Clock = std::chrono::steady_clock;

namespace {

constexpr int kObjects = 500;
constexpr uint32_t kColour = 0x123456;  // Of nothing else.

Drawing strokeAt(int number) {
  Drawing drawing;
  drawing.tool = Drawing::Tool::polyline;
  const double x = number * 37 % 900, y = number * 53 % 400;
  for (int i = 0; i < 60; ++i) {
    drawing.points.push_back(NSMakePoint(std::round(x + 1.5 * i), std::round(y + 40 * std::sin(i / 7.))));
  }
  drawing.line = {uint8_t(number), uint8_t(number * 7), 200, 255};
  return drawing;
}

/// Two windows side by side, with strokes and shapes everywhere.
class Board {
 public:
  static Board& instance() {
    static auto* const board = new Board;
    return *board;
  }

  /// What was drawn last, from both screens.
  void takeBack() {
    [anna.canvas() unDo];
    runUntil([&] { return [bob.canvas().otherDrawArray count] == kObjects; });
    [anna.window() display];
    [bob.window() display];
  }

  Studio studio;
  Painter anna{"anna", 600, 400}, bob{"bob", 600, 400};

 private:
  Board() {
    @autoreleasepool {
      anna.createBoard();
      bob.openBoard();
      for (int i = 0; i < kObjects; ++i) draw(i);
      runUntil([&] { return [bob.canvas().otherDrawArray count] == kObjects; });
      bool isPainted = false;  // All of them wait for the main thread.
      dispatch_async(dispatch_get_main_queue(), [&] { isPainted = true; });
      runUntil([&] { return isPainted; });
      [bob.window() setFrameOrigin:NSMakePoint(620, 0)];
      anna.canvas().boardTool.lineWidth = 8;
      anna.canvas().boardTool.selColor = [NSColor colorWithCalibratedRed:0x12 / 255.
                                                                   green:0x34 / 255.
                                                                    blue:0x56 / 255.
                                                                   alpha:1];
      anna.choose(@"钢笔");
      [anna.window() makeKeyAndOrderFront:nil];
    }
  }

  void draw(int number) {
    Drawing drawing = strokeAt(number);
    if (number % 2 != 0) drawing.tool = Drawing::Tool::ellipse;
    [anna.canvas().mannotaion addAnnotation:@"plan" annotaionString:values::toObjC(drawing.toJson("plan"))];
  }
};

/// On a connection of its own.
class Person {
 public:
  ~Person() { XCloseDisplay(display_); }

  void moveTo(int x, int y) {
    XTestFakeMotionEvent(display_, 0, x, y, CurrentTime);
    XFlush(display_);
  }
  void press(bool isDown) {
    XTestFakeButtonEvent(display_, 1, isDown, CurrentTime);
    XFlush(display_);
  }

  /// How long it takes until the colour is there.
  std::chrono::duration<double> waitFor(int x, int y) const {
    const auto begin = Clock::now();
    while (colourAt(x, y) != kColour) {
      std::this_thread::sleep_for(std::chrono::microseconds(100));  // Or the X server has time for nobody else.
    }
    return Clock::now() - begin;
  }

 private:
  uint32_t colourAt(int x, int y) const {
    XImage* const image = XGetImage(display_, DefaultRootWindow(display_), x, y, 1, 1, AllPlanes, ZPixmap);
    const uint32_t colour = XGetPixel(image, 0, 0) & 0xffffff;
    XDestroyImage(image);
    return colour;
  }

  Display* const display_ = XOpenDisplay(nullptr);
};

/// Of a painter's window on the screen.
struct Place {
  explicit Place(const Painter& painter, NSPoint boardPoint) {
    const NSPoint place = [painter.window() convertBaseToScreen:painter.inWindow(boardPoint)];
    x = static_cast<int>(place.x);
    y = static_cast<int>(NSMaxY([[NSScreen mainScreen] frame]) - place.y);
  }
  int x, y;
};

/// Runs the application as long as the other thread is at work.
void runWith(const std::function<void()>& work) {
  std::thread thread([&] {
    work();
    dispatch_async(dispatch_get_main_queue(), [] {
      [NSApp stop:nil];
      [NSApp postEvent:[NSEvent otherEventWithType:NSApplicationDefined
                                          location:NSZeroPoint
                                     modifierFlags:0
                                         timestamp:0
                                      windowNumber:0
                                           context:nil
                                           subtype:0
                                             data1:0
                                             data2:0]
               atStart:NO];
    });
  });
  [NSApp run];
  thread.join();
}

void report(benchmark::State& state, std::vector<double>& times) {
  std::sort(times.begin(), times.end());
  state.counters["median_ms"] = 1000 * times[times.size() / 2];
  state.counters["p95_ms"] = 1000 * times[times.size() * 95 / 100];
  state.counters["worst_ms"] = 1000 * times.back();
}

void MouseToPixel(benchmark::State& state) {
  NSAutoreleasePool* const pool = [[NSAutoreleasePool alloc] init];
  Board& board = Board::instance();
  std::vector<double> times;
  for (auto _ : state) {
    std::vector<Place> way;
    const Place seen(board.bob, {100, 60});
    for (int i = 0; i < 80; ++i) way.emplace_back(board.anna, NSMakePoint(100 + 10 * i, 60 + 3 * (i % 40)));
    runWith([&] {
      Person person;
      person.moveTo(way[0].x, way[0].y);
      person.press(true);
      person.waitFor(way[0].x, way[0].y);
      for (const Place& place : way) {
        person.moveTo(place.x, place.y);
        times.push_back(person.waitFor(place.x, place.y).count());
      }
      person.press(false);
      person.waitFor(seen.x, seen.y);
    });
    board.takeBack();
  }
  report(state, times);
  [pool drain];
}
BENCHMARK(MouseToPixel)->UseRealTime()->Iterations(10)->Unit(benchmark::kMillisecond);

void MouseToOthers(benchmark::State& state) {
  NSAutoreleasePool* const pool = [[NSAutoreleasePool alloc] init];
  Board& board = Board::instance();
  std::vector<double> times;
  for (auto _ : state) {
    const Place begin(board.anna, {100, 250}), end(board.anna, {400, 300}), seen(board.bob, {400, 300});
    runWith([&] {
      Person person;
      person.moveTo(begin.x, begin.y);
      person.press(true);
      person.waitFor(begin.x, begin.y);
      person.moveTo(end.x, end.y);
      person.waitFor(end.x, end.y);
      person.press(false);
      times.push_back(person.waitFor(seen.x, seen.y).count());
    });
    board.takeBack();
  }
  report(state, times);
  [pool drain];
}
BENCHMARK(MouseToOthers)->UseRealTime()->Iterations(200)->Unit(benchmark::kMillisecond);

/// What somebody waits for who opens a board with thousands of strokes.
void OpenFullBoard(benchmark::State& state) {
  needsViews();
  const NSSize size = NSMakeSize(1000, 500);
  const NSRect all = NSMakeRect(0, 0, size.width, size.height);
  qelv::wyl::DrawnTexts texts;
  @autoreleasepool {
    for (int i = 0; i < 5000; ++i) texts.push_back(std::make_shared<std::string>(strokeAt(i).toJson("plan")));
  }
  double reading = 0;
  for (auto _ : state) {
    @autoreleasepool {
      const std::clock_t begin = std::clock();
      canvas::BoardPicture picture;
      picture.show({}, all, size);
      picture.update(texts, [](const std::string&) { return @""; });
      reading += static_cast<double>(std::clock() - begin) / CLOCKS_PER_SEC;
      NSImage* const view = [[[NSImage alloc] initWithSize:size] autorelease];
      [view lockFocus];
      picture.draw(all, nullptr);
      [view unlockFocus];
    }
  }
  state.counters["reading_ms"] = benchmark::Counter(1000 * reading, benchmark::Counter::kAvgIterations);
}
BENCHMARK(OpenFullBoard)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
