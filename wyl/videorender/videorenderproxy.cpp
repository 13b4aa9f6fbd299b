#include "wyl/videorender/videorenderproxy.h"

#include <algorithm>
#include <utility>

#include "wyl/videorender/awaitedpicture.h"
#include "wyl/videorender/rendertarget.h"
#include "wyl/videorender/videoframeimp.h"

namespace rtcimp {

using qelv::wyl::IVideoFrame;
using qelv::wyl::IVideoRender;

struct VideoRenderProxy::Viewer {
  bool isThere() const { return target->isOn(show); }

  const std::shared_ptr<RenderTarget> target;
  const uint64_t show;
  const bool isPreview;
  std::pair<int, int> size{-1, -1};  // That the render was told. For whoever brings pictures.
};

VideoRenderProxy::~VideoRenderProxy() {
  unbind();
  UnRegistRenders();
}

void VideoRenderProxy::ResetVideoTrack(const Track& track) {
  if (track == track_) return;
  unbind();
  track_ = track;
  if (track_) return track_->AddOrUpdateSink(this, {});
  const AwaitedPicture black;
  const auto viewers = this->viewers();
  for (const auto& viewer : *viewers) {
    viewer->target->display(viewer->show,
                            [](IVideoRender& render) { render.RenderFrame(IVideoFrame::getBlackFrame()); });
  }
}

void VideoRenderProxy::RegistRender(IVideoRender* render, bool isPreview) {
  const AwaitedPicture last;
  const auto target = RenderTarget::of(render);
  Viewers viewers = *this->viewers();
  viewers.push_back(std::make_shared<Viewer>(Viewer{target, target->begin(), isPreview}));
  setViewers(std::move(viewers));
}

void VideoRenderProxy::UnRegistRender(const IVideoRender* render) {
  dismiss([&](const Viewer& viewer) { return viewer.target->render() == render; });
}

void VideoRenderProxy::UnRegistPreviewRenders() {
  dismiss([](const Viewer& viewer) { return viewer.isPreview; });
}

void VideoRenderProxy::UnRegistRenders() {
  dismiss([](const Viewer&) { return true; });
}

void VideoRenderProxy::takeRenders(VideoRenderProxy& other) {
  other.unbind();
  Viewers viewers = *this->viewers();
  const auto more = other.viewers();
  viewers.insert(viewers.end(), more->begin(), more->end());
  other.setViewers({});
  setViewers(std::move(viewers));
}

bool VideoRenderProxy::HasRender(const IVideoRender* render) const {
  return std::any_of(viewers_->begin(), viewers_->end(),
                     [&](const auto& viewer) { return viewer->target->render() == render && viewer->isThere(); });
}

IVideoRender* VideoRenderProxy::GetFirstRender() const {
  const auto first =
      std::find_if(viewers_->begin(), viewers_->end(), [](const auto& viewer) { return viewer->isThere(); });
  return first == viewers_->end() ? nullptr : (*first)->target->render();
}

void VideoRenderProxy::OnFrame(const webrtc::VideoFrame& frame) {
  const VideoFrameImp picture(frame);
  const std::pair size(picture.width(), picture.height());
  const auto viewers = this->viewers();  // Held: they may be replaced meanwhile.
  for (const auto& viewer : *viewers) {
    viewer->target->display(viewer->show, [&](IVideoRender& render) {
      if (std::exchange(viewer->size, size) != size) render.SetSize(size.first, size.second);
      render.RenderFrame(&picture);
    });
  }
}

std::shared_ptr<const VideoRenderProxy::Viewers> VideoRenderProxy::viewers() const {
  std::lock_guard lock(lock_);
  return viewers_;
}

void VideoRenderProxy::setViewers(Viewers viewers) {
  std::erase_if(viewers, [](const auto& viewer) { return !viewer->isThere(); });
  auto next = std::make_shared<const Viewers>(std::move(viewers));
  std::lock_guard lock(lock_);
  viewers_.swap(next);
}

void VideoRenderProxy::dismiss(const std::function<bool(const Viewer&)>& leaves) {
  const auto before = viewers();
  for (const auto& viewer : *before) {
    if (leaves(*viewer)) viewer->target->end(viewer->show);
  }
  setViewers(*before);
}

void VideoRenderProxy::unbind() {
  if (!track_) return;
  const AwaitedPicture last;
  track_->RemoveSink(this);  // Waits for a picture that is on its way.
  track_ = nullptr;
}

}  // namespace rtcimp
