/*
 * Works out who has the floor from the present holder and one set of levels, and keeps nothing
 * between calls.
 */
#include "wyl/audio/activespeaker.h"

#include <algorithm>

namespace rtcimp {

using Stream = qelv::wyl::AudioInfo::Stream;

namespace {

constexpr int32_t kNearlySilent = 2;
constexpr int32_t kClearlyLouder = 2;

}  // namespace

std::string nextActiveSpeaker(const std::string& current, const std::vector<Stream>& levels) {
  const auto loudest = std::ranges::max_element(levels, {}, &Stream::level);
  if (loudest == levels.end() || loudest->level == 0 || loudest->userId.empty()) return current;
  const auto speaker = std::ranges::find(levels, current, &Stream::userId);
  const int32_t level = speaker != levels.end() ? speaker->level : 0;
  // A holder at 2 loses the floor to a 4 but not to a 3; at 3, he keeps it even against a 9.
  const bool isTaken = level == 0 || (level <= kNearlySilent && loudest->level - level >= kClearlyLouder);
  return isTaken ? loudest->userId : current;
}

}  // namespace rtcimp
