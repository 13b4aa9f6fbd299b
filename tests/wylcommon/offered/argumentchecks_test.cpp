#include "wyl/wylcommon/offered/argumentchecks.h"

#include <gmock/gmock.h>

#include "wyl/resultcode.h"

namespace rtcimp {
namespace {

TEST(ArgumentChecksTest, CapabilitiesStayBelowTheLargestSizeAndRate) {
  const struct {
    uint32_t width, height, maxFPS;
    int result;
  } cases[] = {{1920, 1080, 30, WYL_Success},
               {3839, 2159, 59, WYL_Success},
               {3840, 1080, 30, WYL_Error_Invalid_Arg},
               {1920, 2160, 30, WYL_Error_Invalid_Arg},
               {1920, 1080, 60, WYL_Error_Invalid_Arg}};
  for (const auto& c : cases) {
    EXPECT_EQ(InputCapabilityArgValid({.width = c.width, .height = c.height, .maxFPS = c.maxFPS}), c.result);
  }
}

TEST(ArgumentChecksTest, ACodecMatchesInEverythingButItsName) {
  EXPECT_EQ(InputCodecArgValid({135, "any", 44100, 882, 2, 512000}), WYL_Success);
  EXPECT_EQ(InputCodecArgValid({135, "L16", 44100, 882, 1, 512000}), WYL_Error_Invalid_Arg);
  EXPECT_EQ(InputCodecArgValid({107, "L16", 8000, 160, 1, 64000}), WYL_Error_Invalid_Arg);
}

}  // namespace
}  // namespace rtcimp
