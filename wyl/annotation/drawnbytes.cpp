#include "wyl/annotation/drawnbytes.h"

#include <algorithm>

#include "wyl/log/log.h"

namespace rtcimp {
namespace {

/// As messages: 40,000 strokes of 200 points. Here they take several times as much.
constexpr size_t kMost = 64 << 20;

/// An object takes its room here, however short its message is.
constexpr size_t kLeastOfAnObject = 1 << 10;

}  // namespace

DrawnBytes::Share DrawnBytes::take(const std::string& userId, By by, size_t bytes) {
  std::shared_ptr<std::atomic<size_t>>& taken = taken_[{userId, by}];
  if (!taken) taken = std::make_shared<std::atomic<size_t>>(0);
  const size_t share = std::max(bytes, kLeastOfAnObject);
  if (*taken + share > kMost) {
    WYL_LOG_LINE(WARNING) << userId << " has drawn more than there is room for.";
    return nullptr;
  }
  *taken += share;
  return {taken.get(), [taken, share](const void* /*taken*/) { *taken -= share; }};
}

}  // namespace rtcimp
