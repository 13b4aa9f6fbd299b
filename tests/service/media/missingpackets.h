#ifndef TESTS_SERVICE_MEDIA_MISSINGPACKETS_H_
#define TESTS_SERVICE_MEDIA_MISSINGPACKETS_H_

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <vector>

#include "tests/service/media/longnumber.h"

namespace wyltest {

/// The packets of a stream that have not come though later ones have, and when to ask for them.
class MissingPackets {
 public:
  using Clock = std::chrono::steady_clock;

  /// A packet came, or was rebuilt.
  void onPacket(uint16_t number, Clock::time_point now);

  bool empty() const { return missing_.empty(); }
  /// Those to ask for now. `mayComeYet` says of a packet that is missing for so long whether to wait for it. Each comes
  /// again and again until it is there or of no use any more.
  std::vector<uint16_t> due(const std::function<bool(uint16_t number, Clock::duration missing)>& mayComeYet,
                            Clock::time_point now);

 private:
  struct Times {
    Clock::time_point missed;
    Clock::time_point asked;
  };

  LongNumber numbers_;
  int64_t highest_ = 0;
  std::map<int64_t, Times> missing_;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_MEDIA_MISSINGPACKETS_H_
