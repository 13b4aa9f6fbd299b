#include "boardcallbacks.h"

#include "records.h"

using namespace qelv::wyl;

namespace {

void print(const char* callback, const Whiteboard& board) {
  JsonLine line("callback", callback);
  addFields(line, board);
}

}  // namespace

void BoardCallbacks::onCreateBoardNotify(const Whiteboard& board) { print("onCreateBoardNotify", board); }

void BoardCallbacks::onRemoveBoardNotify(const std::string& boardId) {
  JsonLine("callback", "onRemoveBoardNotify").add("boardId", boardId);
}

void BoardCallbacks::onUpdateBoardNotify(const Whiteboard& board) { print("onUpdateBoardNotify", board); }

void BoardCallbacks::onShareBoardNotify(const Whiteboard& board) { print("onShareBoardNotify", board); }

void BoardCallbacks::onCloseBoardNotify(const std::string& boardId) {
  JsonLine("callback", "onCloseBoardNotify").add("boardId", boardId);
}

void BoardCallbacks::onSaveResultNotify(int32_t result, const std::string& message) {
  JsonLine("callback", "onSaveResultNotify").add("result", result).add("message", message);
}
