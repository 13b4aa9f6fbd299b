#include "wyl/mediaext/congestion/linkloss.h"

#include <gtest/gtest.h>

#include "tests/mediaext/congestion/link.h"

namespace {

using wyltest::sendOver;
using wyltest::SimulatedLink;

TEST(LinkLossTest, ParityOutlastsAPauseInTheNoiseButNotTheNewsThatTheLinkIsNarrow) {
  rtcimp::LinkLoss loss;
  sendOver({SimulatedLink::kWide, 0.2}, 10, loss);
  EXPECT_GT(loss.toProtectAgainst(), 0.15);
  sendOver({SimulatedLink::kWide, 0}, 2, loss);
  EXPECT_EQ(loss.noise(), 0);
  EXPECT_GT(loss.toProtectAgainst(), 0.15);
  sendOver({600, 0}, 7, loss);
  EXPECT_TRUE(loss.isNarrow());
  EXPECT_LT(loss.toProtectAgainst(), 0.05);
}

}  // namespace
