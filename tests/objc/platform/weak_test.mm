#import "objc/platform/weak.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

namespace {

constexpr int kAlive = 12345;

}  // namespace

@interface Living : NSObject {
 @public
  std::atomic<int> life_;
}
@end

@implementation Living
- (instancetype)init {
  self = [super init];
  life_ = kAlive;
  return self;
}
- (void)dealloc {
  life_ = 0;
  [super dealloc];
}
@end

namespace {

using platform::Weak;

TEST(WeakTest, IsNilWhenTheObjectHasGone) {
  Living* const object = [[Living alloc] init];
  Weak<Living*> first(object), second(object);
  { const Weak<Living*> third(object); }
  first = nil;
  EXPECT_FALSE(first.load());
  EXPECT_EQ(second.load().get(), object);
  [object release];
  EXPECT_FALSE(second.load());
}

TEST(WeakTest, NeverLoadsAnObjectThatIsGoing) {
  for (int round = 0; round < 300; ++round) {
    Living* const object = [[Living alloc] init];
    const Weak<Living*> reference(object);
    std::atomic<bool> isReady{false};
    static std::atomic<int> loaded, dead;
    std::thread loader([&] {
      isReady = true;
      while (const auto living = reference.load()) {
        ++loaded;
        dead += living.get()->life_ != kAlive;
        std::this_thread::yield();
      }
    });
    while (!isReady) std::this_thread::yield();
    [object release];
    loader.join();
    ASSERT_EQ(dead, 0) << round;
  }
}

}  // namespace
