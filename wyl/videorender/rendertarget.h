#ifndef WYL_VIDEORENDER_RENDERTARGET_H_
#define WYL_VIDEORENDER_RENDERTARGET_H_

#include <atomic>
#include <cstdint>
#include <memory>

#include "wyl/ivideorender.h"
#include "wyl/thread/gate.h"
#include "wyl/thread/shownpicture.h"

namespace rtcimp {

/// A render of the application, as the threads see it that bring pictures: it may be taken away or deleted at any time,
/// and then no picture reaches it any more. No thread that brings a picture waits for that.
class RenderTarget {
 public:
  /// The same one for as long as the render lives.
  static std::shared_ptr<RenderTarget> of(qelv::wyl::IVideoRender* render);

  explicit RenderTarget(qelv::wyl::IVideoRender* render) : render_(render) {}

  qelv::wyl::IVideoRender* render() const { return render_; }

  /// A new show: waits for the picture of the former one that is on display, and lets no other pass. Returns its
  /// number.
  uint64_t begin();
  bool isOn(uint64_t show) const { return gate_.isOpenFor(show) && !isGone_; }

  /// Calls `use` with the render, unless the show is over.
  template <typename Use>
  void display(uint64_t show, Use&& use) {
    const Gate::Visit visit(gate_, show);
    if (!visit.isInside() || isGone_) return;
    const ShownPicture picture;
    use(*render_);
  }

  /// Ends a show, if it is still on, with a black picture.
  void end(uint64_t show);

  /// The render is being deleted. Waits until nobody uses it.
  void leave();

 private:
  qelv::wyl::IVideoRender* const render_;
  Gate gate_;
  std::atomic<bool> isGone_{false};
};

}  // namespace rtcimp

#endif  // WYL_VIDEORENDER_RENDERTARGET_H_
