#include <gtest/gtest.h>

#import "tests/objc/room/annasroom.h"
#import "tests/objc/room/watcher.h"
#include "tests/support/xserver.h"
#include "wyl/imscreen.h"
#import "wyl/objc/wylrenderadapters.h"
#import "wyl/objc/wylscreen.h"

#include "tests/support/xwindow.h"

namespace wyltest {
namespace {

class WYLScreenTest : public WYLRoomTest {
 protected:
  WYLScreenTest() {
    static const XServer display;  // As long as the process lives: AppKit connects once.
    screen().delegate = anna_;
  }
  ~WYLScreenTest() override { [watcher_ release]; }

  WYLScreen* screen() { return [WYLScreen getScreen:room_]; }

  Watcher* const watcher_ = [[Watcher alloc] init];
};

TEST_F(WYLScreenTest, SharesItsOwnAndShowsThoseOfOthers) {
  qelv::wyl::IMScreen& bobs = *qelv::wyl::IMScreen::getScreen(bob().room);
  EXPECT_EQ([screen() publishScreen:WYLScreen640 fps:15], WYL_Success);
  EXPECT_TRUE(runLoopUntil([&] { return [screen().publishedScreens count] == 1; }));
  WYLVideoDevice* const own = [screen().publishedScreens objectAtIndex:0];
  EXPECT_TRUE([anna_ hears:"onPublishScreenNotify: " + values::toCpp(own.id)]);
  EXPECT_EQ([own.publishedQualities getStreamCapability:WYLStreamMain].width, 640);
  EXPECT_EQ([own.publishedQualities getStreamCapability:WYLStreamMain].height, 360);
  [watcher_ setMirror:YES];  // It has shown the own camera.
  EXPECT_EQ([screen() attachRenderWithDeviceId:own.id render:watcher_], WYL_Success);
  EXPECT_TRUE([watcher_ sees]);
  EXPECT_FALSE([watcher_ getMirror]);
  EXPECT_EQ([screen() detachRenderWithDeviceId:own.id], WYL_Success);
  EXPECT_EQ([screen() unpublishScreen], WYL_Success);
  EXPECT_TRUE([anna_ hears:"onUnpublishScreenNotify: " + values::toCpp(own.id)]);

  const XWindow window("Notes", 320, 240);
  std::vector<qelv::wyl::ScreenWindow> screens;
  bobs.getScreenWindows(screens);
  ASSERT_EQ(screens.size(), 2u);
  EXPECT_EQ(bobs.publishScreen(screens[1]), WYL_Success);
  EXPECT_TRUE(runLoopUntil([&] { return [screen().publishedScreens count] == 1; }));
  NSString* const theirs = [[screen().publishedScreens objectAtIndex:0] id];
  EXPECT_EQ([screen() attachRenderWithDeviceId:theirs render:watcher_], WYL_Success);
  EXPECT_EQ([screen() subscribe:theirs], WYL_Success);
  EXPECT_TRUE([anna_ hears:"onSubscribeResult:deviceId: 0 " + values::toCpp(theirs)]);
  EXPECT_TRUE([watcher_ sees]);
  bobs.unpublishScreen();
  EXPECT_TRUE([anna_ hears:"onUnpublishScreenNotify: " + values::toCpp(theirs)]);
  EXPECT_EQ([watcher_ getVideoId], nil);  // Free for another one.
  EXPECT_EQ([room_.renders.adapters count], 0u);
}

}  // namespace
}  // namespace wyltest
