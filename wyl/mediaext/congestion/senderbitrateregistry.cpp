#include "wyl/mediaext/congestion/senderbitrateregistry.h"

namespace rtcimp {

SenderBitrateRegistry& SenderBitrateRegistry::GetInstance() {
  static auto& registry = *new SenderBitrateRegistry;  // Encoders may outlive everything else.
  return registry;
}

void SenderBitrateRegistry::Update(const void* sender, int64_t bits) {
  webrtc::MutexLock lock(&lock_);
  bits_[sender] = bits;
}

void SenderBitrateRegistry::Remove(const void* sender) {
  webrtc::MutexLock lock(&lock_);
  bits_.erase(sender);
}

int64_t SenderBitrateRegistry::Total() const {
  webrtc::MutexLock lock(&lock_);
  int64_t total = 0;
  for (const auto& [sender, bits] : bits_) total += bits;
  return total;
}

}  // namespace rtcimp
