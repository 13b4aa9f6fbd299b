#include "videoviews.h"

#include "jsonline.h"
#include "wyl/resultcode.h"

using qelv::wyl::IVideoFrame;

int VideoView::RenderFrame(const IVideoFrame* frame) {
  if (frame == IVideoFrame::getBlackFrame()) return 0;  // The end of the video.
  {
    const std::lock_guard lock(lock_);
    last_.reset(frame->Clone());
  }
  ++frames_;
  const auto now = std::chrono::steady_clock::now();
  if (now < nextReport_) return 0;
  nextReport_ = now + std::chrono::seconds(1);
  JsonLine("callback", "onVideo")
      .add("deviceId", deviceId_)
      .add("width", frame->width())
      .add("height", frame->height())
      .add("frames", frames_);
  return 0;
}

int VideoView::save(const std::string& file) const {
  const std::lock_guard lock(lock_);
  return last_ ? qelv::wyl::IVideoRender::Save2Image(last_.get(), file, /*quality=*/90) : WYL_Error_Not_Found;
}

VideoView* VideoViews::open(const std::string& deviceId) {
  auto view = std::make_unique<VideoView>(deviceId);
  const std::lock_guard lock(lock_);
  views_[deviceId].swap(view);
  return views_[deviceId].get();
}

int VideoViews::save(const std::string& deviceId, const std::string& file) const {
  const std::lock_guard lock(lock_);
  const auto view = views_.find(deviceId);
  return view == views_.end() ? WYL_Error_Not_Found : view->second->save(file);
}
