#ifndef WYL_ANNOTATIONTOOL_H_
#define WYL_ANNOTATIONTOOL_H_

#include <cstdint>

namespace qelv::wyl {

/// Drawing tools of whiteboards and annotations, one bit each.
enum class AnnotationToolType : int32_t {
  mouse = 0x1,
  line = 0x2,
  rectangle = 0x4,
  ellipse = 0x8,
  polyline = 0x10,  ///< The pen.
  polygon = 0x20,
  hlight_point = 0x40,
  hlight_texttag = 0x80,
  eraser_line = 0x100,
  eraser_rectangle = 0x200,
  rhomb = 0x400,
  arrow = 0x800,
  success = 0x1000,
  failure = 0x2000,
  img = 0x4000,
  hlight_circle = 0x8000,  ///< The laser pointer. No tool of a hand: it comes as a text.
  txt = 0x10000,           ///< As the laser pointer.
};

}  // namespace qelv::wyl

#endif  // WYL_ANNOTATIONTOOL_H_
