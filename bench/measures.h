#ifndef BENCH_MEASURES_H_
#define BENCH_MEASURES_H_

#include <chrono>
#include <functional>
#include <string>
#include <vector>

#include "bench/sides.h"

namespace wylbench {

struct Value {
  std::string name;
  double number;
};

/// Makes calls and says what became of them, always the same values in the same order. Throws when it cannot.
using Measure = std::function<std::vector<Value>(Side)>;

/// What Ben sees of Anna.
Measure pictures(const Links& links);
/// What becomes of her voice and picture on a narrow link of his, while somebody else has a good one, and when his is
/// good again.
Measure narrowViewer(const wyltest::LinkQuality& link, bool hasSizes);
/// What Ben sees of Anna in the first 15 s.
Measure beginning(const Links& links);
/// The same when the links get like this in the middle of a call.
Measure onset(const Links& links);
/// The same when Anna's link changes between these two every 5 s.
Measure swings(const wyltest::LinkQuality& one, const wyltest::LinkQuality& other);
/// What she sends when somebody else sends over the same link, to whom the bare engine is enough. Each of them is there
/// first once. Only for root.
Measure sharedLink(const wyltest::LinkQuality& link);
/// What Ben sees and hears of her at home, where Carl watches, too, and somebody fetches a large file. Only for root.
Measure sharedHome(const wyltest::LinkQuality& link);
/// The same after a while in which everything has waited on the way, and came at once in the end.
Measure stall(std::chrono::milliseconds time);
/// The same from 5 to 15 s after Anna's link was like this for a while.
Measure recovery(const wyltest::LinkQuality& link, std::chrono::seconds time);
/// What he hears of her. Only the kit's media engine tells how much it had to make up, so that one is without a room.
Measure speech(const Links& links);

}  // namespace wylbench

#endif  // BENCH_MEASURES_H_
