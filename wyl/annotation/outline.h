#ifndef WYL_ANNOTATION_OUTLINE_H_
#define WYL_ANNOTATION_OUTLINE_H_

#include <vector>

#include "wyl/annotation/geometry.h"
#include "wyl/annotationtool.h"

namespace rtcimp {

/// The line that an object is painted with.
struct Outline {
  std::vector<Spot> points;
  bool isFilled = false;  ///< If it ends where it begins.

  /// Whether what moves from one point to the other comes at least that close to it.
  bool isTouched(Spot from, Spot to, double reach) const;
};

/// Of a shape between two points, as everybody paints it; no points for what is no shape.
std::vector<Spot> outlineOf(qelv::wyl::AnnotationToolType tool, Spot start, Spot end);

}  // namespace rtcimp

#endif  // WYL_ANNOTATION_OUTLINE_H_
