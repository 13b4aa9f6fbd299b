#include "wyl/annotation/drawtoolmap.h"

#include <gtest/gtest.h>

namespace rtcimp {
namespace {

using qelv::wyl::AnnotationToolType;

TEST(DrawToolMapTest, DrawsWithTheToolInHand) {
  DrawToolMap tools;
  const WYLContext context = {.style = {.width = 5}, .surface = {.display = {0, 0, 10, 10}}};
  EXPECT_FALSE(tools.clone(context));
  for (const auto tool : {AnnotationToolType::line, AnnotationToolType::polygon, AnnotationToolType::hlight_texttag}) {
    ASSERT_TRUE(tools.selectTool(tool));
    for (const int none : {0, 1, 3, 0x4000, 0x8000, 0x10000}) EXPECT_FALSE(tools.selectTool(AnnotationToolType(none)));
    const auto object = tools.clone(context);
    EXPECT_EQ(object->toolType, tool);
    EXPECT_EQ(object->style.width, 5);
    EXPECT_EQ(object->surface().display, context.surface.display);
  }
}

}  // namespace
}  // namespace rtcimp
