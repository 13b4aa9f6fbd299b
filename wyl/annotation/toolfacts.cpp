/*
 * Holds a table with one row for each bit of a tool's 32-bit value and one more for everything
 * else, and answers all questions about tools from it. One tool is one bit, so the position of the
 * bit is the index of its row. The way back, from the number in a message to a tool, searches the
 * same rows. The table is built at the first question and does not change afterwards, so
 * references to its rows stay valid.
 */
#include "wyl/annotation/toolfacts.h"

#include <bit>
#include <cmath>
#include <cstdint>
#include <limits>
#include <numbers>

#include "wyl/pdu/room_cmd_2.1.0.pb.h"

namespace qelv::wyl {
namespace {

using rtcimp::Spot;
using Tool = AnnotationToolType;
using Kind = ToolFacts::Kind;

/// Nobody sees its corners.
std::vector<Spot> ellipse() {
  constexpr int kCorners = 128;
  std::vector<Spot> corners;
  for (int i = 0; i < kCorners; ++i) {
    // Cosine and sine go from -1 to 1 and are brought into 0 to 1: corner 0 lies at (1, .5),
    // corner 32 at (.5, 1). The loop ends before the full turn, as `outlineOf` adds the first
    // corner again.
    const double angle = 2 * std::numbers::pi * i / kCorners;
    corners.emplace_back((1 + std::cos(angle)) / 2, (1 + std::sin(angle)) / 2);
  }
  return corners;
}

ToolFacts rowOf(Tool tool) {
  using namespace room_pdu;
  const std::vector<Spot> box = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
  switch (tool) {  // Without a default: the compiler names a tool that is missing.
    case Tool::mouse:
      return {annotation_tool_mouse};
    case Tool::line:
      return {annotation_tool_line, Kind::line, {{0, 0}, {1, 1}}};
    case Tool::rectangle:
      return {annotation_tool_rectangle, Kind::area, box};
    case Tool::ellipse:
      return {annotation_tool_ellipse, Kind::area, ellipse()};
    case Tool::polyline:
      return {annotation_tool_polyline, Kind::stroke};
    case Tool::polygon:
      return {annotation_tool_polygon, Kind::polygon};
    case Tool::hlight_point:
      return {annotation_tool_hlight_point, Kind::mark};
    case Tool::hlight_texttag:
      return {annotation_tool_hlight_texttag, Kind::mark};
    case Tool::eraser_line:
      return {annotation_tool_eraser_line, Kind::eraser};
    case Tool::eraser_rectangle:
      return {annotation_tool_eraser_rectangle, Kind::eraser};
    case Tool::rhomb:
      return {annotation_tool_rhomb, Kind::area, {{.5, 0}, {0, .5}, {.5, 1}, {1, .5}, {.5, 0}}};
    case Tool::arrow:
      // The shaft fills the middle third, and the tip is at (1, .5). Drawn from (100, 0) to (200,
      // 60), the tip comes to (200, 30) and the shaft lies between y = 20 and y = 40.
      return {annotation_tool_arrow,
              Kind::area,
              {{0, 1 / 3.}, {0, 2 / 3.}, {.75, 2 / 3.}, {.75, 1}, {1, .5}, {.75, 0}, {.75, 1 / 3.}}};
    case Tool::success:
      return {annotation_tool_success, Kind::line, {{0, .75}, {.3, 1}, {1, 0}}};
    case Tool::failure:
      // Goes back to the middle after the first stroke, so that one unbroken line paints a cross.
      return {annotation_tool_failure, Kind::line, {{0, 0}, {1, 1}, {.5, .5}, {1, 0}, {0, 1}}};
    case Tool::img:
      return {annotation_tool_img, Kind::image, box};
    case Tool::hlight_circle:
      return {annotation_tool_hlight_cricle, Kind::mark, ellipse(), /*isForHands=*/false};
    case Tool::txt:
      return {annotation_tool_txt, Kind::text, box, /*isForHands=*/false};
  }
  return {annotation_tool_mouse, Kind::nothing, {}, /*isForHands=*/false};
}

constexpr int kBits = std::numeric_limits<uint32_t>::digits;

Tool toolOfBit(int bit) { return static_cast<Tool>(uint32_t{1} << bit); }

}  // namespace

const ToolFacts& factsOf(Tool tool) {
  static const std::vector<ToolFacts> rows = [] {
    std::vector<ToolFacts> rows;
    for (int bit = 0; bit < kBits; ++bit) rows.push_back(rowOf(toolOfBit(bit)));
    rows.push_back(rowOf(Tool{}));
    return rows;
  }();
  const auto bits = static_cast<uint32_t>(tool);
  // 8 has its one bit at position 3 and gets `rows[3]`; 0 and 12, which are not single bits, get
  // the last row.
  return std::has_single_bit(bits) ? rows[std::countr_zero(bits)] : rows.back();
}

}  // namespace qelv::wyl

namespace rtcimp {

using namespace qelv::wyl;

AnnotationToolType toToolType(int annotationType) {
  for (int bit = 0; bit < kBits; ++bit) {
    // Bits without a tool bear the mouse's number, so no other number can end at one of them.
    if (factsOf(toolOfBit(bit)).message == annotationType) return toolOfBit(bit);
  }
  return AnnotationToolType::mouse;
}

bool isHighlight(AnnotationToolType tool) { return factsOf(tool).kind == ToolFacts::Kind::mark; }

bool isEraser(AnnotationToolType tool) { return factsOf(tool).kind == ToolFacts::Kind::eraser; }

}  // namespace rtcimp
