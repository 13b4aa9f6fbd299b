#ifndef TESTS_STORM_TRUTH_H_
#define TESTS_STORM_TRUTH_H_

#include <chrono>
#include <map>
#include <set>
#include <string>
#include <vector>

namespace wyltest {

/// Honest people need not agree on what others pretend.
inline bool isHonest(const std::string& userId) { return userId.starts_with("user"); }

/// Who has not lost his connection for so long stays in the room.
inline constexpr std::chrono::seconds kToSettle{3};

/// How many cameras and screens somebody publishes. One may go by different ids: where another one was known by it
/// before, and where one's own has taken over from another.
using Videos = std::map<std::string, int>;

/// Which honest people are in a room, and what they publish.
struct Truth {
  std::set<std::string> users;
  std::set<std::string> speakers;  ///< Whose microphone is published.
  Videos videos;                   ///< Published cameras and screens.
};

/// The ids of what is drawn on each whiteboard, in its order.
using Drawings = std::map<std::string, std::vector<std::string>>;

inline std::string listOf(const std::set<std::string>& names) {
  std::string list;
  for (const std::string& name : names) list += " " + name;
  return list;
}

inline std::string listOf(const Videos& videos) {
  std::string list;
  for (const auto& [owner, count] : videos) list += " " + std::to_string(count) + " of " + owner;
  return list;
}

inline std::string listOf(const Truth& truth) {
  return "present" + listOf(truth.users) + ", speaking" + listOf(truth.speakers) + ", shown" + listOf(truth.videos);
}

inline std::string listOf(const Drawings& drawings) {
  std::string list;
  for (const auto& [board, drawn] : drawings) {
    list += "; " + board + ":";
    for (const std::string& each : drawn) list += " " + each;
  }
  return list;
}

}  // namespace wyltest

#endif  // TESTS_STORM_TRUTH_H_
