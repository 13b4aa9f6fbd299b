#ifndef TESTS_MEDIAEXT_RSFEC_FOREIGNPARITY_H_
#define TESTS_MEDIAEXT_RSFEC_FOREIGNPARITY_H_

#include <isa-l/erasure_code.h>

#include <cstdint>
#include <vector>

namespace wyltest {

/// Writes the last `fCount` of the shards, as another library works them out. All have one length.
inline void addForeignParity(int mCount, int fCount, std::vector<std::vector<uint8_t>>& shards) {
  std::vector<uint8_t> matrix((mCount + fCount) * mCount), tables(32 * mCount * fCount);
  gf_gen_cauchy1_matrix(matrix.data(), mCount + fCount, mCount);
  ec_init_tables(mCount, fCount, &matrix[mCount * mCount], tables.data());
  std::vector<uint8_t*> bytes;
  for (auto& shard : shards) bytes.push_back(shard.data());
  ec_encode_data(static_cast<int>(shards[0].size()), mCount, fCount, tables.data(), bytes.data(), &bytes[mCount]);
}

}  // namespace wyltest

#endif  // TESTS_MEDIAEXT_RSFEC_FOREIGNPARITY_H_
