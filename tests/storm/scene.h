#ifndef TESTS_STORM_SCENE_H_
#define TESTS_STORM_SCENE_H_

#include <functional>
#include <future>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "tests/service/standinservice.h"
#include "tests/storm/artist.h"
#include "tests/storm/hostile.h"
#include "tests/storm/person.h"
#include "tests/storm/steps.h"
#include "tests/storm/story.h"
#include "wyl/iwylengine.h"

namespace wyltest {

/// Everything that chance decides in the storm of this number.
Steps stepsOf(uint64_t seed);

/// A service, and everybody who takes part in a storm.
class Scene {
 public:
  Scene(const Steps& steps, Story& story);
  ~Scene();

  /// Everybody does his steps, on a thread of his own. At each rest and at the end, all must be as it has to be.
  void play();

 private:
  struct Login : qelv::wyl::IWYLEngine::IListener {
    void onInitResult(int result) override { outcome.set_value(result); }
    std::promise<int> outcome;
  };

  void playTogether(const Steps& steps);
  void rest();
  /// Everybody's.
  std::map<std::string, std::string> views();
  Truth truth();

  const Steps steps_;
  Story& story_;
  StandInService service_;
  Hostile hostile_{service_};
  Login login_;
  std::vector<std::unique_ptr<Person>> people_;
  Artist artist_{service_.url(), story_};
  std::map<std::string, std::function<void(const Step& step)>> players_;  // By name.
};

}  // namespace wyltest

#endif  // TESTS_STORM_SCENE_H_
