#include "wyl/mediaext/rsfec/reedsolomon.h"

#include <algorithm>
#include <utility>

#include "rtc_base/checks.h"

namespace rtcfec {
namespace {

/// The field of 256 elements whose polynomial is x^8 + x^4 + x^3 + x^2 + 1. Adding is XOR.
struct Field {
  uint8_t product[256][256];
  uint8_t inverse[256];
};

constexpr Field makeField() {
  Field field{};
  for (int a = 0; a < 256; ++a) {
    uint8_t* const products = field.product[a];
    for (int b = 1, product = a; b < 256; b *= 2) {
      products[b] = product;
      product = product * 2 ^ (product & 0x80 ? 0x11d : 0);
    }
    for (int b = 1; b < 256; ++b) {
      products[b] = products[b & (b - 1)] ^ products[b & -b];
      if (products[b] == 1) field.inverse[a] = b;
    }
  }
  return field;
}

constexpr Field kField = makeField();

void scale(Shard& shard, uint8_t factor) {
  for (uint8_t& byte : shard) byte = kField.product[factor][byte];
}

void addScaled(Shard& sum, const Shard& shard, uint8_t factor) {
  const uint8_t* const products = kField.product[factor];
  for (size_t i = 0; i < sum.size(); ++i) sum[i] ^= products[shard[i]];
}

}  // namespace

ReedSolomon::ReedSolomon(int mCount, int fCount) : mCount_(mCount), fCount_(fCount) {
  RTC_DCHECK(IsPossible(mCount, fCount));
}

void ReedSolomon::Encode(std::vector<Shard>& shards) const {
  for (int i = mCount_; i < mCount_ + fCount_; ++i) shards[i] = sumOfData(shards, i);
}

void ReedSolomon::Recover(std::vector<Shard>& shards) const {
  std::vector<int> missing, parity;
  for (int i = 0; i < mCount_; ++i) {
    if (shards[i].empty()) missing.push_back(i);
  }
  for (int i = mCount_; i < mCount_ + fCount_ && parity.size() < missing.size(); ++i) {
    if (!shards[i].empty()) parity.push_back(i);
  }
  if (missing.empty() || parity.size() < missing.size()) return;

  // One equation for each missing shard: what a shard of parity holds beyond the data at hand is the sum of the missing
  // ones, each with its factor.
  const size_t count = missing.size();
  std::vector<Shard> factors(count, Shard(count)), sums;
  for (size_t row = 0; row < count; ++row) {
    for (size_t i = 0; i < count; ++i) factors[row][i] = factor(missing[i], parity[row]);
    sums.push_back(sumOfData(shards, parity[row]));
    addScaled(sums.back(), shards[parity[row]], 1);
  }
  // Gauss and Jordan. With factors as these no element on the diagonal is ever 0.
  for (size_t row = 0; row < count; ++row) {
    const uint8_t inverse = kField.inverse[factors[row][row]];
    scale(factors[row], inverse);
    scale(sums[row], inverse);
    for (size_t other = 0; other < count; ++other) {
      if (other == row) continue;
      const uint8_t times = factors[other][row];
      addScaled(factors[other], factors[row], times);
      addScaled(sums[other], sums[row], times);
    }
  }
  for (size_t i = 0; i < count; ++i) shards[missing[i]] = std::move(sums[i]);
}

// A Cauchy matrix: each square part of it has an inverse.
uint8_t ReedSolomon::factor(int from, int to) { return kField.inverse[from ^ to]; }

Shard ReedSolomon::sumOfData(const std::vector<Shard>& shards, int to) const {
  size_t length = 0;
  for (const Shard& shard : shards) length = std::max(length, shard.size());
  Shard sum(length);
  for (int i = 0; i < mCount_; ++i) {
    if (!shards[i].empty()) addScaled(sum, shards[i], factor(i, to));
  }
  return sum;
}

}  // namespace rtcfec
