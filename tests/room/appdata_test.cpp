#include "wyl/room/appdata.h"

#include <gmock/gmock.h>

namespace rtcimp {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(AppDataTest, KnowsWhatMayHaveGotLostAndWhatOthersHaveWrittenSince) {
  AppData data;
  data.receive(/*userId=*/"", "page", "1");
  data.writeOwn("anna", "page", "2");
  data.writeOwn("anna", "page", "3");
  data.writeOwn("anna", "topic", "roses");
  EXPECT_THAT(data.unconfirmedKeys(), ElementsAre("topic"));
  EXPECT_TRUE(data.isUnconfirmed("page", "1"));
  EXPECT_FALSE(data.isUnconfirmed("page", "4"));

  data.receive("anna", "topic", "roses");
  data.receive("ben", "page", "4");
  EXPECT_THAT(data.unconfirmedKeys(), IsEmpty());
  EXPECT_FALSE(data.isUnconfirmed("page", "1"));
}

}  // namespace
}  // namespace rtcimp
