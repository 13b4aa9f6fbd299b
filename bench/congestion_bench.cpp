// What people notice of calls on bad links, with the bare media engine and with the kit. The time is simulated: the
// whole table takes seconds, on a busy machine as well.
//
//   bench_congestion                 the whole table
//   bench_congestion loss narrow     the rows whose names begin like this

#include <algorithm>
#include <cstdio>
#include <string>
#include <vector>

#include "tests/simulation/situations.h"

using wyltest::Impression;

int main(int count, char** arguments) {
  const std::vector<std::string> wanted(arguments + 1, arguments + count);
  std::setvbuf(stdout, nullptr, _IOLBF, BUFSIZ);
  std::printf("%-54s %15s %15s %15s %15s %15s\n", "bare engine / kit", "still, %", "delay, ms", "kbit/s",
              "voice after, ms", "missing, %");
  for (const auto& situation : wyltest::situations()) {
    const auto begins = [&](const std::string& name) { return situation.name.starts_with(name); };
    if (!wanted.empty() && std::none_of(wanted.begin(), wanted.end(), begins)) continue;
    const Impression bare = impressionOf(situation, wyltest::Side::bareEngine);
    const Impression kit = impressionOf(situation, wyltest::Side::kit);
    std::printf("%-17s%-37s %6.1f / %6.1f %6.0f / %6.0f %6.0f / %6.0f %6.0f / %6.0f %6.1f / %6.1f\n",
                situation.name.c_str(), situation.link.c_str(), bare.still, kit.still, bare.delayMs, kit.delayMs,
                bare.kbps, kit.kbps, bare.voiceMs, kit.voiceMs, bare.voiceMissing, kit.voiceMissing);
  }
}
