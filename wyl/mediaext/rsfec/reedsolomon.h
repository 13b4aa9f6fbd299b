#ifndef WYL_MEDIAEXT_RSFEC_REEDSOLOMON_H_
#define WYL_MEDIAEXT_RSFEC_REEDSOLOMON_H_

#include <cstdint>
#include <vector>

namespace rtcfec {

/// A string of bytes. An empty one stands for what is missing.
using Shard = std::vector<uint8_t>;

/// An erasure code: `fCount` shards of parity are computed for `mCount` shards of data, and any `mCount` of them all
/// give the data back.
///
/// Works on the data followed by the parity, in one vector. Those that are there have one length.
class ReedSolomon {
 public:
  /// Whether there is such a code: at least one shard of each kind, and at most 255 together.
  static bool IsPossible(int mCount, int fCount) { return mCount > 0 && fCount > 0 && mCount + fCount <= 255; }

  ReedSolomon(int mCount, int fCount);

  /// Writes the parity.
  void Encode(std::vector<Shard>& shards) const;

  /// Fills in the missing data, if enough is there. Parity that is missing stays so.
  void Recover(std::vector<Shard>& shards) const;

 private:
  /// What data shard `from` has to be multiplied with on its way into shard `to`.
  static uint8_t factor(int from, int to);
  /// The part of parity shard `to` that comes from the data at hand.
  Shard sumOfData(const std::vector<Shard>& shards, int to) const;

  int mCount_;
  int fCount_;
};

}  // namespace rtcfec

#endif  // WYL_MEDIAEXT_RSFEC_REEDSOLOMON_H_
