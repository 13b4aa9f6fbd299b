#ifndef WYL_ANNOTATION_TOOLFACTS_H_
#define WYL_ANNOTATION_TOOLFACTS_H_

#include <vector>

#include "wyl/annotation/geometry.h"
#include "wyl/annotationtool.h"
#include "wyl/export.h"

namespace room_pdu {
enum AnnotationType : int;
}

namespace qelv::wyl {

/// All that is different between one drawing tool and the next, for the Objective-C library, too.
struct ToolFacts {
  /// What it draws.
  enum class Kind {
    nothing,
    line,     ///< Lines between two points.
    area,     ///< The same, with an inside.
    stroke,   ///< A line through many points.
    polygon,  ///< The same, with an inside.
    text,     ///< A text in a box.
    image,
    mark,  ///< Something that a user has one of at a time, and that no history keeps.
    eraser,
  };

  room_pdu::AnnotationType message;  ///< As messages number it.
  Kind kind = Kind::nothing;
  /// The line that everybody paints, from (0, 0), where the pointer was pressed, to (1, 1), where it was released. All
  /// but lines end where they begin.
  std::vector<rtcimp::Spot> outline = {};
  bool isForHands = true;  ///< Whether `IMAnnotation` knows it.
};

/// Of what is no single tool: nothing, and not for hands.
WYL_API const ToolFacts& factsOf(AnnotationToolType tool);

}  // namespace qelv::wyl

namespace rtcimp {

/// The mouse for what is no tool.
qelv::wyl::AnnotationToolType toToolType(int annotationType);

bool isHighlight(qelv::wyl::AnnotationToolType tool);
bool isEraser(qelv::wyl::AnnotationToolType tool);

}  // namespace rtcimp

#endif  // WYL_ANNOTATION_TOOLFACTS_H_
