#ifndef WYL_MEDIAEXT_CONGESTION_SENDERBITRATEREGISTRY_H_
#define WYL_MEDIAEXT_CONGESTION_SENDERBITRATEREGISTRY_H_

#include <cstdint>
#include <map>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"

namespace rtcimp {

/// How much the video encoders of this process put out: each says it once a second. From any thread.
class SenderBitrateRegistry {
 public:
  static SenderBitrateRegistry& GetInstance();

  /// What the sender has put out within the last second. It counts until it is removed.
  void Update(const void* sender, int64_t bits);
  void Remove(const void* sender);

  int64_t Total() const;

 private:
  mutable webrtc::Mutex lock_;
  std::map<const void*, int64_t> bits_ RTC_GUARDED_BY(lock_);
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CONGESTION_SENDERBITRATEREGISTRY_H_
