#ifndef OBJC_PLATFORM_OBSERVER_H_
#define OBJC_PLATFORM_OBSERVER_H_

#import <Foundation/Foundation.h>

#include <atomic>
#include <memory>
#include <utility>

#include "objc/platform/dispatch.h"
#include "objc/platform/weak.h"

namespace platform {

/// For how long observers listen: a login, or a stay in a room. What was heard in one is not told in the next, nor
/// between the two. The main thread begins and ends it.
class Period {
 public:
  void begin() {
    if (!isOn()) number_ = ++last_;
  }
  void end() { number_ = 0; }

  bool isOn() const { return number_ != 0; }
  unsigned number() const { return number_; }

 private:
  unsigned last_ = 0;
  std::atomic<unsigned> number_{0};
};

/// How the listeners of the kit reach Objective-C. They are called on threads of the kit, and go on on the main thread,
/// with copies of what they were told. `Owner` is the class that has the listener, `Delegate` what the application has
/// given it. Neither is kept alive while something waits for the main thread, and both are during a call.
///
///   void onPublicMessage(const Message& message) override {
///     tell(@selector(onPublicMessage:),
///          [=](auto delegate) { [delegate onPublicMessage:toObjC<WYLMessage>(message)]; });
///   }
///
/// `[=]` copies texts and records. What a pointer points to has to be copied by hand.
template <typename Owner, typename Delegate>
class Observer {
 public:
  Observer(Owner owner, std::shared_ptr<const Period> period) : state_(std::make_shared<State>(std::move(period))) {
    state_->owner = owner;
  }

  void setDelegate(Delegate delegate) { state_->delegate = delegate; }
  Delegate delegate() const { return state_->delegate.load().autoreleased(); }

 protected:
  /// Calls `call` with the delegate, if that has such a method.
  template <typename Call>
  void tell(SEL selector, Call call) const {
    onMain([state = state_, selector, call = std::move(call)](Owner) { state->tell(selector, call); });
  }

  /// The same on this thread, for what cannot wait: sound.
  template <typename Call>
  void tellHere(SEL selector, const Call& call) const {
    if (state_->period->isOn()) state_->tell(selector, call);
  }

  /// Calls `work` with the owner.
  template <typename Work>
  void onMain(Work work) const {
    later(std::move(work))();
  }

  /// The same whenever the result is called, from any thread, within this period. It may outlive the observer.
  template <typename Work>
  auto later(Work work) const {
    return [state = state_, period = state_->period->number(), work = std::move(work)](auto... arguments) {
      if (period == 0) return;
      dispatch_async(dispatch_get_main_queue(), [=] {
        if (period != state->period->number()) return;
        if (const auto owner = state->owner.load()) work(owner.get(), arguments...);
      });
    };
  }

 private:
  struct State {
    explicit State(std::shared_ptr<const Period> period) : period(std::move(period)) {}

    template <typename Call>
    void tell(SEL selector, const Call& call) const {
      const auto target = delegate.load();  // Outlives what the call leaves in the pool.
      @autoreleasepool {
        if ([target.get() respondsToSelector:selector]) call(target.get());
      }
    }

    const std::shared_ptr<const Period> period;
    Weak<Owner> owner;
    Weak<Delegate> delegate;
  };

  const std::shared_ptr<State> state_;  // Of this object, and of all that waits.
};

}  // namespace platform

#endif  // OBJC_PLATFORM_OBSERVER_H_
