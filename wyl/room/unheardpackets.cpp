#include "wyl/room/unheardpackets.h"

#include <utility>

namespace rtcimp {
namespace {

constexpr size_t kBesideText = 200;  // What a callback takes in its queue.

}  // namespace

bool UnheardPackets::add(const std::string& userId, size_t bytes) {
  bytes += kBesideText;
  size_t& later = later_[userId];
  if (!limit_.allows(userId, awaited_[userId] + later + bytes)) return false;
  later += bytes;
  if (!isWaiting_) waitForApplication();
  return true;
}

/// Callbacks run in their order: when this one has its turn, all earlier ones were heard.
void UnheardPackets::waitForApplication() {
  awaited_ = std::exchange(later_, {});
  isWaiting_ = !awaited_.empty();
  if (isWaiting_) tasks_.post(signalThread_, [this] { tasks_.post(workThread_, [this] { waitForApplication(); }); });
}

}  // namespace rtcimp
