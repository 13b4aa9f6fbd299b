// What it costs to show a received video (1280x720, 30 pictures a second) in a window of 640x360: through a
// `WYLVideoView` of an AppKit window, and through `IVideoView` in a window of another toolkit. Both get the pictures as
// the kit hands them out. `..._percent` is the time of this process in percent of one processor; the X server has its
// own. Software draws, unless the display has hardware for OpenGL.

#import <AppKit/AppKit.h>
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <memory>
#include <thread>
#include <vector>

#include "objc/platform/dispatch.h"
#include "objc/platform/mainloop.h"
#include "tests/objc/video/picture.h"
#include "wyl/ivideorender.h"
#include "wyl/ivideoview.h"
#import "wyl/objc/wylvideorendereradapter.h"
#import "wyl/objc/wylvideoview.h"

#include "tests/objc/video/widget.h"

namespace {

using qelv::wyl::IVideoRender;
using std::chrono::milliseconds;
using Clock = std::chrono::steady_clock;

constexpr int kWidth = 640, kHeight = 360;
constexpr int kPictures = 150;

double processorSeconds() {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  const auto toSeconds = [](const timeval& time) { return static_cast<double>(time.tv_sec) + time.tv_usec / 1e6; };
  return toSeconds(usage.ru_utime) + toSeconds(usage.ru_stime);
}

/// In percent of one processor.
double costOf(IVideoRender& render) {
  std::vector<std::unique_ptr<qelv::wyl::IVideoFrame>> film;
  for (const uint32_t colour : {wyltest::kGreen, wyltest::kRed, wyltest::kBlue}) {
    film.push_back(wyltest::picture(1280, 720, colour));
  }
  bool isOver = false;  // Of the main thread.
  Clock::time_point begin;
  double used = 0;
  std::thread decoder([&] {
    render.SetSize(1280, 720);
    for (int i = -10; i < kPictures; ++i) {  // The first ones set up what draws.
      if (i == 0) begin = Clock::now();
      if (i == 0) used = processorSeconds();
      render.RenderFrame(film[static_cast<size_t>(i + 12) % film.size()].get());
      std::this_thread::sleep_for(milliseconds(1000) / 30);
    }
    used = processorSeconds() - used;
    dispatch_async(dispatch_get_main_queue(), [&] { isOver = true; });
  });
  wyltest::runLoopUntil([&] { return isOver; });
  decoder.join();
  return 100 * used / std::chrono::duration<double>(Clock::now() - begin).count();
}

double costOfWindow() {
  const wyltest::Widget widget(0, 0, kWidth, kHeight);
  const std::unique_ptr<IVideoRender> render(qelv::wyl::IVideoView::instance()->createRender(widget.handle()));
  return costOf(*render);
}

double costOfView() {
  @autoreleasepool {
    const NSRect place = NSMakeRect(0, 0, kWidth, kHeight);
    NSWindow* const window = [[NSWindow alloc] initWithContentRect:place
                                                         styleMask:NSBorderlessWindowMask
                                                           backing:NSBackingStoreBuffered
                                                             defer:NO];
    WYLVideoView* const view = [[[WYLVideoView alloc] initWithFrame:place] autorelease];
    [[window contentView] addSubview:view];
    [window orderFront:nil];
    WYLVideoRendererAdapter* const adapter = [[WYLVideoRendererAdapter alloc] initWithRenderer:view
                                                                                      deviceId:@"camera"
                                                                                      isScreen:NO];
    const double cost = costOf(*static_cast<IVideoRender*>(adapter.nativeVideoRenderer));
    [adapter release];
    [window close];  // Releases it, too.
    return cost;
  }
}

void Show(benchmark::State& state) {
  wyltest::needsDisplay();
  if (!platform::startMainLoop()) return state.SkipWithError("no display");
  double window = 0, view = 0;
  for (auto _ : state) {
    window += costOfWindow();
    view += costOfView();
  }
  state.counters["window_percent"] = window / static_cast<double>(state.iterations());
  state.counters["view_percent"] = view / static_cast<double>(state.iterations());
}
BENCHMARK(Show)->UseRealTime()->Iterations(4)->Unit(benchmark::kSecond);

}  // namespace
