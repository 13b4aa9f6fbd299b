/*
 * Shares an X window from one participant to another and follows it from publishing to closing.
 * Callbacks add strings or ink counts to Arrivals, and the test waits on these before it takes the
 * next step. The picture is judged by its number of dark pixels, not by its exact content.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <memory>
#include <string>
#include <vector>

#include "tests/service/standinservice.h"
#include "tests/support/arrivals.h"
#include "tests/support/enginelogin.h"
#include "tests/support/participant.h"
#include "tests/support/xserver.h"
#include "wyl/devicemanager.h"
#include "wyl/imscreen.h"
#include "wyl/ivideorender.h"
#include "wyl/iwylengine.h"
#include "wyl/resultcode.h"

#include "tests/support/xwindow.h"  // After all others.

namespace {

using qelv::wyl::IMScreen;
using qelv::wyl::IVideoFrame;
using qelv::wyl::IWYLEngine;
using qelv::wyl::MultiDeviceManager;
using qelv::wyl::ScreenWindow;

/// Tells how much is written on what it shows.
class View final : public qelv::wyl::IVideoRender {
 public:
  // Runs while inks_ still exists, as members are destroyed after this body.
  ~View() override { notifyDestroy(); }

  void showsInk(int least) {
    inks_.next([least](int ink) { return ink >= least; }, "text");
  }

 private:
  int SetSize(int /*width*/, int /*height*/) override { return WYL_Success; }
  int RenderFrame(const IVideoFrame* frame) override {
    // Black in every pixel, it would pass for a page full of ink.
    if (frame == IVideoFrame::getBlackFrame()) return WYL_Success;
    int ink = 0;
    for (int y = 0; y < frame->height(); ++y) {
      // A pixel counts as ink when its brightness is below 100. Rows start strideY apart, which
      // can be more than the width.
      for (int x = 0; x < frame->width(); ++x) ink += frame->dataY()[y * frame->strideY() + x] < 100;
    }
    inks_.add(ink);
    return WYL_Success;
  }

  wyltest::Arrivals<int> inks_;
};

/// Writes down what becomes of shared screens.
class Person : private IMScreen::IListener {
 public:
  explicit Person(const std::string& userId) : participant_("lobby", userId) {
    participant_.room->setMultiDeviceManager(MultiDeviceManager::Create());
    // Set before joining, so that no notice about a screen comes too early to be heard.
    screen().setListener(this);
    EXPECT_EQ(participant_.join(), WYL_Success);
    participant_.hears("onConnectionStatus 5");
  }

  IMScreen& screen() { return *IMScreen::getScreen(participant_.room); }
  void hears(const std::string& what) {
    heard_.next([&](const std::string& heard) { return heard == what; }, what);
  }

 private:
  void onPublishScreenNotify(const ScreenWindow& screen) override { heard_.add("begins " + screen.name); }
  void onUnpublishScreenNotify(const ScreenWindow& screen) override { heard_.add("ends " + screen.name); }
  void onSubscribeResult(int result, const std::string& /*id*/) override {
    heard_.add("subscribed " + std::to_string(result));
  }

  wyltest::Participant participant_;
  wyltest::Arrivals<std::string> heard_;
};

class ScreenSharingTest : public testing::Test {
 protected:
  ScreenSharingTest() {
    setenv("WYL_SPEAKER", "/dev/null", /*replace=*/1);  // Nobody has to hear it, nor a sound server to be there.
    login_.to(service_);
    anna_ = std::make_unique<Person>("anna");
    ben_ = std::make_unique<Person>("ben");
  }
  // The body runs before the members are destroyed, so the engine is released while both persons,
  // the service and the display still exist.
  ~ScreenSharingTest() override { IWYLEngine::Instance()->release(); }

  const wyltest::XServer display_;
  wyltest::StandInService service_;
  std::unique_ptr<Person> anna_, ben_;

 private:
  wyltest::EngineLogin login_;
};

TEST_F(ScreenSharingTest, AWindowIsSeenByTheOthersUntilItIsClosed) {
  auto window = std::make_unique<wyltest::XWindow>("notes", 640, 360);
  std::vector<ScreenWindow> screens;
  ASSERT_EQ(anna_->screen().getScreenWindows(screens), WYL_Success);
  ASSERT_EQ(screens.size(), 2u);
  // The second entry is the window made above, as the name in the notices confirms.
  ASSERT_EQ(anna_->screen().publishScreen(screens[1]), WYL_Success);
  anna_->hears("begins notes");

  ben_->hears("begins notes");
  View view;
  ASSERT_EQ(ben_->screen().attachRender(screens[1].id, &view), WYL_Success);
  ASSERT_EQ(ben_->screen().subscribe(screens[1].id), WYL_Success);
  ben_->hears("subscribed 0");
  // Written once ben is subscribed; the twenty lines have to bring at least 1000 dark pixels into
  // a single frame.
  window->write(std::vector<std::string>(20, "What is written here is read by everybody."));
  view.showsInk(1000);

  window = nullptr;
  anna_->hears("ends notes");
  ben_->hears("ends notes");
  // Closing the window has already ended the sharing, so nothing is left to unpublish and the call
  // is refused.
  EXPECT_EQ(anna_->screen().unpublishScreen(), WYL_Error_Wrong_Status);
}

}  // namespace
