#include "wyl/annotation/drawnbytes.h"

#include "wyl/log/log.h"

namespace rtcimp {
namespace {

/// As messages: 40,000 strokes of 200 points. Here they take several times as much.
constexpr size_t kMost = 64 << 20;

}  // namespace

DrawnBytes::Share DrawnBytes::take(const std::string& userId, size_t bytes) {
  std::shared_ptr<std::atomic<size_t>>& taken = taken_[userId];
  if (!taken) taken = std::make_shared<std::atomic<size_t>>(0);
  if (*taken + bytes > kMost) {
    WYL_LOG_LINE(WARNING) << userId << " has drawn more than there is room for.";
    return nullptr;
  }
  *taken += bytes;
  return {taken.get(), [taken, bytes](const void* /*taken*/) { *taken -= bytes; }};
}

}  // namespace rtcimp
