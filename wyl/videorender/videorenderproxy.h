#ifndef WYL_VIDEORENDER_VIDEORENDERPROXY_H_
#define WYL_VIDEORENDER_VIDEORENDERPROXY_H_

#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "api/media_stream_interface.h"
#include "api/scoped_refptr.h"
#include "api/video/video_frame.h"
#include "api/video/video_sink_interface.h"
#include "wyl/ivideorender.h"

namespace rtcimp {

/// The pictures of one media on their way to the renders that show it. Renders come and go, and so does the track.
///
/// For "SDKThread"; pictures come on threads of the media engine, which never wait for it.
class VideoRenderProxy final : private rtc::VideoSinkInterface<webrtc::VideoFrame> {
 public:
  using Track = rtc::scoped_refptr<webrtc::VideoTrackInterface>;

  VideoRenderProxy() = default;
  ~VideoRenderProxy() override;  ///< All renders turn black.
  VideoRenderProxy(const VideoRenderProxy&) = delete;
  VideoRenderProxy& operator=(const VideoRenderProxy&) = delete;

  /// With null, the renders turn black and wait for the next track.
  void ResetVideoTrack(const Track& track);
  const Track& track() const { return track_; }

  void RegistRender(qelv::wyl::IVideoRender* render, bool isPreview);
  /// Those that leave turn black.
  void UnRegistRender(const qelv::wyl::IVideoRender* render);
  void UnRegistPreviewRenders();
  void UnRegistRenders();
  /// Takes the renders of another one, which has no track after that. They show the last picture until the next comes.
  void takeRenders(VideoRenderProxy& other);

  // Renders that were deleted do not count.
  bool HasRender(const qelv::wyl::IVideoRender* render) const;
  qelv::wyl::IVideoRender* GetFirstRender() const;  ///< Null when there is none.
  bool isIdle() const { return !track_ && !GetFirstRender(); }

 private:
  struct Viewer;
  using Viewers = std::vector<std::shared_ptr<Viewer>>;

  void OnFrame(const webrtc::VideoFrame& frame) override;

  std::shared_ptr<const Viewers> viewers() const;
  void setViewers(Viewers viewers);
  void dismiss(const std::function<bool(const Viewer&)>& leaves);
  void unbind();

  Track track_;
  mutable std::mutex lock_;
  std::shared_ptr<const Viewers> viewers_ = std::make_shared<Viewers>();  // Replaced for every change.
};

}  // namespace rtcimp

#endif  // WYL_VIDEORENDER_VIDEORENDERPROXY_H_
