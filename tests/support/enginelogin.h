#ifndef TESTS_SUPPORT_ENGINELOGIN_H_
#define TESTS_SUPPORT_ENGINELOGIN_H_

#include <gtest/gtest.h>

#include "tests/service/standinservice.h"
#include "tests/support/event.h"
#include "wyl/iwylengine.h"

namespace wyltest {

/// The engine's listener in a test that needs a login and nothing else of it. Let the engine go first.
class EngineLogin : private qelv::wyl::IWYLEngine::IListener {
 public:
  /// Returns when the engine is logged in.
  void to(StandInService& service) {
    qelv::wyl::IWYLEngine::Instance()->init(this, service.url(), "demo", "demo-secret");
    EXPECT_TRUE(loggedIn_.waited());
  }

 private:
  void onInitResult(int /*result*/) override { loggedIn_.happened(); }

  Event loggedIn_;
};

}  // namespace wyltest

#endif  // TESTS_SUPPORT_ENGINELOGIN_H_
