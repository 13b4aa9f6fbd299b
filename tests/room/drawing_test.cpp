/*
 * Lets three participants draw, change, erase, undo and redo on one shared board while their
 * connections break, and checks that they hold the same objects in the same order afterwards.
 * Drawings travel as JSON strings that are put together by hand and read back as the engine lists
 * them. A marker drawn last by each participant tells when the earlier news must have arrived, so
 * the boards can then be compared once, without waiting. A separate test checks that a large
 * number of earlier drawings reaches a participant who starts anew and is moved to another server.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <array>
#include <iterator>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

#include "tests/service/standinservice.h"
#include "tests/storm/dice.h"
#include "tests/support/clock.h"
#include "tests/support/enginelogin.h"
#include "tests/support/participant.h"
#include "tests/support/patience.h"
#include "wyl/imannotationinternal.h"
#include "wyl/imwhiteboard.h"
#include "wyl/iwylengine.h"
#include "wyl/resultcode.h"

namespace {

using qelv::wyl::AnnotationToolType;
using qelv::wyl::IMAnnotationInternal;
using wyltest::Dice;

// Gives a JSON array in which x is random and y counts up from 0, so that two points become, for
// example, [{"x":417,"y":0},{"x":58,"y":1}].
std::string points(Dice& dice, int count) {
  std::string list;
  for (int i = 0; i < count; ++i) {
    list += (i ? R"(,{"x":)" : R"({"x":)") + std::to_string(dice.below(1000)) + R"(,"y":)" + std::to_string(i) + "}";
  }
  return "[" + list + "]";
}

/// A participant who draws on the board "plan" whatever comes to his mind.
class Artist {
 public:
  /// `life` tells what he draws from what he drew before his application was started anew.
  explicit Artist(const std::string& userId, int life = 0)
      : person(/*roomId=*/"lobby", userId), prefix_(userId + std::to_string(life) + "-") {}

  // Eight of the sixteen faces add a new object, so the board tends to fill up although others
  // remove, undo and clear. Clearing and the line eraser need a second throw as well, which keeps
  // them rare.
  void act(Dice& dice) {
    switch (dice.below(16)) {
      case 0:
      case 1:
        drawings.removeAnnotationObj("plan", anyId(dice));
        return;
      case 2:
      case 3:
        drawings.undo("plan");
        return;
      case 4:
        drawings.redo("plan");
        return;
      case 5:
        if (dice.oneIn(2)) drawings.clear("plan");
        return;
      case 6:
        if (dice.oneIn(2)) draw("", AnnotationToolType::eraser_line, "[]");
        return;
      case 7:  // Something that is there already changes.
        draw(anyId(dice), AnnotationToolType::line, points(dice, 2));
        return;
      case 8:
        draw(nextId(), AnnotationToolType::txt, points(dice, 2));
        return;
      case 9:
        draw(nextId(), AnnotationToolType::polyline, points(dice, 5));
        return;
      default:
        draw(nextId(), AnnotationToolType::rectangle, points(dice, 2));
        return;
    }
  }

  // The id goes into the JSON as it is, so it must not contain quotes or backslashes. The text
  // contents are sent along for every tool, not just for txt. act() ignores the result, while the
  // tests repeat a call until it succeeds.
  int draw(const std::string& id, AnnotationToolType tool, const std::string& points) {
    return drawings.addAnnotationStr("plan", R"({"annotationbase":{"annotation_id_":")" + id + R"(","tool_type_":)" +
                                                 std::to_string(int(tool)) +
                                                 R"(,"txtinfo":{"contents":["two words"]}},"points":)" + points + "}");
  }

  std::vector<std::string> board() {
    std::vector<std::string> jsons;
    drawings.getAnnotationList("plan", jsons);
    return jsons;
  }

  /// Waits until what this one sees has an object for each of the ids.
  void sees(const std::vector<std::string>& ids) {
    // Looks for the id as a piece of the JSON text, so an id must not be part of another one that
    // may be on the board.
    const auto isSeen = [this](const std::string& id) {
      const std::vector<std::string> jsons = board();
      return std::ranges::any_of(jsons, [&](const std::string& json) { return json.find(id) != std::string::npos; });
    };
    EXPECT_TRUE(wyltest::comesTrue([&] { return std::ranges::all_of(ids, isSeen); })) << person.self.userId;
  }

  wyltest::Participant person;
  // Initialized from person.room, so it has to stay declared after person. It is fetched once,
  // which is why an Artist whose room was released is replaced and not used again.
  IMAnnotationInternal& drawings = *IMAnnotationInternal::getAnnotationInternal(person.room);

 private:
  // The dot ends the number, so that "anna0-1." is no part of "anna0-12.".
  std::string nextId() { return prefix_ + std::to_string(++last_) + "."; }
  // Picks from 1 to last_ + 1, so it works before anything was drawn and sometimes names an object
  // that does not exist yet. With last_ at 4 it may give 5, which nextId() will hand out next.
  std::string anyId(Dice& dice) const { return prefix_ + std::to_string(1 + dice.below(last_ + 1)) + "."; }

  const std::string prefix_;
  int last_ = 0;
};

class DrawingTest : public testing::TestWithParam<int> {
 protected:
  DrawingTest() { login_.to(service_); }

  void enter(Artist& artist) {
    ASSERT_EQ(artist.person.join(), WYL_Success);
    artist.person.hears("onJoinResult 0");
  }

  wyltest::StandInService service_;

 private:
  wyltest::EngineLogin login_;
};

TEST_P(DrawingTest, EverybodyHoldsTheSameObjectsAtTheEnd) {
  Dice dice(GetParam());
  constexpr std::array kNames = {"anna", "bob", "cleo"};
  std::array<std::unique_ptr<Artist>, 3> artists;
  for (size_t i = 0; i < artists.size(); ++i) artists[i] = std::make_unique<Artist>(kNames[i]);
  const auto draw = [&](int times) {
    for (int i = 0; i < times; ++i) artists[dice.below(3)]->act(dice);
  };
  Artist& owner = *artists[dice.below(3)];
  // The board is created once, before anybody enters, and is not created again when its owner
  // starts anew.
  qelv::wyl::IMWhiteboard::getWhiteboard(owner.person.room)
      ->createBoard({.boardId = "plan", .ownerId = owner.person.self.userId, .width = 1000, .height = 500});
  for (const auto& artist : artists) enter(*artist);

  for (int round = 1; round <= 10; ++round) {
    draw(40);
    const int who = dice.below(3);
    Artist& artist = *artists[who];
    switch (dice.below(4)) {
      case 0:  // For a moment.
        artist.person.room->reConnect();
        draw(10);
        break;
      case 1:  // For good.
        service_.room("lobby").wantAnew(artist.person.self.userId);
        artist.person.hears("onConnectionStatus 1");
        draw(10);
        wyltest::Clock::skip(1'000);
        artist.person.hears("onConnectionStatus 2");
        break;
      case 2:  // His application is started anew, and has yet to hear of what is there when he draws.
        artist.person.room->release();
        // The round serves as the life. It begins at 1, so the new ids differ from those of life 0
        // and of earlier restarts. `artist` refers to a destroyed object after this line.
        artists[who] = std::make_unique<Artist>(kNames[who], round);
        enter(*artists[who]);
        break;
      default:
        artist.person.room->leave(0);
        draw(10);
        enter(artist);
    }
  }

  // Everybody's last object comes after all the others.
  for (const auto& artist : artists) {
    const std::string id = "last of " + artist->person.self.userId;
    // Adding may be refused for a while after a disturbance, so it is tried until it succeeds.
    ASSERT_TRUE(wyltest::comesTrue(
        [&] { return artist->draw(id, AnnotationToolType::line, "[{},{\"x\":9}]") == WYL_Success; }));
  }
  for (const auto& artist : artists) artist->sees({"last of anna", "last of bob", "last of cleo"});
  Artist dora("dora");
  enter(dora);
  dora.sees({"last of anna", "last of bob", "last of cleo"});
  // Compares the JSON texts and their order against the first artist. Dora shows what a newcomer
  // is given.
  for (Artist* const artist : {artists[1].get(), artists[2].get(), &dora}) {
    EXPECT_EQ(artist->board(), artists[0]->board()) << "for " << artist->person.self.userId;
  }
  qelv::wyl::IWYLEngine::Instance()->release();
}

/// The service leads him to another server when he has yet to hear of them.
TEST(EarlierDrawingsTest, OutlastAMoveRightAfterTheirDrawerHasComeBack) {
  constexpr size_t kMany = 4'000;
  wyltest::StandInService service({.restLatency = std::chrono::milliseconds(10), .twoRoomServers = true});
  wyltest::EngineLogin login;
  login.to(service);
  {
    // The block ends the first anna completely before a second one with the same name is made.
    Artist anna("anna");
    qelv::wyl::IMWhiteboard::getWhiteboard(anna.person.room)
        ->createBoard({.boardId = "plan", .ownerId = "anna", .width = 1000, .height = 500});
    anna.person.join();
    anna.person.hears("onJoinResult 0");
    const auto draw = [&] { return anna.draw("", AnnotationToolType::line, R"([{},{"x":9}])") == WYL_Success; };
    // The empty id is used for all 4,000 lines, and still each has to count as an object of its
    // own.
    for (size_t i = 0; i < kMany; ++i) ASSERT_TRUE(wyltest::comesTrue(draw));
    anna.person.room->release();
  }
  Artist anna("anna");
  // Does not wait for the join to be reported; the count below has to come right whatever happens
  // in between.
  anna.person.join();
  EXPECT_TRUE(wyltest::comesTrue([&] { return anna.board().size() == kMany; })) << anna.board().size();
  qelv::wyl::IWYLEngine::Instance()->release();
}

INSTANTIATE_TEST_SUITE_P(Seeds, DrawingTest, testing::Range(1, 9));

}  // namespace
