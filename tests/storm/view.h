#ifndef TESTS_STORM_VIEW_H_
#define TESTS_STORM_VIEW_H_

#include <atomic>

#include "wyl/ivideorender.h"

namespace wyltest {

/// Knows whether a picture has come.
class View final : public qelv::wyl::IVideoRender {
 public:
  ~View() override { notifyDestroy(); }

  bool hasPicture() const { return hasPicture_; }

 private:
  int SetSize(int /*width*/, int /*height*/) override { return 0; }
  int RenderFrame(const qelv::wyl::IVideoFrame* frame) override {
    if (frame != qelv::wyl::IVideoFrame::getBlackFrame()) hasPicture_ = true;
    return 0;
  }

  std::atomic<bool> hasPicture_{false};
};

}  // namespace wyltest

#endif  // TESTS_STORM_VIEW_H_
