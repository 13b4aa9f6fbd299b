#ifndef TESTS_SUPPORT_CAMERAROOM_H_
#define TESTS_SUPPORT_CAMERAROOM_H_

#include <gtest/gtest.h>

#include <cstdlib>
#include <utility>

#include "tests/service/standinservice.h"
#include "tests/support/enginelogin.h"

namespace wyltest {

/// A service, and the engine logged in to it, on a machine with one camera.
class CameraRoomTest : public testing::Test {
 protected:
  explicit CameraRoomTest(ServiceSettings settings = {}) : service_(std::move(settings)) {
    setenv("WYL_CAMERA", "synthetic", /*replace=*/1);
    setenv("WYL_SPEAKER", "/dev/null", /*replace=*/1);  // Nobody has to hear it, nor a sound server to be there.
    login_.to(service_);
  }

  StandInService service_;

 private:
  EngineLogin login_;
};

}  // namespace wyltest

#endif  // TESTS_SUPPORT_CAMERAROOM_H_
