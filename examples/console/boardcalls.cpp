#include <algorithm>
#include <vector>

#include "roomcalls.h"
#include "wyl/imwhiteboard.h"

using namespace qelv::wyl;
using Arguments = Console::Arguments;

namespace {

/// Empty when there is none of that id.
Whiteboard boardWith(IMWhiteboard& module, const std::string& id) {
  std::vector<Whiteboard> boards;
  module.getBoardList(boards);
  const auto found = std::ranges::find(boards, id, &Whiteboard::boardId);
  return found == boards.end() ? Whiteboard() : *found;
}

}  // namespace

void RoomCalls::addBoardCalls() {
  const auto ofBoards = [this](const char* usage, const char* help, auto call) {
    add(usage, help, &IMWhiteboard::getWhiteboard, call);
  };
  ofBoards("createBoard BOARD WIDTH HEIGHT [FILE]", "makes a whiteboard, on an image if you like",
           [this](IMWhiteboard& w, const Arguments& a) {
             return w.createBoard({.boardId = a[0],
                                   .ownerId = self_.userId,
                                   .title = a[0],
                                   .bgUrl = a[3],
                                   .width = static_cast<uint32_t>(number(a[1])),
                                   .height = static_cast<uint32_t>(number(a[2]))});
           });
  ofBoards("shareBoard BOARD", "shows it to everybody",
           [](IMWhiteboard& w, const Arguments& a) { return w.shareBoard(a[0]); });
  ofBoards("closeBoard BOARD", "ends that", [](IMWhiteboard& w, const Arguments& a) { return w.closeBoard(a[0]); });
  ofBoards("removeBoard BOARD", "removes a whiteboard",
           [](IMWhiteboard& w, const Arguments& a) { return w.removeBoard(a[0]); });
  ofBoards("updateBoard BOARD TITLE", "gives it another title", [](IMWhiteboard& w, const Arguments& a) {
    Whiteboard board = boardWith(w, a[0]);
    board.title = a[1];
    return w.updateBoard(a[0], board);
  });
  ofBoards("getBoardList", "the whiteboards",
           [](IMWhiteboard& w, const Arguments&) { return list(w, &IMWhiteboard::getBoardList, "boards"); });
  ofBoards("getSharedBoardList", "those that everybody is to see",
           [](IMWhiteboard& w, const Arguments&) { return list(w, &IMWhiteboard::getSharedBoardList, "boards"); });
  ofBoards("setBackground BOARD FILE", "puts an own whiteboard on another image",
           [](IMWhiteboard& w, const Arguments& a) { return w.setBackground(a[0], a[1], 5000); });
  ofBoards("setBackgroundColor BOARD RED GREEN BLUE ALPHA", "colours a whiteboard, here only",
           [](IMWhiteboard& w, const Arguments& a) {
             return w.setBackground(a[0], number(a[1]), number(a[2]), number(a[3]), number(a[4]));
           });
  ofBoards("setWidth BOARD WIDTH", "changes it here only",
           [](IMWhiteboard& w, const Arguments& a) { return w.setWidth(a[0], number(a[1])); });
  ofBoards("setHeight BOARD HEIGHT", "changes it here only",
           [](IMWhiteboard& w, const Arguments& a) { return w.setHeight(a[0], number(a[1])); });
  ofBoards("attachBoard BOARD WINDOW", "names the window for a whiteboard",
           [](IMWhiteboard& w, const Arguments& a) { return w.attachBoard(a[0], number(a[1])); });
  ofBoards("detachBoard BOARD", "ends that", [](IMWhiteboard& w, const Arguments& a) { return w.detachBoard(a[0]); });
}
