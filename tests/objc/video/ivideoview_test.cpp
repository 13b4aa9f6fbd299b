#include "wyl/ivideoview.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <thread>
#include <utility>

#include "tests/objc/video/picture.h"
#include "tests/objc/video/widget.h"

namespace {

using namespace wyltest;
using qelv::wyl::IVideoRender;
using qelv::wyl::IVideoView;

constexpr uint32_t kBars = 0x249eed;

std::unique_ptr<IVideoRender> renderIn(const Widget& widget) {
  return std::unique_ptr<IVideoRender>(IVideoView::instance()->createRender(widget.handle()));
}

TEST(VideoViewTest, ShowsAVideoInEachOfTwoWidgetsAndFollowsTheirSize) {
  Widget left(0, 0, 300, 200), right(400, 0, 200, 300);
  const auto first = renderIn(left), second = renderIn(right);
  ASSERT_TRUE(first && second);

  first->RenderFrame(picture(600, 400, kGreen).get());
  second->RenderFrame(picture(400, 200, kWhite).get());
  EXPECT_TRUE(runLoopUntil([&] { return left.shows(kGreen, 5, 5) && left.shows(kGreen, 295, 195); }));
  EXPECT_TRUE(runLoopUntil([&] { return right.shows(kWhite, 5, 105) && right.shows(kWhite, 195, 195); }));
  EXPECT_TRUE(right.shows(kBars, 100, 90) && right.shows(kBars, 100, 210));

  left.resize(200, 400);
  EXPECT_TRUE(runLoopUntil([&] { return left.shows(kBars, 100, 100) && left.shows(kGreen, 100, 200); }));
  left.resize(350, 240);
  EXPECT_TRUE(runLoopUntil([&] { return left.shows(kGreen, 340, 230); }));
}

TEST(VideoViewTest, HasItsPictureInPlaceSoonAfterEachChangeOfSize) {
  Widget widget(0, 0, 300, 200);
  const auto render = renderIn(widget);
  const auto green = picture(300, 200, kGreen);
  render->RenderFrame(green.get());
  ASSERT_TRUE(runLoopUntil([&] { return widget.shows(kGreen, 9, 9); }));

  int looks = 0, black = 0;  // Is what a picture of another size leaves free.
  for (int change = 1; change <= 30; ++change) {
    const int width = 300 + change * 137 % 500, height = width * 2 / 3;
    widget.resize(width, height);
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(60);
    runLoopUntil([&] {
      render->RenderFrame(green.get());
      ++looks;
      black += widget.shows(kBlack, width / 9, height / 9) || widget.shows(kBlack, width * 8 / 9, height * 8 / 9);
      return std::chrono::steady_clock::now() > end;
    });
  }
  EXPECT_LT(black, looks / 5);
}

TEST(VideoViewTest, RendersCanBeDeletedWhileTheyShowPictures) {
  const Widget widget(0, 0, 300, 200);
  const auto green = picture(300, 200, kGreen);
  for (int round = 0; round < 20; ++round) {
    auto render = renderIn(widget);
    std::atomic<int> shown{0};
    std::jthread camera([&, show = render.get()](const std::stop_token& end) {
      for (; !end.stop_requested(); ++shown) show->RenderFrame(green.get());
    });
    EXPECT_TRUE(runLoopUntil([&] { return shown > round && (round > 0 || widget.shows(kGreen, 9, 9)); }));
    camera = {};  // The kit waits for the picture that is on its way. The display link goes on to draw.
    if (round % 2 == 1) {
      render.reset();
    } else {
      std::thread([render = std::move(render)] {}).join();
    }
  }
}

TEST(VideoViewTest, StaysQuietWhenItsWindowGoesFirst) {
  const auto green = picture(300, 200, kGreen);
  testing::internal::CaptureStderr();
  for (int round = 0; round < 10; ++round) {
    std::optional<Widget> widget(std::in_place, 0, 0, 300, 200);
    const auto render = renderIn(*widget);
    std::atomic<int> shown{0};
    const std::jthread camera([&](const std::stop_token& end) {
      for (; !end.stop_requested(); ++shown) render->RenderFrame(green.get());
    });
    EXPECT_TRUE(runLoopUntil([&] { return widget->shows(kGreen, 9, 9); }));
    widget->resize(400 + round, 300);  // The view makes itself as large, whenever it hears of that.
    widget.reset();
    shown = 0;
    EXPECT_TRUE(runLoopUntil([&] { return shown > round * 1000; }));
  }
  const std::string log = testing::internal::GetCapturedStderr();
  EXPECT_EQ(log.find("X-Windows error"), std::string::npos) << log;
}

TEST(VideoViewDeathTest, AnApplicationMayExitWhileItsViewsDraw) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto exitWhileDrawing = [] {
    const Widget widget(0, 0, 300, 200);
    const auto render = renderIn(widget);
    render->RenderFrame(picture(300, 200, kGreen).get());
    std::exit(0);
  };
  EXPECT_EXIT(exitWhileDrawing(), ::testing::ExitedWithCode(0), "");
}

TEST(VideoViewTest, HasNoRenderWithoutAWindow) {
  needsDisplay();
  EXPECT_EQ(IVideoView::instance()->createRender(nullptr), nullptr);
}

}  // namespace
