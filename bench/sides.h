#ifndef BENCH_SIDES_H_
#define BENCH_SIDES_H_

#include <chrono>
#include <memory>
#include <string>

#include "bench/clientcall.h"
#include "bench/ownnetwork.h"

namespace wylbench {

/// What a call is made with.
enum class Side { bareEngine, kit };

ClientCall::Build engineOf(Side side);

inline constexpr char kThisMachine[] = "127.0.0.1";

/// Anna is alone at first.
std::unique_ptr<Call> callOfAnna(Side side, const wyltest::LinkQuality& link, const std::string& host = kThisMachine,
                                 bool hasSizes = false, bool quickJoins = true);

struct Links {
  wyltest::LinkQuality annas, bens;
};
std::unique_ptr<Call> callOfBoth(Side side, const Links& links = {}, const std::string& host = kThisMachine);

/// Until both ends know their links.
inline constexpr std::chrono::seconds kSettle{15};

/// Of all calls.
extern OwnNetwork network;

}  // namespace wylbench

#endif  // BENCH_SIDES_H_
