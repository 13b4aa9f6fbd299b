#ifndef TESTS_STORM_ARTIST_H_
#define TESTS_STORM_ARTIST_H_

#include <cstdio>
#include <mutex>
#include <string>

#include "tests/storm/steps.h"
#include "tests/storm/story.h"
#include "tests/storm/truth.h"

namespace wyltest {

/// Somebody with a canvas, who uses the Objective-C API. That brings a kit of its own, so he is a program of his own,
/// which ends with this one: artist.mm.
class Artist {
 public:
  static constexpr char kName[] = "user4", kCallback[] = "user4.callback";

  Artist(const std::string& serviceUrl, Story& story);
  ~Artist();
  Artist(const Artist&) = delete;
  Artist& operator=(const Artist&) = delete;

  void act(const Step& step);
  /// The next delegate that is called does it, unless another step comes before.
  void actInCallback(const Step& step);

  // For promises. These say what is missing.

  std::string isReady() { return ask("isReady"); }
  std::string losesConnections() { return ask("losesConnections"); }
  std::string misses(const Truth& truth);
  std::string misses(const Drawings& drawings);
  /// Whether his canvas shows what it should. He paints all of it anew for that, which may take more than a second.
  std::string isPainted();

 private:
  /// For what has to be answered within a second.
  std::string ask(const std::string& question);
  std::string hear(const std::string& question);
  std::string answer(const std::string& question);

  Story& story_;
  std::mutex turn_;
  int process_ = 0;
  FILE* connection_;
};

/// What he may do. Only his program knows how.
extern const Ideas<Artist> kArtistIdeas;

}  // namespace wyltest

#endif  // TESTS_STORM_ARTIST_H_
