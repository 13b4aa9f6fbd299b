/*
 * Feeds a RenderManager from both sides: a test says which camera has which track, attaches views
 * to cameras, pushes pictures through a HandTrack and compares what each view wrote down. A view's
 * record is text in order of arrival, so one comparison covers content, order and whatever should
 * be absent. Reading a record empties it, so the next expectation covers only what came since. The
 * last two tests add threads, to delete or detach a render while pictures are being shown.
 */
#include "wyl/videorender/rendermanager.h"

#include <gtest/gtest.h>

#include <atomic>
#include <memory>
#include <thread>

#include "tests/mediaext/handcamera.h"
#include "tests/support/clock.h"
#include "tests/support/event.h"
#include "tests/support/loggedlines.h"
#include "tests/support/patience.h"
#include "tests/videorender/handtrack.h"
#include "wyl/resultcode.h"
#include "wyl/thread/threadmanager.h"

namespace {

using qelv::wyl::IVideoFrame;
using rtcimp::MediaId;
using wyltest::HandTrack;

class View : public qelv::wyl::IVideoRender {
 public:
  // Notifies in the body of the destructor, while the record and the overrides still exist:
  // another thread may be inside RenderFrame at this moment.
  ~View() override { notifyDestroy(); }

  int SetSize(int width, int height) override {
    seen += "size " + std::to_string(width) + "x" + std::to_string(height) + " ";
    return 0;
  }
  int RenderFrame(const IVideoFrame* frame) override {
    // The black frame is known by its address, so a dark picture still counts as a picture and is
    // noted by its width.
    seen += frame == IVideoFrame::getBlackFrame() ? "black " : std::to_string(frame->width()) + " ";
    return 0;
  }

  /// What it was shown since the last time.
  std::string takeSeen() { return std::exchange(seen, ""); }

 private:
  std::string seen;
};

class RenderManagerTest : public testing::Test {
 protected:
  const MediaId annasCamera{.userId = "anna", .deviceId = "camera"}, bensCamera{.userId = "ben", .deviceId = "camera"};
  const rtc::scoped_refptr<HandTrack> track = HandTrack::Create(), other = HandTrack::Create();
  rtcimp::RenderManager renders;
  // Declared after the manager and so destroyed before it, which keeps the manager there while the
  // views notify.
  View view, second;

  static void show(HandTrack& track, int width = 64) { track.deliver(wyltest::quarteredFrame(width, 48)); }
};

TEST_F(RenderManagerTest, EveryRenderIsToldTheSizeBeforeItsFirstPicture) {
  ASSERT_EQ(renders.AttachRender(annasCamera, &view), WYL_Success);  // Before there are pictures.
  renders.NodifyVideoOn(annasCamera, track);
  show(*track);
  show(*track);
  ASSERT_EQ(renders.AttachRender(annasCamera, &second), WYL_Success);
  show(*track);
  show(*track, 32);
  // Two equal pictures bring one size. The second view came after them, so it gets its own size
  // before the third picture, and both hear of 32x48 once, when it changes.
  EXPECT_EQ(view.takeSeen(), "size 64x48 64 64 64 size 32x48 32 ");
  EXPECT_EQ(second.takeSeen(), "size 64x48 64 size 32x48 32 ");
}

TEST_F(RenderManagerTest, ARenderMayWaitForACameraThatNobodyHasYet) {
  ASSERT_EQ(renders.AttachRender({.deviceId = "camera"}, &view), WYL_Success);
  renders.NodifyVideoOn(annasCamera, track);
  show(*track);
  EXPECT_EQ(view.takeSeen(), "size 64x48 64 ");

  ASSERT_EQ(renders.AttachRender({.deviceId = "tele"}, &second), WYL_Success);
  EXPECT_EQ(renders.DetachRender({.userId = "anna", .deviceId = "tele"}), WYL_Success);
}

TEST_F(RenderManagerTest, AVideoThatEndsIsBlackUntilItBeginsAgain) {
  ASSERT_EQ(renders.AttachRender(annasCamera, &view), WYL_Success);
  renders.NodifyVideoOn(annasCamera, track);
  show(*track);
  renders.NodifyVideoOff(annasCamera);
  EXPECT_FALSE(track->isWatched());
  EXPECT_EQ(view.takeSeen(), "size 64x48 64 black ");

  renders.NodifyVideoOn(annasCamera, other);
  show(*other);
  // No new size is expected: the other track also has 64x48, and the black in between does not
  // undo what the view was told.
  EXPECT_EQ(view.takeSeen(), "64 ");
}

TEST_F(RenderManagerTest, WhoeverIsDetachedEndsBlack) {
  renders.NodifyVideoOn(annasCamera, track);
  const auto attachBoth = [&] {
    ASSERT_EQ(renders.AttachRenderAndVideo(annasCamera, &view), WYL_Success);
    ASSERT_EQ(renders.AttachRender(annasCamera, &second), WYL_Success);
    show(*track);
    // Drops what attaching and earlier rounds left, such as the black from detaching the second
    // view, so that each round starts with empty records.
    view.takeSeen(), second.takeSeen();
  };

  attachBoth();
  EXPECT_EQ(renders.getRender(annasCamera), &view);
  renders.DetachRender(&view);
  show(*track);
  EXPECT_EQ(view.takeSeen(), "black ");
  EXPECT_EQ(second.takeSeen(), "64 ");
  renders.DetachRender(&second);

  attachBoth();
  renders.DetachRenderOfPreview(annasCamera);
  show(*track);
  EXPECT_EQ(view.takeSeen(), "black ");
  EXPECT_EQ(second.takeSeen(), "64 ");
  EXPECT_EQ(renders.DetachRender(annasCamera), WYL_Success);
  EXPECT_EQ(renders.DetachRender(annasCamera), WYL_Error_Not_Found);
  EXPECT_EQ(second.takeSeen(), "black ");

  attachBoth();
  renders.DetachAllRender();
  show(*track);
  EXPECT_EQ(view.takeSeen(), "black ");
  EXPECT_EQ(second.takeSeen(), "black ");
}

TEST_F(RenderManagerTest, ARenderShowsOneVideoAtATime) {
  EXPECT_EQ(renders.AttachRender(annasCamera, nullptr), WYL_Error_Invalid_Arg);
  ASSERT_EQ(renders.AttachRender(annasCamera, &view), WYL_Success);
  ASSERT_EQ(renders.AttachRender(bensCamera, &view), WYL_Success);  // Nothing was shown yet.
  renders.NodifyVideoOn(annasCamera, track);
  renders.NodifyVideoOn(bensCamera, other);
  show(*track, 32);
  show(*other);
  // Anna's 32 is absent, as the second attach had moved the view to Ben before any picture. Now
  // that it has shown one, moving it back must be refused.
  EXPECT_EQ(view.takeSeen(), "black size 64x48 64 ");
  EXPECT_EQ(renders.AttachRender(annasCamera, &view), WYL_Error_Invalid_Arg);
}

TEST_F(RenderManagerTest, RendersFollowASwitchOfCameras) {
  const MediaId back{.userId = "anna", .deviceId = "back"}, tele{.userId = "anna", .deviceId = "tele"};
  renders.NodifyVideoOn(annasCamera, track);
  renders.NodifyVideoOn(tele, other);
  ASSERT_EQ(renders.AttachRender(annasCamera, &view), WYL_Success);
  ASSERT_EQ(renders.AttachRender(tele, &second), WYL_Success);

  renders.SwitchRender(annasCamera, back);  // In the same track.
  show(*track);
  EXPECT_EQ(view.takeSeen(), "size 64x48 64 ");
  EXPECT_EQ(renders.getRender(back), &view);

  renders.SwitchRender(back, tele);  // That has pictures of its own, and a viewer.
  // Were the view still on the first track, this width would appear in its record as a new size
  // and a 32.
  show(*track, 32);
  show(*other);
  EXPECT_EQ(view.takeSeen(), "64 ");
  EXPECT_EQ(second.takeSeen(), "size 64x48 64 ");
}

TEST_F(RenderManagerTest, RendersMayBeDeletedWhilePicturesArrive) {
  renders.NodifyVideoOn(annasCamera, track);
  std::atomic<bool> ends{false};
  std::thread decoder([&] {
    while (!ends) show(*track);
  });
  for (int round = 0; round < 200; ++round) {
    // Dies at the end of each round while the decoder keeps delivering, so its destructor must get
    // it out of the manager before its memory goes.
    auto shortLived = std::make_unique<View>();
    ASSERT_EQ(renders.AttachRender(annasCamera, shortLived.get()), WYL_Success);
  }
  ends = true;
  decoder.join();
  EXPECT_EQ(renders.getRender(annasCamera), nullptr);
}

TEST_F(RenderManagerTest, TheLogSaysWhatARenderDoesWrong) {
  struct Careless final : qelv::wyl::IVideoRender {  // Its destructor tells nobody.
    int SetSize(int /*width*/, int /*height*/) override { return 0; }
    int RenderFrame(const IVideoFrame* frame) override {
      if (frame == IVideoFrame::getBlackFrame()) return 0;
      shows.happened();
      return mayGoOn.waited() ? 0 : 1;
    }
    wyltest::Event shows, mayGoOn;
  };
  const wyltest::LoggedLines log(rtc::LS_WARNING);
  auto careless = std::make_unique<Careless>();
  renders.NodifyVideoOn(annasCamera, track);
  ASSERT_EQ(renders.AttachRender(annasCamera, careless.get()), WYL_Success);
  std::jthread decoder([&] { show(*track); });
  ASSERT_TRUE(careless->shows.waited());
  // Needs a thread of its own: if detaching waits for the RenderFrame in progress, the test must
  // remain free to release it below.
  std::jthread kit([&] { renders.DetachRender(careless.get()); });
  EXPECT_TRUE(wyltest::comesTrue([&] {
    // The clock moves on with each try, because the detaching thread may not have begun to wait at
    // the first. The empty call gives the network thread a turn before the log is read.
    wyltest::Clock::advance(3000);
    rtcimp::ThreadManagerImp::Instance()->getNetworkThread()->BlockingCall([] {});
    return !log.with("RenderFrame has not returned").empty();
  }));
  careless->mayGoOn.happened();
  decoder.join(), kit.join();
  careless.reset();
  EXPECT_EQ(log.with("notifyDestroy").size(), 1u);
}

}  // namespace
