#ifndef WYL_WYLBASE_PEERCONNECTION_SESSION_LOCALVIDEOCONTROL_H_
#define WYL_WYLBASE_PEERCONNECTION_SESSION_LOCALVIDEOCONTROL_H_

#include "wyl/wylbase/peerconnection/session/sessioncontext.h"
#include "wyl/wylbase/peerconnection/streams/localvideo.h"

namespace rtcimp {

/// What is done with own videos beside sending them.
class LocalVideoControl final : public LocalVideo {
 public:
  explicit LocalVideoControl(const SessionContext& session) : session_(session) {}

  int previewMedia(const MediaId& media, qelv::wyl::IVideoRender* render, const qelv::wyl::PublishVideoOptions& options,
                   const VideoInput& input) override;
  int unpreviewMedia(const MediaId& media) override;
  bool isPreviewing(const MediaId& media) const override { return session_.resources.IsPreview(media); }

  int switchLocalMedia(const MediaId& from, const MediaId& to, const VideoInput& input) override;

  int changeVideoQuality(const MediaId& media, qelv::wyl::StreamType stream, bool changeCapture,
                         const qelv::wyl::CameraCapability& capability) override;
  bool isChangeCaptureQuality(const MediaId& media) const override;
  int getCapturedCapability(const MediaId& media, qelv::wyl::CameraCapability* capability) override;
  int setMirror(const MediaId& media, bool mirror) override;

 private:
  Resource find(const MediaId& media) const;  ///< Null unless it is a local one.

  const SessionContext session_;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_SESSION_LOCALVIDEOCONTROL_H_
