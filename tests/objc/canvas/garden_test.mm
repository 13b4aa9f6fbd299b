#import "tests/objc/canvas/painter.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <string>
#include <vector>

#import "objc/platform/xwindow.h"

#include <X11/Xutil.h>

namespace wyltest {
namespace {

using Points = std::vector<NSPoint>;

NSColor* colour(uint32_t rgb) {
  return [NSColor colorWithCalibratedRed:(rgb >> 16) / 255.
                                   green:(rgb >> 8 & 0xff) / 255.
                                    blue:(rgb & 0xff) / 255.
                                   alpha:1];
}

void draw(Painter& painter, NSString* tool, uint32_t rgb, NSInteger width, const Points& points) {
  painter.canvas().boardTool.selColor = colour(rgb);
  painter.canvas().boardTool.lineWidth = width;
  painter.choose(tool);
  painter.drag(points);
}

void write(Painter& painter, uint32_t rgb, NSPoint place, NSString* text) {
  draw(painter, @"文本", rgb, 3, {place});
  [painter.canvas().inputTxt setStringValue:text];
  [painter.canvas() doneKeyBoardResponse];
}

/// From corner to corner, in the steps of a hand.
Points along(const Points& corners) {
  constexpr int kSteps = 12;
  Points points;
  for (size_t i = 1; i < corners.size(); ++i) {
    const NSPoint from = corners[i - 1], to = corners[i];
    for (int step = 0; step < kSteps; ++step) {
      points.push_back(NSMakePoint(from.x + (to.x - from.x) * step / kSteps, from.y + (to.y - from.y) * step / kSteps));
    }
  }
  points.push_back(corners.back());
  return points;
}

/// By a hand that is not quite steady.
Points arc(NSPoint middle, double width, double height) {
  Points points;
  for (double angle = 0.2; angle < 6.6; angle += 0.08) {
    const double off = 1 + 0.025 * std::sin(5 * angle);
    points.push_back(NSMakePoint(middle.x + off * width * std::cos(angle), middle.y + off * height * std::sin(angle)));
  }
  return points;
}

/// All that is to be seen of a part of the screen.
void save(NSRect part, const char* file) {
  Display* const display = platform::appKitDisplay();
  const int width = NSWidth(part), height = NSHeight(part);
  XImage* const image =
      XGetImage(display, DefaultRootWindow(display), NSMinX(part), NSMinY(part), width, height, AllPlanes, ZPixmap);
  NSBitmapImageRep* const picture = [[[NSBitmapImageRep alloc] initWithBitmapDataPlanes:nullptr
                                                                             pixelsWide:width
                                                                             pixelsHigh:height
                                                                          bitsPerSample:8
                                                                        samplesPerPixel:3
                                                                               hasAlpha:NO
                                                                               isPlanar:NO
                                                                         colorSpaceName:NSCalibratedRGBColorSpace
                                                                            bytesPerRow:3 * width
                                                                           bitsPerPixel:24] autorelease];
  unsigned char* bytes = [picture bitmapData];
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const unsigned long pixel = XGetPixel(image, x, y);
      for (const int shift : {16, 8, 0}) *bytes++ = pixel >> shift & 0xff;
    }
  }
  XDestroyImage(image);
  NSData* const png = [picture representationUsingType:NSPNGFileType properties:@{}];
  EXPECT_TRUE([png writeToFile:@(file) atomically:NO]);
}

/// Somebody plans a garden, and somebody else helps. The README shows it.
TEST(GardenTest, IsTheSameForBoth) {
  NSAutoreleasePool* const pool = [[NSAutoreleasePool alloc] init];
  {
    const Studio studio;
    [[NSUserDefaults standardUserDefaults] setObject:@"en" forKey:@"App_Language_Switch_Key"];
    Painter anna("anna", 740, 430);
    anna.canvas().boardTool.toolArr = [ToolModel allTools];
    [[NSUserDefaults standardUserDefaults] removeObjectForKey:@"App_Language_Switch_Key"];
    Painter bob("bob", 480, 330);
    anna.createBoard();
    bob.openBoard();

    constexpr uint32_t kRed = 0xfe0006, kPink = 0xeb0086, kYellow = 0xfcfe06, kGreen = 0x007231, kBlue = 0x02a3f6;
    constexpr uint32_t kOrange = 0xf5a000, kInk = 0;
    draw(anna, @"荧光笔", kYellow, 6, along({{60, 50}, {330, 49}}));
    write(anna, kInk, {70, 62}, @"Our garden 我们的花园");
    draw(anna, @"钢笔", kInk, 4, along({{110, 190}, {111, 300}, {270, 302}, {269, 192}}));  // The house.
    draw(anna, @"钢笔", kRed, 5, along({{84, 208}, {190, 115}, {295, 210}}));
    draw(anna, @"矩形", kInk, 3, {{135, 215}, {175, 250}});
    draw(anna, @"矩形", kInk, 3, {{205, 225}, {243, 299}});
    draw(anna, @"钢笔", kGreen, 5, arc({450, 165}, 62, 48));  // A tree.
    draw(anna, @"钢笔", kInk, 5, along({{442, 214}, {440, 260}, {432, 306}}));
    draw(anna, @"钢笔", kInk, 5, along({{458, 214}, {460, 260}, {468, 308}}));
    Points hill;
    for (int x = 40; x <= 960; x += 8) hill.push_back(NSMakePoint(x, 318 + 12 * std::sin(x / 70.)));
    draw(anna, @"钢笔", kGreen, 6, hill);

    draw(bob, @"钢笔", kOrange, 5, arc({850, 95}, 38, 38));  // The sun.
    for (int ray = 0; ray < 8; ++ray) {
      const double x = std::cos(ray * M_PI / 4 + 0.2), y = std::sin(ray * M_PI / 4 + 0.2);
      draw(bob, @"钢笔", kOrange, 4, along({{850 + 52 * x, 95 + 52 * y}, {850 + 74 * x, 95 + 74 * y}}));
    }
    draw(bob, @"椭圆", kBlue, 4, {{600, 225}, {800, 300}});  // A pond.
    write(bob, kBlue, {640, 280}, @"鱼 Fish?");
    draw(bob, @"箭头", kPink, 4, {{560, 118}, {520, 138}});
    write(bob, kPink, {568, 122}, @"苹果树 Apples");
    draw(anna, @"对勾", kGreen, 6, {{818, 245}, {850, 278}});

    const auto size = [](const Painter& painter) {
      return [painter.canvas().selfDrawArray count] + [painter.canvas().otherDrawArray count];
    };
    EXPECT_TRUE(runUntil([&] { return size(anna) == 24 && size(bob) == 24; })) << size(anna) << " " << size(bob);
    EXPECT_TRUE(anna.sees({600, 262}) && bob.sees({270, 240}));

    if (const char* const file = std::getenv("WYL_SCREENSHOT")) {  // For scripts/screenshot.
      Display* const display = platform::appKitDisplay();
      XSetWindowBackground(display, DefaultRootWindow(display), 0xc9d3dc);
      XClearWindow(display, DefaultRootWindow(display));
      const double top = NSMaxY([[NSScreen mainScreen] frame]);
      [anna.window() setTitle:@"Anna"];
      [bob.window() setTitle:@"Bob"];
      [anna.window() setFrameTopLeftPoint:NSMakePoint(12, top - 12)];
      [bob.window() setFrameTopLeftPoint:NSMakePoint(764, top - 90)];
      anna.choose(@"钢笔");
      bob.choose(@"箭头");
      bob.canvas().boardTool.selColor = colour(kPink);
      [anna.window() makeKeyAndOrderFront:nil];
      [bob.window() orderFront:nil];
      runUntil([n = 0]() mutable { return ++n == 50; });
      save(NSMakeRect(0, 0, 1256, 476), file);
    }
  }
  [pool drain];
}

}  // namespace
}  // namespace wyltest
