#include "wyl/annotation/annotationtypes.h"

#include <algorithm>
#include <utility>

namespace rtcimp {

using ToolType = qelv::wyl::AnnotationToolType;

namespace {

constexpr std::pair<ToolType, room_pdu::AnnotationType> kTools[] = {
    {ToolType::line, room_pdu::annotation_tool_line},
    {ToolType::rectangle, room_pdu::annotation_tool_rectangle},
    {ToolType::ellipse, room_pdu::annotation_tool_ellipse},
    {ToolType::polyline, room_pdu::annotation_tool_polyline},
    {ToolType::polygon, room_pdu::annotation_tool_polygon},
    {ToolType::hlight_point, room_pdu::annotation_tool_hlight_point},
    {ToolType::hlight_texttag, room_pdu::annotation_tool_hlight_texttag},
    {ToolType::eraser_line, room_pdu::annotation_tool_eraser_line},
    {ToolType::eraser_rectangle, room_pdu::annotation_tool_eraser_rectangle},
    {ToolType::rhomb, room_pdu::annotation_tool_rhomb},
    {ToolType::arrow, room_pdu::annotation_tool_arrow},
    {ToolType::success, room_pdu::annotation_tool_success},
    {ToolType::failure, room_pdu::annotation_tool_failure},
    {ToolType::img, room_pdu::annotation_tool_img},
    {ToolType::hlight_circle, room_pdu::annotation_tool_hlight_cricle},
    {ToolType::txt, room_pdu::annotation_tool_txt},
};

}  // namespace

room_pdu::AnnotationType toAnnotationType(ToolType tool) {
  const auto found = std::ranges::find(kTools, tool, [](const auto& entry) { return entry.first; });
  return found != std::end(kTools) ? found->second : room_pdu::annotation_tool_mouse;
}

ToolType toToolType(int annotationType) {
  const auto found =
      std::ranges::find(kTools, annotationType, [](const auto& entry) { return static_cast<int>(entry.second); });
  return found != std::end(kTools) ? found->first : ToolType::mouse;
}

bool isHighlight(ToolType tool) {
  return tool == ToolType::hlight_point || tool == ToolType::hlight_texttag || tool == ToolType::hlight_circle;
}

bool isEraser(ToolType tool) { return tool == ToolType::eraser_line || tool == ToolType::eraser_rectangle; }

}  // namespace rtcimp
