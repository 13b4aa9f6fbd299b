#include "wyl/thread/gate.h"

namespace rtcimp {

thread_local const Gate::Visit* Gate::innermost_ = nullptr;

// First the visit, then a look at the round; `close` first, then a look at the visits. One of the two sees the other.
Gate::Visit::Visit(Gate& gate, uint64_t round)
    : gate_(gate), outer_(innermost_), isInside_((++gate.visits_, gate.isOpenFor(round))) {
  innermost_ = this;
}

Gate::Visit::~Visit() {
  innermost_ = outer_;
  --gate_.visits_;
  gate_.visits_.notify_all();
}

void Gate::waitForOthers() const {
  int32_t own = 0;
  for (const Visit* visit = innermost_; visit; visit = visit->outer_) own += &visit->gate_ == this;
  for (int32_t visits; (visits = visits_) != own;) visits_.wait(visits);
}

}  // namespace rtcimp
