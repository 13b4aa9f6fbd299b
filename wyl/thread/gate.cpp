#include "wyl/thread/gate.h"

namespace rtcimp {
namespace {

constexpr uint64_t kEntry = (uint64_t{1} << 32) + 1;

uint32_t inside(uint64_t visits) { return static_cast<uint32_t>(visits); }
uint32_t entered(uint64_t visits) { return static_cast<uint32_t>(visits >> 32); }

}  // namespace

thread_local const Gate::Visit* Gate::innermost_ = nullptr;

// First the visit, then a look at the round; `close` first, then a look at the visits. One of the two sees the other.
Gate::Visit::Visit(Gate& gate, uint64_t round)
    : gate_(gate), outer_(innermost_), isInside_((gate.visits_ += kEntry, gate.isOpenFor(round))) {
  innermost_ = this;
}

Gate::Visit::~Visit() {
  innermost_ = outer_;
  --gate_.visits_;
  gate_.visits_.notify_all();
}

uint32_t Gate::ownVisits() const {
  uint32_t own = 0;
  for (const Visit* visit = innermost_; visit; visit = visit->outer_) own += &visit->gate_ == this;
  return own;
}

void Gate::waitForOthers() const {
  const uint32_t own = ownVisits();
  for (uint64_t visits; inside(visits = visits_) != own;) visits_.wait(visits);
}

void Gate::waitForPresent() const {
  if (ownVisits() > 0) return;
  const uint64_t present = visits_;
  for (uint64_t visits = present; inside(visits) > 0 && entered(visits) == entered(present); visits = visits_) {
    visits_.wait(visits);
  }
}

}  // namespace rtcimp
