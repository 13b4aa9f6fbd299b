#include "wyl/videorender/rendertarget.h"

#include <map>
#include <mutex>
#include <utility>

#include "wyl/videorender/awaitedpicture.h"

namespace rtcimp {
namespace {

using qelv::wyl::DestroyNotify;
using qelv::wyl::IVideoFrame;
using qelv::wyl::IVideoRender;

/// The targets of all renders that were ever used and still live.
class Targets final : public DestroyNotify::IListener {
 public:
  std::shared_ptr<RenderTarget> of(IVideoRender* render) {
    std::lock_guard lock(lock_);
    std::shared_ptr<RenderTarget>& target = targets_[render];
    if (!target) {
      target = std::make_shared<RenderTarget>(render);
      render->addListener(this);
    }
    return target;
  }

  void OnDestroy(DestroyNotify* render) override {
    std::shared_ptr<RenderTarget> target;
    {
      std::lock_guard lock(lock_);
      if (auto found = targets_.extract(render)) target = std::move(found.mapped());
    }
    if (target) target->leave();
  }

 private:
  std::mutex lock_;
  std::map<DestroyNotify*, std::shared_ptr<RenderTarget>> targets_;
};

}  // namespace

std::shared_ptr<RenderTarget> RenderTarget::of(IVideoRender* render) {
  // Never destroyed: a render may be deleted after everything else of the kit.
  static auto* const targets = new Targets;
  return targets->of(render);
}

uint64_t RenderTarget::begin() {
  gate_.close();
  gate_.waitForOthers();
  return gate_.round();
}

void RenderTarget::end(uint64_t show) {
  if (!isOn(show)) return;
  const AwaitedPicture last;
  display(begin(), [](IVideoRender& render) { render.RenderFrame(IVideoFrame::getBlackFrame()); });
}

void RenderTarget::leave() {
  isGone_ = true;
  gate_.waitForOthers();
}

}  // namespace rtcimp
