#include "wyl/audio/activespeaker.h"

#include <gtest/gtest.h>

namespace rtcimp {
namespace {

TEST(ActiveSpeakerTest, SomebodyElseTakesTheFloorOnlyWhenItIsFree) {
  const struct {
    std::string current;
    std::vector<qelv::wyl::AudioInfo::Stream> levels;
    std::string next;
  } cases[] = {
      {"", {}, ""},
      {"", {{"anna", 0}}, ""},
      {"", {{"anna", 1}, {"ben", 0}}, "anna"},
      {"anna", {{"anna", 3}, {"ben", 10}}, "anna"},
      {"anna", {{"anna", 2}, {"ben", 4}}, "ben"},
      {"anna", {{"anna", 2}, {"ben", 3}}, "anna"},
      {"anna", {{"anna", 0}, {"ben", 1}}, "ben"},
      {"anna", {{"ben", 1}}, "ben"},
      {"anna", {{"anna", 0}, {"ben", 0}}, "anna"},
      {"anna", {{"anna", 1}, {"", 9}}, "anna"},
  };
  for (const auto& c : cases) EXPECT_EQ(nextActiveSpeaker(c.current, c.levels), c.next) << &c - cases;
}

}  // namespace
}  // namespace rtcimp
