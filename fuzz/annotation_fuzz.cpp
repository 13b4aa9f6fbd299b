/*
 * Turns the fuzzer's bytes into a sequence of operations on one board and aborts when a text left
 * on it fails a round trip. Steps cuts the input into a kind and its content, and take maps each
 * kind to calls on the board. All steps run inside onSdkThread before the texts are looked at. The
 * room is static and outlives a run, while the board and its listener are made anew for each
 * input.
 */
#include <cstdint>
#include <cstdlib>
#include <string>
#include <string_view>
#include <utility>

#include "tests/support/fakeimages.h"
#include "tests/support/fakeroom.h"
#include "wyl/annotation/annotationimp.h"
#include "wyl/pdu/packet.h"

namespace {

using rtcimp::AnnotationImp;
using rtcimp::AnnotationObject;

class SilentListener final : public AnnotationImp::Listener {
  void onAnnotationAddNotify(const std::string& /*boardId*/, const AnnotationImp::Object& /*object*/) override {}
  void onAnnotationUpdateNotify(const std::string& /*boardId*/, const AnnotationImp::Object& /*object*/) override {}
  void onAnnotationDelNotify(const std::string& /*boardId*/, const std::string& /*annotationId*/) override {}
  void onAnnotationClearNotify(const std::string& /*boardId*/, const std::string& /*userId*/) override {}
};

/// A byte for what happens and one for the length of what it happens with.
class Steps {
 public:
  explicit Steps(std::string_view bytes) : bytes_(bytes) {}

  bool next() {
    if (bytes_.size() < 2) return false;
    kind = static_cast<uint8_t>(bytes_[0]);
    // substr stops at the end of the input, so the length byte may promise too much. The bytes 2,
    // 5, 'a', 'b' give the content "ab", and the next line therefore removes 4 bytes, not 7.
    content = bytes_.substr(2, static_cast<uint8_t>(bytes_[1]));
    bytes_.remove_prefix(2 + content.size());
    return true;
  }
  // Reads the content as 32-bit numbers in the machine's byte order, and gives 0 for one that is
  // not wholly there: of 10 bytes, number(1) takes bytes 4 to 7 and number(2) is 0.
  int32_t number(size_t index) const {
    int32_t number = 0;
    if (content.size() >= (index + 1) * sizeof(number)) content.copy(reinterpret_cast<char*>(&number), 4, index * 4);
    return number;
  }

  uint8_t kind = 0;
  std::string_view content;

 private:
  std::string_view bytes_;
};

rtcimp::BoardAnnotations::Board boardOf(const std::string& owner) {
  return {"board", owner, 1000, 500, {0, 0, 500, 250}};
}

void take(AnnotationImp& board, const Steps& step) {
  room_pdu::UpdateAnnotationMsg message;
  // Kind 119 ends in the default case with "anna" as owner, 129 in the same case with "ben".
  switch (step.kind % 10) {
    case 0:
    case 1:
      if (rtcimp::parseBody(std::string(step.content), &message)) board.HandleWhiteBoardAnnotation(message);
      return;
    case 2:
      board.addFromJson(std::string(step.content));
      return;
    case 3:
      board.undo();
      return;
    case 4:
      board.redo();
      return;
    case 5:
      board.clear();
      return;
    case 6:
      board.eraseAt({step.number(0), step.number(1)}, {step.number(2), step.number(3)});
      return;
    case 7:
      board.remove(std::string(step.content));
      return;
    case 8:
      return board.setDisplayRect({step.number(0), step.number(1), step.number(2), step.number(3)});
    default:  // The owner of a board also sends what others have drawn.
      board.setBoard(boardOf(step.kind < 128 ? "anna" : "ben"));
      return board.resendBoardAnnotations();
  }
}

}  // namespace

/// Others and the own user draw on a board. What is on it afterwards has texts that can be read again.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static wyltest::FakeRoom room;
  SilentListener listener;
  wyltest::FakeImages images;
  rtcimp::DrawnBytes drawnBytes;
  AnnotationImp board(room, images, drawnBytes, boardOf("ben"), listener);
  room.onSdkThread([&] {
    for (Steps steps({reinterpret_cast<const char*>(data), size}); steps.next();) take(board, steps);
  });
  // The next input gets the same room, so what was sent would pile up from run to run.
  room.sent.clear();

  for (const auto& text : board.texts()) {
    const auto object = AnnotationObject::Create(AnnotationObject::checkToolType(*text));
    if (!object) std::abort();
    // A text that cannot be read back is let through; one that can must be written again byte for
    // byte.
    if (object->CopyDataFromJson(*text) && object->CopyDataToJson() != *text) std::abort();
  }
  return 0;
}
