#ifndef OBJC_ROOM_LISTENING_H_
#define OBJC_ROOM_LISTENING_H_

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "objc/platform/observer.h"

namespace wylimp {

/// All that listens to a room and its modules. Of the main thread.
class Listeners {
 public:
  class Member {
   public:
    virtual ~Member() = default;
    /// Waits for a callback that is running. The next one finds the stay ended.
    virtual void settle() = 0;
    /// Ends what the member listens to, for good.
    virtual void withdraw() = 0;
  };

  void add(Member* member) { members_.push_back(member); }
  void remove(Member* member) { members_.erase(std::remove(members_.begin(), members_.end(), member), members_.end()); }

  const std::shared_ptr<platform::Period>& stay() const { return stay_; }

  /// Nobody is told anything more of this stay.
  void endStay() {
    stay_->end();
    for (Member* const member : members_) member->settle();
  }

  /// The room ends.
  void withdraw() {
    for (Member* const member : members_) member->withdraw();
    stay_->end();
  }

 private:
  const std::shared_ptr<platform::Period> stay_ = std::make_shared<platform::Period>();
  std::vector<Member*> members_;
};

/// An observer, and the module of the kit that it listens to, from the start until the room ends. That is what a class
/// of the Objective-C API has:
///
///   struct WYLChatParts : wylimp::Listening<IMChat, wylimp::WYLChatObserver> {
///     using Listening::Listening;
///   };
template <typename Native, typename Observer>
class Listening : private Listeners::Member {
 public:
  template <typename Owner>
  Listening(std::shared_ptr<Listeners> listeners, Native* native, Owner owner)
      : observer(owner, listeners->stay()), listeners_(std::move(listeners)), native_(native) {
    listeners_->add(this);
    settle();
  }
  ~Listening() override {
    withdraw();
    listeners_->remove(this);
  }
  Listening(const Listening&) = delete;
  Listening& operator=(const Listening&) = delete;

  /// Null when the room has ended.
  Native* native() const { return native_; }

  Observer observer;

 private:
  void settle() final {
    if (native_) native_->setListener(&observer);
  }
  void withdraw() final {
    if (native_) std::exchange(native_, nullptr)->setListener(nullptr);
  }

  const std::shared_ptr<Listeners> listeners_;
  Native* native_;
};

}  // namespace wylimp

#endif  // OBJC_ROOM_LISTENING_H_
