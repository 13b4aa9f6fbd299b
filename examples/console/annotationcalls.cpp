#include <memory>
#include <vector>

#include "roomcalls.h"
#include "wyl/imannotation.h"
#include "wyl/imannotationinternal.h"

using namespace qelv::wyl;
using Arguments = Console::Arguments;

namespace {

/// `call` gets a hand that draws on the board.
template <typename Call>
int withHand(IMAnnotationInternal& drawings, const std::string& board, Call call) {
  const std::unique_ptr<IMAnnotation, void (*)(IMAnnotation*)> hand(IMAnnotation::create(false, false, true, &drawings),
                                                                    &IMAnnotation::destoryAnnotaion);
  hand->setBoardId(board);
  hand->start();
  return call(*hand);
}

/// From one point to the other, as a pointer would.
int draw(IMAnnotation& hand, AnnotationToolType tool, int x, int y, int toX, int toY) {
  int result = hand.setCurrentType(tool);
  if (result == 0) result = hand.TouchDown(x, y);
  if (result == 0) result = hand.MoveTo((x + toX) / 2, (y + toY) / 2);
  if (result == 0) result = hand.TouchUp(toX, toY);
  return result;
}

}  // namespace

void RoomCalls::addAnnotationCalls() {
  using Drawings = IMAnnotationInternal;
  const auto ofDrawings = [this](const char* usage, const char* help, auto call) {
    add(usage, help, &Drawings::getAnnotationInternal, call);
  };
  ofDrawings("addAnnotationStr BOARD JSON", "draws an object on a whiteboard; imannotationinternal.h shows one",
             [](Drawings& d, const Arguments& a) { return d.addAnnotationStr(a[0], a[1]); });
  ofDrawings("draw BOARD TOOL X Y X Y", "draws from one point to another; annotationtool.h has the tools",
             [](Drawings& d, const Arguments& a) {
               return withHand(d, a[0], [&](IMAnnotation& hand) {
                 return draw(hand, AnnotationToolType(number(a[1])), number(a[2]), number(a[3]), number(a[4]),
                             number(a[5]));
               });
             });
  ofDrawings("setNewfile BOARD FILE", "puts a PNG or JPEG image onto a whiteboard",
             [](Drawings& d, const Arguments& a) {
               return withHand(d, a[0], [&](IMAnnotation& hand) { return hand.setNewfile(a[1]); });
             });
  ofDrawings("OnWhiteBoardClosed BOARD", "says that its window was closed", [](Drawings& d, const Arguments& a) {
    return withHand(d, a[0], [](IMAnnotation& hand) { return hand.OnWhiteBoardClosed(); });
  });
  ofDrawings("OnSaveBmpResult BOARD RESULT MESSAGE", "says that it was saved as an image, or why not",
             [](Drawings& d, const Arguments& a) {
               return withHand(d, a[0], [&](IMAnnotation& hand) {
                 hand.OnSaveBmpResult(number(a[1]), a[2]);
                 return 0;
               });
             });
  ofDrawings("removeAnnotationObj BOARD ANNOTATION", "takes away an own object",
             [](Drawings& d, const Arguments& a) { return d.removeAnnotationObj(a[0], a[1]); });
  ofDrawings("undo BOARD", "takes back what was drawn or taken away last",
             [](Drawings& d, const Arguments& a) { return d.undo(a[0]); });
  ofDrawings("redo BOARD", "brings that back", [](Drawings& d, const Arguments& a) { return d.redo(a[0]); });
  ofDrawings("clear BOARD", "takes away all own objects",
             [](Drawings& d, const Arguments& a) { return d.clear(a[0]); });
  ofDrawings("getAnnotationList BOARD", "everything that is drawn on it", [](Drawings& d, const Arguments& a) {
    std::vector<std::string> jsons;
    const int result = d.getAnnotationList(a[0], jsons);
    std::vector<JsonObject> objects(jsons.size());
    for (size_t i = 0; i < jsons.size(); ++i) objects[i].add("json", jsons[i]);
    return resultOf(result).add("annotations", objects);
  });
  ofDrawings("setDisplayRect BOARD LEFT TOP RIGHT BOTTOM", "where it is shown, whose coordinates objects get",
             [](Drawings& d, const Arguments& a) {
               return d.setDisplayRect(a[0], number(a[1]), number(a[2]), number(a[3]), number(a[4]));
             });
}
