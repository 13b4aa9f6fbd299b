#ifndef OBJC_CANVAS_STROKE_H_
#define OBJC_CANVAS_STROKE_H_

#include <vector>

#include "objc/canvas/drawing.h"

namespace canvas {

/// What the pointer draws from the moment when it is pressed. Everybody gets the same points that are shown here, so
/// nothing moves when it is finished.
class Stroke {
 public:
  /// Begins at a point of the view that shows the board.
  Stroke(Drawing drawing, const Place& board, NSPoint begin);

  void moveAlong(const std::vector<NSPoint>& way);
  /// The board is shown in another place from now on.
  void show(const Place& board);

  const Drawing& drawing() const { return drawing_; }
  /// False for a slip of the hand, of which nothing can be seen.
  bool isVisible() const;

 private:
  void follow();

  Drawing drawing_;
  Place board_;
  std::vector<NSPoint> trail_;
};

}  // namespace canvas

#endif  // OBJC_CANVAS_STROKE_H_
