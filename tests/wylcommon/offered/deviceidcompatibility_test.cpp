#include "wyl/wylcommon/offered/deviceidcompatibility.h"

#include <gtest/gtest.h>

namespace rtcimp {
namespace {

TEST(DeviceIdCompatibilityTest, ADeviceKeepsItsFirstFullName) {
  DeviceIdCompatibilityManager ids;
  EXPECT_EQ(ids.GetCompatibleId("u1", "cam"), "u1_cam");
  EXPECT_EQ(ids.GetCompatibleId("u2", "cam"), "u1_cam");
  EXPECT_EQ(ids.GetCompatibleId("u2", "u1_mic"), "u1_mic");
}

}  // namespace
}  // namespace rtcimp
