#include "wyl/annotation/drawtoolmap.h"

namespace rtcimp {
namespace {

using ToolType = DrawToolMap::ToolType;

constexpr int32_t kSupported = 0x7fff;

}  // namespace

bool DrawToolMap::isSupported(ToolType type) { return (static_cast<int32_t>(type) & kSupported) != 0; }

bool DrawToolMap::selectTool(ToolType type) {
  const bool isTool = isSupported(type) && type != ToolType::mouse && type != ToolType::img;
  if (!isTool || !AnnotationObject::Create(type)) return false;
  current_ = type;
  return true;
}

std::shared_ptr<AnnotationObject> DrawToolMap::clone(const WYLContext& context) const {
  if (current_ == ToolType::mouse) return nullptr;
  auto object = AnnotationObject::Create(current_);
  object->style = context.style;
  object->setSurface(context.surface);
  return object;
}

}  // namespace rtcimp
