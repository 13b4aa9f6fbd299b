// What it costs to draw on a board that thousands of objects are on.

#include <benchmark/benchmark.h>

#include <atomic>
#include <ctime>
#include <string>
#include <vector>

#include "tests/support/fakeimages.h"
#include "tests/support/fakeroom.h"
#include "wyl/annotation/annotationinternalimp.h"

namespace {

constexpr int kObjects = 10000;

const std::string kLine = R"({"annotationbase":{"tool_type_":2,"line_width_":3,"line_color_":{"r":255,"a":255}},)"
                          R"("points":[{"x":10,"y":10},{"x":200,"y":80}]})";

/// A board on which "anna" and "ben" have drawn as much.
class Board {
 public:
  Board() {
    room_.onSdkThread([this] {
      annotations.addAnnotationModule({.boardId = "board", .ownerId = "anna", .width = 1000, .height = 500});
    });
  }

  void draw() {
    for (int i = 0; i < kObjects; ++i) annotations.addAnnotationStr("board", kLine);
  }

  /// As "ben" sees it.
  void receive(const std::vector<wyltest::FakeRoom::Sent>& messages) {
    room_.onSdkThread([&] {
      for (const auto& sent : messages) {
        room_pdu::UpdateAnnotationMsg message;
        rtcimp::parseBody(sent.body, &message);
        message.set_operuserid("ben");
        message.mutable_ann2pt()->mutable_objectbase()->set_owneruserid("ben");
        annotations.HandleAnnotationData(message, {});
      }
    });
  }

  const std::vector<wyltest::FakeRoom::Sent>& sent() const { return room_.sent; }

 private:
  wyltest::FakeRoom room_;
  wyltest::FakeImages images_;

 public:
  rtcimp::AnnotationInternalImp annotations{room_, images_};
};

Board& fullBoard() {
  static Board& board = []() -> Board& {
    static Board full;
    full.draw();
    full.receive(full.sent());
    return full;
  }();
  return board;
}

void add(benchmark::State& state) {
  Board& board = fullBoard();
  for (auto _ : state) board.annotations.addAnnotationStr("board", kLine);
}
BENCHMARK(add)->MeasureProcessCPUTime()->Unit(benchmark::kMicrosecond)->Iterations(1000);

void undoAndRedo(benchmark::State& state) {
  Board& board = fullBoard();
  for (auto _ : state) {
    board.annotations.undo("board");
    board.annotations.redo("board");
  }
}
BENCHMARK(undoAndRedo)->MeasureProcessCPUTime()->Unit(benchmark::kMicrosecond);

/// Without the time in which the caller frees what he got.
void list(benchmark::State& state) {
  Board board;
  board.draw();
  for (auto _ : state) {
    std::vector<std::string> jsons;
    const std::clock_t begin = std::clock();
    board.annotations.getAnnotationList("board", jsons);
    state.SetIterationTime(static_cast<double>(std::clock() - begin) / CLOCKS_PER_SEC);
    if (jsons.size() != kObjects) state.SkipWithError("objects are missing");
  }
}
BENCHMARK(list)->UseManualTime()->Unit(benchmark::kMicrosecond);

class Counter final : public qelv::wyl::IMAnnotationInternal::IListener {
 public:
  using IListener::onAnnotationAddNotify;
  void onAnnotationAddNotify(const std::string& /*boardId*/, const std::string& /*json*/) override { ++count; }
  std::atomic<int> count{0};
};

void comeLate(benchmark::State& state) {
  Board early;
  early.draw();
  for (auto _ : state) {
    Counter counter;
    Board late;
    late.annotations.setListener(&counter);
    late.receive(early.sent());
    if (counter.count != kObjects) state.SkipWithError("objects are missing");
  }
}
BENCHMARK(comeLate)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

}  // namespace
