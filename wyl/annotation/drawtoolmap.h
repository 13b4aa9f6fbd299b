#ifndef WYL_ANNOTATION_DRAWTOOLMAP_H_
#define WYL_ANNOTATION_DRAWTOOLMAP_H_

#include <memory>

#include "wyl/annotation/annotationobject.h"

namespace rtcimp {

/// How the next object of a surface is drawn.
struct WYLContext {
  static constexpr Color kBlack = {.a = 255};

  LineStyle style = {.line = kBlack, .fill = kBlack};
  Surface surface;
};

/// The tools of one surface, of which one is in hand. Belongs to "SDKThread".
class DrawToolMap {
 public:
  using ToolType = AnnotationObject::ToolType;

  /// Whether objects of that kind can be on a surface; some of them only as texts.
  static bool isSupported(ToolType type);

  /// False for what nobody draws with, as the mouse and images: the tool before stays in hand.
  [[nodiscard]] bool selectTool(ToolType type);

  /// A new object of the tool in hand; null before one was selected.
  std::shared_ptr<AnnotationObject> clone(const WYLContext& context) const;

 private:
  ToolType current_ = ToolType::mouse;  // None.
};

}  // namespace rtcimp

#endif  // WYL_ANNOTATION_DRAWTOOLMAP_H_
