#include "wyl/wylbase/peerconnection/session/mediasinks.h"

#include "wyl/log/log.h"

namespace rtcimp {

using qelv::wyl::PublishVideoOptions;

void MediaSinks::onPublish(const MediaId& media, int result) const {
  tell(media, result, &ConnectionAudioSink::onPublishAudio, &ConnectionVideoSink::onPublishVideoResult,
       &ConnectionScreenSink::onPublishScreenResult);
}

void MediaSinks::onUnpublish(const MediaId& media, int result) const {
  tell(media, result, &ConnectionAudioSink::onUnpublishAudio, &ConnectionVideoSink::onUnpublishVideoResult,
       &ConnectionScreenSink::onUnpublishScreenResult);
}

void MediaSinks::onSubscription(const MediaId& media, int result) const {
  tell(media, result, &ConnectionAudioSink::onSubscriptionAudio, &ConnectionVideoSink::onSubscriptionVideoResult,
       &ConnectionScreenSink::onSubscriptionScreenResult);
}

void MediaSinks::onUnSubscription(const MediaId& media, int result) const {
  tell(media, result, &ConnectionAudioSink::onUnSubscriptionAudio, &ConnectionVideoSink::onUnSubscriptionVideoResult,
       &ConnectionScreenSink::onUnSubscriptionScreenResult);
}

void MediaSinks::tell(const MediaId& media, int result, Result<ConnectionAudioSink> toAudio,
                      Result<ConnectionVideoSink> toVideo, Result<ConnectionScreenSink> toScreen) const {
  if (result != 0) WYL_LOG_OF(this, ERROR) << "mediaId=" << media.toString() << " Result=" << result;
  if (audio && media.type == MediaType::audio) (audio->*toAudio)(result, media.userId, media.deviceId);
  if (video && media.type == MediaType::video) (video->*toVideo)(result, media.userId, media.deviceId);
  if (screen && media.type == MediaType::screen) (screen->*toScreen)(result, media.userId, media.deviceId);
}

void MediaSinks::onPublishNotify(const MediaId& media, const PublishVideoOptions& options) const {
  if (audio && media.type == MediaType::audio) audio->onRemoteMicrophonePublished(media.userId, media.deviceId);
  if (video && media.type == MediaType::video) video->onPublishVideoNotify(media.userId, media.deviceId, options);
  if (screen && media.type == MediaType::screen) screen->onPublishScreenNotify(media.userId, media.deviceId, options);
}

void MediaSinks::onUnpublishNotify(const MediaId& media) const {
  if (audio && media.type == MediaType::audio) audio->onRemoteMicrophoneUnpublished(media.userId, media.deviceId);
  if (video && media.type == MediaType::video) video->onUnpublishVideoNotify(media.userId, media.deviceId);
  if (screen && media.type == MediaType::screen) screen->onUnpublishScreenNotify(media.userId, media.deviceId);
}

}  // namespace rtcimp
