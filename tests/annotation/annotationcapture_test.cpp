#include "wyl/annotation/annotationcapture.h"

#include <gmock/gmock.h>

#include <fstream>
#include <string_view>
#include <utility>

#include "tests/support/clock.h"
#include "tests/support/fakeimages.h"
#include "tests/support/fakeroom.h"
#include "tests/support/folder.h"
#include "wyl/annotation/annotationinternalimp.h"
#include "wyl/resultcode.h"

namespace rtcimp {
namespace {

using namespace std::string_view_literals;
using qelv::wyl::AnnotationToolType;
using qelv::wyl::IMAnnotation;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using wyltest::FakeRoom;

/// "anna" has a pointer; "ben" is here, too.
class AnnotationCaptureTest : public testing::Test {
 protected:
  AnnotationCaptureTest() {
    room_.list({FakeRoom::entry("ben", "Ben", 2)});
    room_.onSdkThread([this] { module_.addAnnotationModule({"board", "ben", 1000, 500, {0, 0, 1000, 500}}); });
  }
  ~AnnotationCaptureTest() override { IMAnnotation::destoryAnnotaion(hand_); }

  std::vector<std::string> listed(IMAnnotation* hand) {
    std::vector<std::string> jsons;
    EXPECT_EQ(hand->getAnnotationList(jsons), WYL_Success);
    return jsons;
  }

  FakeRoom room_;
  wyltest::FakeImages images_;
  AnnotationInternalImp module_{room_, images_};
  IMAnnotation* const hand_ = IMAnnotation::create(false, false, true, &module_);
};

TEST_F(AnnotationCaptureTest, DrawsOnBoards) {
  EXPECT_EQ(hand_->start(), WYL_Error_Wrong_Status);
  hand_->setBoardId("board");
  EXPECT_EQ(hand_->setCurrentType(AnnotationToolType::line), WYL_Error_Wrong_Status);
  EXPECT_EQ(hand_->start(), WYL_Success);
  EXPECT_EQ(hand_->TouchDown(1, 2), WYL_Success);  // With the mouse.
  EXPECT_EQ(hand_->TouchUp(3, 4), WYL_Success);
  EXPECT_THAT(listed(hand_), IsEmpty());

  EXPECT_EQ(hand_->setCurrentType(AnnotationToolType::line), WYL_Success);
  EXPECT_EQ(hand_->setLineWidth(1001), WYL_Error_Invalid_Arg);
  EXPECT_EQ(hand_->setLineWidth(7), WYL_Success);
  EXPECT_EQ(
      hand_->getToolbar(),
      (qelv::wyl::AnnotationToolbar{
          .tool = AnnotationToolType::line, .lineWidth = 7, .lineColor = {255, 0, 0}, .fillColor = {255, 0, 0, 0}}));
  hand_->TouchDown(1, 2);
  hand_->MoveTo(50, 60);
  EXPECT_THAT(listed(hand_), IsEmpty());
  EXPECT_EQ(hand_->TouchUp(3, 4), WYL_Success);
  EXPECT_EQ(hand_->setCurrentType(AnnotationToolType::polyline), WYL_Success);
  hand_->TouchDown(1, 1);
  hand_->MoveTo(2, 2);
  EXPECT_EQ(hand_->TouchUp(3, 1), WYL_Success);
  const auto line = AllOf(HasSubstr(R"("line_width_":7)"), HasSubstr(R"([{"x":1,"y":2},{"x":3,"y":4}])"),
                          HasSubstr(R"("object_rect_":{"bottom":5,"left":1,"right":4,"top":2})"));
  EXPECT_THAT(listed(hand_), ElementsAre(line, HasSubstr(R"([{"x":1,"y":1},{"x":2,"y":2},{"x":3,"y":1}])")));
  EXPECT_EQ(room_.sent.size(), 2);

  EXPECT_EQ(hand_->setCurrentType(AnnotationToolType::hlight_point), WYL_Success);
  hand_->TouchDown(5, 5);
  EXPECT_EQ(listed(hand_).size(), 3);
  EXPECT_EQ(hand_->setCurrentType(AnnotationToolType::eraser_line), WYL_Success);
  hand_->MoveTo(2, 3);  // Above the board.
  EXPECT_EQ(hand_->TouchDown(2, 501), WYL_Failture);
  EXPECT_EQ(listed(hand_).size(), 2);
  hand_->MoveTo(2, 3);
  EXPECT_THAT(listed(hand_), IsEmpty());
  hand_->stop();
  EXPECT_EQ(hand_->undo(), WYL_Success);
  EXPECT_EQ(listed(hand_).size(), 2);
}

TEST_F(AnnotationCaptureTest, HasTheToolsOfHands) {
  hand_->setBoardId("board");
  hand_->start();
  int inHand = 1;
  for (const auto& [tool, result] : {
           std::pair(0x2u, WYL_Success),
           {0x20u, WYL_Success},
           {0x80u, WYL_Success},
           {0u, WYL_Error_Invalid_Arg},
           {0x3u, WYL_Error_Invalid_Arg},
           {0x4000u, WYL_Error_Null_Pointer},
           {0x8000u, WYL_Error_Invalid_Arg},
           {0x10000u, WYL_Error_Invalid_Arg},
           {0x80000000u, WYL_Error_Invalid_Arg},
           {0x1u, WYL_Success},
       }) {
    EXPECT_EQ(hand_->setCurrentType(static_cast<AnnotationToolType>(tool)), result) << tool;
    if (result == WYL_Success) inHand = static_cast<int>(tool);
    EXPECT_EQ(static_cast<int>(hand_->getToolbar().tool), inHand);
  }
}

TEST_F(AnnotationCaptureTest, ErasesOnlyWhatItTouches) {
  hand_->setBoardId("board");
  hand_->start();
  hand_->setCurrentType(AnnotationToolType::line);
  for (const int y : {100, 200, 300}) {
    hand_->TouchDown(10, y);
    hand_->TouchUp(500, y);
  }
  room_.sent.clear();
  hand_->setCurrentType(AnnotationToolType::eraser_line);
  hand_->TouchDown(250, 150);
  EXPECT_THAT(room_.sent, IsEmpty());
  EXPECT_EQ(hand_->MoveTo(250, 250), WYL_Success);  // Fast.
  EXPECT_EQ(room_.sent.size(), 1);
  EXPECT_EQ(listed(hand_).size(), 2);
  hand_->undo();
  EXPECT_EQ(room_.sent.size(), 2);
  EXPECT_EQ(listed(hand_).size(), 3);
}

TEST_F(AnnotationCaptureTest, DrawsOnTheScreensOfOthers) {
  hand_->setDesktop(0);
  hand_->setTargetId("screen");
  hand_->setTargetUserId("ben");
  hand_->start();
  hand_->setCurrentType(AnnotationToolType::rectangle);
  hand_->TouchDown(1, 2);
  EXPECT_EQ(hand_->TouchUp(3, 4), WYL_Success);
  ASSERT_EQ(room_.sent.size(), 1);
  EXPECT_EQ(room_.sent[0].type, room_pdu::ANNOTATION_MSG);
  EXPECT_EQ(room_.sent[0].toNodeId, 2);
  EXPECT_EQ(hand_->undo(), kBoardFailure);

  // As if "ben" had drawn the same here.
  IMAnnotation* const own = IMAnnotation::create(false, false, true, &module_);
  own->setDesktop(0);
  own->setTargetId("screen");
  const auto receive = [&] { room_.receive(module_, room_pdu::ANNOTATION_MSG, 2, room_.sent.back().body); };
  receive();
  EXPECT_THAT(listed(own), IsEmpty());
  own->start();
  receive();
  EXPECT_THAT(listed(own),
              ElementsAre(AllOf(HasSubstr(R"("user_id_":"ben")"), HasSubstr(R"([{"x":1,"y":2},{"x":3,"y":4}])"))));
  EXPECT_EQ(listed(hand_).size(), 1);

  own->setTargetId("");
  hand_->setCurrentType(AnnotationToolType::eraser_line);
  hand_->TouchDown(2, 3);
  receive();
  EXPECT_THAT(listed(own), IsEmpty());

  hand_->setCurrentType(AnnotationToolType::line);
  hand_->setTargetUserId("nobody");
  hand_->TouchDown(1, 2);
  EXPECT_EQ(hand_->TouchUp(3, 4), WYL_Error_Not_Found);
  EXPECT_THAT(listed(hand_), IsEmpty());

  hand_->setTargetUserId("ben");
  hand_->setCurrentType(AnnotationToolType::polyline);
  hand_->TouchDown(5, 5);
  EXPECT_EQ(hand_->TouchUp(5, 5), WYL_Success);
  EXPECT_EQ(listed(hand_).size(), 1) << "a dot";
  IMAnnotation::destoryAnnotaion(own);
}

TEST_F(AnnotationCaptureTest, MarksGoWithTheirHand) {
  const auto begin = [this] {
    IMAnnotation* const hand = IMAnnotation::create(false, false, true, &module_);
    hand->setDesktop(0);
    hand->setTargetId("screen");
    return hand;
  };
  IMAnnotation* const own = begin();
  own->start();
  const auto countMarks = [&] {  // On the own screen, after it has got what was sent to "ben".
    for (const FakeRoom::Sent& sent : std::exchange(room_.sent, {})) {
      room_.receive(module_, room_pdu::ANNOTATION_MSG, 2, sent.body);
    }
    return listed(own).size();
  };
  const auto point = [&](IMAnnotation* hand) {
    hand->start();
    hand->setCurrentType(AnnotationToolType::hlight_point);
    EXPECT_EQ(hand->TouchDown(5, 5), WYL_Success);
  };
  for (const auto end : {+[](IMAnnotation* hand) { hand->setCurrentType(AnnotationToolType::line); },
                         +[](IMAnnotation* hand) { hand->clear(qelv::wyl::ClearType::all); },
                         +[](IMAnnotation* hand) { hand->setTargetUserId(""); },
                         +[](IMAnnotation* hand) { hand->stop(); }, +[](IMAnnotation* /*hand*/) {}}) {
    IMAnnotation* const hand = begin();
    hand->setTargetUserId("ben");
    point(hand);
    EXPECT_EQ(countMarks(), 1);
    end(hand);
    IMAnnotation::destoryAnnotaion(hand);
    EXPECT_EQ(countMarks(), 0);
  }
  IMAnnotation::destoryAnnotaion(own);

  hand_->setBoardId("board");
  point(hand_);
  IMAnnotation* const other = IMAnnotation::create(false, false, true, &module_);
  other->setBoardId("board");
  EXPECT_EQ(listed(other).size(), 1);
  hand_->setBoardId("");
  EXPECT_THAT(listed(other), IsEmpty());
  EXPECT_EQ(room_.sent.size(), 2);
  IMAnnotation::destoryAnnotaion(other);
}

TEST_F(AnnotationCaptureTest, PutsImagesOntoBoards) {
  const wyltest::Clock::Stop stop;
  struct Deletions final : qelv::wyl::IMAnnotationInternal::IListener {
    void onAnnotationDelNotify(const std::string& /*boardId*/, const std::string& /*id*/) override { ++count; }
    int count = 0;
  } deletions;
  module_.setListener(&deletions);
  const wyltest::Folder folder;
  const std::string cat = folder.path("cat.png");
  std::ofstream(cat, std::ios::binary) << "\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\x07\xd0\0\0\x01\x90"sv;  // 2000 x 400
  hand_->setBoardId("board");
  hand_->start();
  EXPECT_EQ(hand_->setNewfile(""), WYL_Error_Invalid_Arg);
  EXPECT_EQ(hand_->setNewfile("/no/file"), kBoardFailure);
  for (int i = 0; i < 3; ++i) EXPECT_EQ(hand_->setNewfile(cat), WYL_Success);
  EXPECT_EQ(listed(hand_).size(), 3);  // The others have to wait.
  const auto finish = [this](size_t index, const std::string& url) {
    room_.onSdkThread([&] { wyltest::FakeImages::Done(images_.asked.at(index).done)(url); });
  };
  finish(0, "");
  EXPECT_EQ(deletions.count, 1);
  room_.sendResult = WYL_Error_Network_Failure;
  finish(1, "http://service/1");
  room_.sendResult = WYL_Success;
  EXPECT_EQ(hand_->undo(), WYL_Success);
  finish(2, "http://service/2");
  EXPECT_EQ(std::exchange(room_.sent, {}).size(), 1);  // The undo.
  wyltest::Clock::skip(1'100);
  EXPECT_EQ(hand_->redo(), WYL_Success);
  EXPECT_THAT(listed(hand_), ElementsAre(AllOf(HasSubstr(R"("h":194.0)"), HasSubstr(R"("ox":30.0,"oy":20.0)"),
                                               HasSubstr(R"("url":"http://service/1","w":970.0)"), HasSubstr(cat)),
                                         HasSubstr(R"("ox":60.0,"oy":40.0)")));
  EXPECT_EQ(room_.sent.size(), 2);
  module_.setListener(nullptr);
}

TEST_F(AnnotationCaptureTest, TakesItsPlaceFromARender) {
  struct Render final : qelv::wyl::IVideoRender {
    ~Render() override { notifyDestroy(); }
    int SetSize(int /*width*/, int /*height*/) override { return WYL_Success; }
    int RenderFrame(const qelv::wyl::IVideoFrame* /*frame*/) override { return WYL_Success; }
    int GetWindowId(int* windowId) override {
      *windowId = 7;
      return WYL_Success;
    }
    int SetAnnotation(IMAnnotation* newHand) override {
      hand = newHand;
      return WYL_Success;
    }
    IMAnnotation* hand = nullptr;
  };
  Render first;
  {
    Render second;
    hand_->setVideoRender(&first);
    EXPECT_EQ(hand_->start(), WYL_Success);
    EXPECT_EQ(first.hand, hand_);
    hand_->setVideoRender(&second);
    EXPECT_EQ(first.hand, nullptr);
    EXPECT_EQ(second.hand, hand_);
  }
  IMAnnotation* const other = IMAnnotation::create(false, false, true, &module_);
  other->setVideoRender(&first);
  IMAnnotation::destoryAnnotaion(other);
  EXPECT_EQ(first.hand, nullptr);
}

}  // namespace
}  // namespace rtcimp
