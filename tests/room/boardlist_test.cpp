/*
 * Lets three participants of one room create, share, close, remove and change whiteboards at
 * random while their connections break, and checks that they end up with equal lists. The seed
 * drives the choice of actor, action and disturbance. After six rounds a fourth participant joins
 * who took no part in it, and the other three must come to list what she lists, in the same order.
 * The fixture logs the engine in before the first participant is made, and the test releases the
 * engine as its last step.
 */
#include <gtest/gtest.h>

#include <array>
#include <chrono>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "tests/service/standinservice.h"
#include "tests/storm/dice.h"
#include "tests/support/clock.h"
#include "tests/support/enginelogin.h"
#include "tests/support/participant.h"
#include "tests/support/patience.h"
#include "wyl/imwhiteboard.h"
#include "wyl/iwylengine.h"
#include "wyl/resultcode.h"

namespace {

using qelv::wyl::IMWhiteboard;
using qelv::wyl::Whiteboard;
using wyltest::Dice;

/// Has up to three whiteboards, and changes those of others, too.
class Teacher {
 public:
  explicit Teacher(const std::string& userId) : person(/*roomId=*/"lobby", userId) {}

  // Results go unchecked, because a call may have nothing to work on: boards are shared, closed
  // and removed whether or not they were created before.
  void act(Dice& dice) {
    const std::string own = person.self.userId + std::to_string(dice.below(3));
    const uint32_t size = 100 + dice.below(900);
    switch (dice.below(8)) {
      case 0:
      case 1:
        boards().createBoard({.boardId = own, .ownerId = person.self.userId, .width = size, .height = size});
        return;
      case 2:
      case 3:
        boards().shareBoard(own);
        return;
      case 4:
        boards().closeBoard(own);
        return;
      case 5:
        boards().removeBoard(own);
        return;
      default:
        std::vector<Whiteboard> all;
        boards().getBoardList(all);
        if (all.empty()) return;
        // Changes a copy and hands it back whole, so the remaining fields go along as this teacher
        // last saw them. A size of 417 gives the title "417" and the width 417, both of which
        // list() shows.
        Whiteboard board = dice.oneOf(all);
        board.title = std::to_string(size);
        board.width = size;
        boards().updateBoard(board.boardId, board);
    }
  }

  std::string list() {
    std::vector<Whiteboard> all, shared;
    boards().getBoardList(all);
    boards().getSharedBoardList(shared);
    std::string text;
    for (const Whiteboard& board : all)
      text += board.boardId + " " + board.title + " " + std::to_string(board.width) + "; ";
    text += "shared:";
    for (const Whiteboard& board : shared) text += " " + board.boardId;
    return text;
  }

  wyltest::Participant person;

 private:
  IMWhiteboard& boards() { return *IMWhiteboard::getWhiteboard(person.room); }
};

class BoardListTest : public testing::TestWithParam<int> {
 protected:
  BoardListTest() { login_.to(service_); }

  static void enter(Teacher& teacher) {
    // A failing ASSERT_EQ leaves enter() alone; the test that called it goes on.
    ASSERT_EQ(teacher.person.join(), WYL_Success);
    teacher.person.hears("onJoinResult 0");
  }

  wyltest::StandInService service_;

 private:
  wyltest::EngineLogin login_;
};

TEST_P(BoardListTest, IsTheSameForEverybodyAtTheEnd) {
  Dice dice(GetParam());
  constexpr std::array kNames = {"anna", "bob", "cleo"};
  std::array<std::unique_ptr<Teacher>, 3> people;
  for (size_t i = 0; i < people.size(); ++i) enter(*(people[i] = std::make_unique<Teacher>(kNames[i])));
  const auto act = [&](int times) {
    for (int i = 0; i < times; ++i) people[dice.below(3)]->act(dice);
  };

  for (int round = 0; round < 6; ++round) {
    act(dice.below(15));
    const int who = dice.below(3);
    wyltest::Participant& person = people[who]->person;
    switch (dice.below(4)) {
      case 0:  // For a moment.
        person.room->reConnect();
        act(5);
        break;
      case 1:  // For good.
        service_.room("lobby").wantAnew(kNames[who]);
        person.hears("onConnectionStatus 1");
        act(5);
        wyltest::Clock::skip(1'000);
        person.hears("onConnectionStatus 2");
        break;
      case 2:
        person.room->leave(0);
        act(5);
        enter(*people[who]);
        break;
      default:  // The application is started anew.
        person.room->release();
        // The new Teacher is built before the assignment destroys the old one, so the room has to
        // be released first. From here on `person` refers to a destroyed object and must not be
        // used.
        enter(*(people[who] = std::make_unique<Teacher>(kNames[who])));
    }
    if (dice.oneIn(2)) wyltest::Clock::skip(dice.below(3'000));
  }

  Teacher dora("dora");
  enter(dora);
  for (const auto& teacher : people) {
    // Ten tries move the clock by a second. The lists are read anew on each try, dora's too, since
    // news may still be on its way to her.
    EXPECT_TRUE(wyltest::comesTrue([&] {
      wyltest::Clock::skip(100);  // Some news wait for a second.
      return teacher->list() == dora.list();
    })) << teacher->person.self.userId
        << " sees " << teacher->list() << "\nand not " << dora.list();
  }
  qelv::wyl::IWYLEngine::Instance()->release();
}

// Range leaves out its end, so the seeds are 1 to 20.
INSTANTIATE_TEST_SUITE_P(Seeds, BoardListTest, testing::Range(1, 21));

}  // namespace
