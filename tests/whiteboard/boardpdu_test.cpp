#include "wyl/whiteboard/boardpdu.h"

#include <gmock/gmock.h>

namespace rtcimp {
namespace {

using qelv::wyl::tagColor;
using qelv::wyl::Whiteboard;

TEST(BoardPduTest, ABoardComesAsItWasSentAndBelongsToTheSender) {
  const Whiteboard sent = {.boardId = "plan",
                           .ownerId = "bob",
                           .title = "Plan",
                           .desc = "x",
                           .bgUrl = "http://h/1?v=2",
                           .width = 1280,
                           .height = 720,
                           .color = {1, 200, 3, 255},
                           .usetoolimg = true};
  const auto message = CopyBoardToPdu(BoardOperation::share, sent, {.userId = "anna", .nodeId = 7});
  EXPECT_TRUE(message.IsInitialized());
  EXPECT_EQ(message.opertype(), 4u);
  EXPECT_EQ(message.opernodeid(), 7);

  const Whiteboard received = CopyBoardFromPdu(message);
  EXPECT_EQ(received.boardId, "plan");
  EXPECT_EQ(received.ownerId, "anna");
  EXPECT_EQ(received.title, "Plan");
  EXPECT_EQ(received.desc, "x");
  EXPECT_EQ(received.bgUrl, "http://h/1?v=2");
  EXPECT_EQ(received.width, 1280u);
  EXPECT_EQ(received.height, 720u);
  EXPECT_EQ(received.color, sent.color);
  EXPECT_TRUE(received.usetoolimg);
}

TEST(BoardPduTest, ReadsWhateverOthersWriteAsDescription) {
  const struct {
    std::string description;
    std::string text;
    bool usesToolImages;
  } cases[] = {
      {"just a text", "just a text", false},
      {"{}", "", false},
      {R"({"usetoolimg": true})", "", true},
      {R"({"desc": {"a": 1}, "usetoolimg": true})", R"({"desc": {"a": 1}, "usetoolimg": true})", false},
      {R"({"desc": "x", "usetoolimg": "yes"})", R"({"desc": "x", "usetoolimg": "yes"})", false},
      {"[1, 2]", "[1, 2]", false},
      {std::string(10'000, '['), std::string(10'000, '['), false},
  };
  for (const auto& c : cases) {
    room_pdu::UpdateBoardMsg message;
    message.mutable_board()->set_description(c.description);
    const Whiteboard board = CopyBoardFromPdu(message);
    EXPECT_EQ(board.desc, c.text);
    EXPECT_EQ(board.usetoolimg, c.usesToolImages) << c.description;
  }
}

TEST(BoardPduTest, ALogLineHasRoomForLongIds) {
  const Whiteboard board = {.boardId = std::string(600, 'x')};
  EXPECT_EQ(board.toString(), "boarid=" + std::string(504, 'x'));
  EXPECT_EQ(Whiteboard().toString(), "boarid=,toolbar=1,w*h=0*0,dw*dh=0*0,ownid=,parentid=0,winid=0");
}

}  // namespace
}  // namespace rtcimp
