#ifndef EXAMPLES_CONSOLE_BOARDCALLBACKS_H_
#define EXAMPLES_CONSOLE_BOARDCALLBACKS_H_

#include <cstdint>
#include <string>

#include "wyl/imwhiteboard.h"

/// Prints every callback about a room's whiteboards.
class BoardCallbacks final : public qelv::wyl::IMWhiteboard::IListener {
 public:
  void listenTo(qelv::wyl::IRoom* room) { qelv::wyl::IMWhiteboard::getWhiteboard(room)->setListener(this); }

 private:
  void onCreateBoardNotify(const qelv::wyl::Whiteboard& board) override;
  void onRemoveBoardNotify(const std::string& boardId) override;
  void onUpdateBoardNotify(const qelv::wyl::Whiteboard& board) override;
  void onShareBoardNotify(const qelv::wyl::Whiteboard& board) override;
  void onCloseBoardNotify(const std::string& boardId) override;
  void onSaveResultNotify(int32_t result, const std::string& message) override;
};

#endif  // EXAMPLES_CONSOLE_BOARDCALLBACKS_H_
