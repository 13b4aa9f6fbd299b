#include "demo/widget.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QElapsedTimer>
#include <QImage>
#include <QLabel>
#include <QPixmap>
#include <QScreen>
#include <QTimer>
#include <fstream>
#include <functional>
#include <optional>

#include "tests/console/consoleprocess.h"
#include "tests/service/standinservice.h"
#include "tests/support/arrivals.h"
#include "tests/support/folder.h"
#include "tests/support/pretendeddevices.h"
#include "tests/support/xserver.h"

namespace wyltest {
namespace {

/// A display and the toolkit on it, once for the process.
void needsWindows() {
  static const XServer server;
  static int count = 1;
  static char name[] = "test_demo", *arguments[] = {name, nullptr};
  static const auto* const application = new QApplication(count, arguments);
  ASSERT_NE(application, nullptr);
}

bool runLoopUntil(const std::function<bool()>& isSo) {
  QElapsedTimer patience;
  patience.start();
  QTimer ticks;
  ticks.start(10);
  while (!isSo()) {
    if (patience.hasExpired(60'000)) return false;
    QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
  }
  return true;
}

/// What pretended cameras show, above the middle.
enum class Picture { none, first, second };

class DemoTest : public testing::Test {
 protected:
  DemoTest() {
    needsWindows();
    open();
  }

  void open() {
    window_.emplace(Settings{.service = service_.url(),
                             .accessKey = "demo",
                             .secretKey = "demo-secret",
                             .user = "me",
                             .name = "Me",
                             .room = "lobby",
                             .log = folder_.path("demo.log")});
    window_->show();
  }

  QPushButton& button(const char* name) { return *window_->findChild<QPushButton*>(name); }
  void press(const char* name) { button(name).click(); }

  bool says(const QString& text) {
    auto* const status = window_->findChild<QLabel*>("errLab");
    return runLoopUntil([&] { return status->text().contains(text); });
  }
  bool offers(const char* name, const QString& text) {
    return runLoopUntil([&] { return button(name).isEnabled() && button(name).text() == text; });
  }

  void join() {
    press("engBtn");
    ASSERT_TRUE(says("初始化引擎成功"));
    press("joinBtn");
    ASSERT_TRUE(says("房间加入成功"));
  }

  /// As on the screen, whoever drew it.
  QColor colourOf(const char* area) {
    const auto* const widget = window_->findChild<QWidget*>(area);
    const QPoint place = widget->mapToGlobal(QPoint(widget->width() / 2, widget->height() * 45 / 100));
    return widget->screen()->grabWindow(0, place.x(), place.y(), 1, 1).toImage().pixelColor(0, 0);
  }
  Picture shownIn(const char* area) {
    const QColor colour = colourOf(area);
    const int red = colour.red(), green = colour.green(), blue = colour.blue();
    if (green > red + 80 || std::abs(green - blue) < 60) return Picture::none;
    return blue > green ? Picture::second : Picture::first;
  }
  bool shows(const char* area, Picture picture) {
    return runLoopUntil([&] { return shownIn(area) == picture; });
  }

  /// Somebody who shows one of two cameras.
  std::unique_ptr<ConsoleProcess> person(const std::string& name, int camera) {
    auto console = std::make_unique<ConsoleProcess>(service_.url(), name);
    console->type("init");
    console->sees({"onInitResult", "\"result\":0"});
    console->type("join lobby");
    console->sees({"onConnectionStatus", "\"status\":5"});
    console->type("getLocalCameras");
    std::string id = console->sees({"getLocalCameras", "synthetic-" + std::to_string(camera)});
    id.resize(id.find("\",\"realId\":\"synthetic-" + std::to_string(camera)));
    console->type("publishLocalCamera " + id.substr(id.rfind('"') + 1));
    console->sees({"onPublishLocalResult", "\"result\":0"});
    return console;
  }

  const PretendedDevices devices_;
  const Folder folder_;
  StandInService service_;
  std::optional<Widget> window_;
};

TEST_F(DemoTest, ThreeClicksShowACall) {
  const auto anna = person("anna", 2);
  join();
  const QColor empty = colourOf("localRender");
  press("attachLocal");
  EXPECT_TRUE(offers("attachLocal", "关闭视频"));
  EXPECT_TRUE(shows("localRender", Picture::first));
  EXPECT_TRUE(shows("remoteRender", Picture::second));

  press("audioBtn");
  EXPECT_TRUE(offers("audioBtn", "关闭音频"));
  anna->sees({"onMicrophoneStatusNotify", "\"status\":2", "me"});
  if (const char* const file = std::getenv("WYL_SCREENSHOT")) {  // For scripts/screenshot.
    EXPECT_TRUE(window_->screen()->grabWindow(0, 0, 0, window_->width(), window_->height()).save(file));
  }
  press("audioBtn");
  EXPECT_TRUE(offers("audioBtn", "打开音频"));

  press("leaveBtn");
  EXPECT_TRUE(offers("attachLocal", "打开视频"));
  for (const char* const area : {"localRender", "remoteRender"}) {
    EXPECT_TRUE(runLoopUntil([&] { return colourOf(area) == empty; })) << area;
  }
  anna->sees({"onUserLeaveNotify", "me"});
}

TEST_F(DemoTest, ShowsTheNextCameraWhenOneEnds) {
  const auto anna = person("anna", 2);
  join();
  ASSERT_TRUE(shows("remoteRender", Picture::second));
  const auto bob = person("bob", 1);
  bob->sees({"onUserJoinNotify", "me"});
  EXPECT_EQ(shownIn("remoteRender"), Picture::second);
  anna->type("leave");
  EXPECT_TRUE(shows("remoteRender", Picture::first));
  bob->type("unpublishLocalCamera");
  EXPECT_TRUE(shows("remoteRender", Picture::none));
}

TEST_F(DemoTest, SaysWhileTheServiceIsOutOfReach) {
  join();
  service_.staySilent(true);
  EXPECT_TRUE(says("正在连接，请稍候"));
  service_.staySilent(false);
  EXPECT_TRUE(says("房间加入成功"));
}

TEST_F(DemoTest, PicturesGrowWithTheWindow) {
  const auto anna = person("anna", 2);
  join();
  ASSERT_TRUE(shows("remoteRender", Picture::second));
  const auto* const area = window_->findChild<QWidget*>("remoteRender");
  const QSize before = area->size();
  window_->resize(window_->size() + QSize(300, 100));
  EXPECT_TRUE(runLoopUntil([&] { return area->size() == before + QSize(150, 100); }));
  EXPECT_TRUE(shows("remoteRender", Picture::second));
}

TEST_F(DemoTest, SaysWhatIsMissing) {
  press("leaveBtn");
  press("joinBtn");
  EXPECT_TRUE(says("房间加入失败"));
  press("attachLocal");
  EXPECT_TRUE(says("视频模块获取失败，请重试"));
  press("audioBtn");
  EXPECT_TRUE(says("音频模块获取失败，请重试"));
  EXPECT_TRUE(offers("attachLocal", "打开视频"));
  EXPECT_TRUE(offers("audioBtn", "打开音频"));

  service_.disappear();
  press("engBtn");
  EXPECT_TRUE(says("初始化引失败: time out"));
}

TEST_F(DemoTest, StartsAfreshAfterItWasRemoved) {
  const auto anna = person("anna", 2);
  join();
  press("attachLocal");
  ASSERT_TRUE(offers("attachLocal", "关闭视频"));
  anna->type("kickoutUser me");
  EXPECT_TRUE(says("kick off user by someone"));
  EXPECT_TRUE(offers("attachLocal", "打开视频"));
  service_.room("lobby").refuse(4711);
  press("joinBtn");
  EXPECT_TRUE(says("房间加入失败: 4711"));
  service_.room("lobby").refuse(0);
  press("joinBtn");
  EXPECT_TRUE(says("房间加入成功"));
}

TEST_F(DemoTest, NobodyElseWritesToItsTerminal) {
  static Arrivals<std::string> lines;
  const auto before = qInstallMessageHandler(
      [](QtMsgType, const QMessageLogContext&, const QString& text) { lines.add(text.toStdString()); });
  const auto anna = person("anna", 2);
  join();
  std::ofstream(folder_.path("film")) << "YUV4MPEG2 W16 H16 F15:1\nFRAME\n" << std::string(16 * 16 * 3 / 2, '\0');
  anna->type("publishFile \x1b[2J " + folder_.path("film"));
  const std::string line = "onPublishCameraNotify id = ?[2J";
  lines.next([&](const std::string& text) { return text == line; }, line);
  qInstallMessageHandler(before);
}

TEST_F(DemoTest, ClosesAtAnyMoment) {
  press("engBtn");
  open();
  join();
  press("joinBtn");
  open();
  join();
  press("attachLocal");
  press("audioBtn");
  window_.reset();
  EXPECT_TRUE(service_.room("lobby").users().empty());
}

}  // namespace
}  // namespace wyltest
