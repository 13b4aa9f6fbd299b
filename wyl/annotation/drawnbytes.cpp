#include "wyl/annotation/drawnbytes.h"

#include <algorithm>

namespace rtcimp {
namespace {

/// An object takes its room here, however short its message is.
constexpr size_t kLeastOfAnObject = 1 << 10;

}  // namespace

DrawnBytes::Share DrawnBytes::take(const std::string& userId, By by, size_t bytes) {
  std::shared_ptr<std::atomic<size_t>>& taken = taken_[{userId, by}];
  if (!taken) taken = std::make_shared<std::atomic<size_t>>(0);
  const size_t share = std::max(bytes, kLeastOfAnObject);
  if (!limit_.allows(userId, *taken + share)) return nullptr;
  *taken += share;
  return {taken.get(), [taken, share](const void* /*taken*/) { *taken -= share; }};
}

}  // namespace rtcimp
