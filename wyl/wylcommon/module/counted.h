#ifndef WYL_WYLCOMMON_MODULE_COUNTED_H_
#define WYL_WYLCOMMON_MODULE_COUNTED_H_

#include <atomic>
#include <memory>
#include <utility>

namespace rtcimp {

/// Travels with a posted task, and counts it from its posting to its end, whether it runs or is cancelled.
class Counted {
 public:
  explicit Counted(std::shared_ptr<std::atomic<int>> count) : count_(std::move(count)) { ++*count_; }
  Counted(Counted&&) = default;
  ~Counted() {
    if (count_) --*count_;
  }

 private:
  std::shared_ptr<std::atomic<int>> count_;
};

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_MODULE_COUNTED_H_
