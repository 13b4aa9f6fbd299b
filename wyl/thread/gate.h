#ifndef WYL_THREAD_GATE_H_
#define WYL_THREAD_GATE_H_

#include <atomic>
#include <cstdint>

namespace rtcimp {

/// Decides whether work that waits in queues may still start. No lock is taken: threads that post and threads that run
/// work meet here for every task.
class Gate {
 public:
  /// Work remembers the round in which it was posted. Closing begins a new one, and work of earlier rounds stays
  /// outside.
  uint64_t round() const { return round_; }
  void close() { ++round_; }
  bool isOpenFor(uint64_t round) const { return round_ == round; }

  /// The time in which a thread is inside.
  class Visit {
   public:
    Visit(Gate& gate, uint64_t round);
    ~Visit();
    bool isInside() const { return isInside_; }

   private:
    friend class Gate;
    Gate& gate_;
    const Visit* const outer_;
    const bool isInside_;
  };

  /// Waits until the other threads have left.
  void waitForOthers() const;

  /// Waits until the one that is inside now has left, not for those who come later. For threads that enter one after
  /// the other; does nothing from inside.
  void waitForPresent() const;

 private:
  uint32_t ownVisits() const;

  static thread_local const Visit* innermost_;

  std::atomic<uint64_t> round_{0};
  std::atomic<uint64_t> visits_{0};  // Who is inside, and in the upper half how many have ever entered.
};

}  // namespace rtcimp

#endif  // WYL_THREAD_GATE_H_
