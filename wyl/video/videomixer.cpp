#include "wyl/resultcode.h"
#include "wyl/video/videoimp.h"
#include "wyl/wylcommon/module/inputcheck.h"

// The video mixer of `IMVideo`: several videos in one picture. Nothing is mixed yet. The calls refuse what could never
// be, and answer the rest with `WYL_Error_Not_Implemented`.
namespace rtcimp {

int VideoImp::setMixerDataListener(IVideoRender* /*listener*/) { return WYL_Error_Not_Implemented; }

int VideoImp::setMixerMainVideo(const std::string& deviceId) { return mix(deviceId, Mixed::receivedOrOwn); }

int VideoImp::setMixerVideoSize(int /*width*/, int /*height*/, const std::string& /*background*/) {
  return clearMixerVideos();
}

int VideoImp::addMixerOverlayVideo(const std::string& deviceId, int zorder, float x, float y, float w, float h) {
  return mix(deviceId, Mixed::shownAndReceivedOrOwn, zorder, {x, y, w, h});
}

int VideoImp::addMixerOverlayVideoPixel(const std::string& deviceId, int zorder, int /*x*/, int /*y*/, int /*w*/,
                                        int /*h*/) {
  return mix(deviceId, Mixed::shownAndReceivedOrOwn, zorder);
}

int VideoImp::updateMixerOverlayVideo(const std::string& deviceId, int zorder, float x, float y, float w, float h) {
  return mix(deviceId, Mixed::shown, zorder, {x, y, w, h});
}

int VideoImp::updateMixerOverlayVideoPixel(const std::string& deviceId, int zorder, int /*x*/, int /*y*/, int /*w*/,
                                           int /*h*/) {
  return mix(deviceId, Mixed::shown, zorder);
}

int VideoImp::removeMixerOverlayVideo(const std::string& deviceId) { return mix(deviceId, Mixed::known); }

int VideoImp::clearMixerVideos() {
  return inWorkingRoom([] { return WYL_Error_Not_Implemented; });
}

int VideoImp::mix(const std::string& deviceId, Mixed needed, int zorder, std::array<float, 4> place) {
  return inWorkingRoom([&]() -> int {
    WYL_RETURN_IF_FAILED(InputStringArgValid(deviceId));
    WYL_RETURN_IF_FAILED(InputValueRange(zorder, 0, 10));
    for (const float length : place) {
      WYL_RETURN_IF_FAILED(InputValueRange(length, -1.0f, 1.0f));
    }
    const MediaId media = context_.mediaOf(deviceId);
    if (media.userId.empty()) return WYL_Error_Invalid_Arg;
    Streams& streams = room_.streams();
    const bool isShown = streams.publications().isPublished(media) || streams.localVideo().isPreviewing(media);
    const bool isHere = media.isself || streams.subscriptions().isSubscribed(media);
    const bool mustBeShown = needed == Mixed::shown || needed == Mixed::shownAndReceivedOrOwn;
    const bool mustBeHere = needed == Mixed::receivedOrOwn || needed == Mixed::shownAndReceivedOrOwn;
    if ((mustBeShown && !isShown) || (mustBeHere && !isHere)) return WYL_Error_Wrong_Status;
    return WYL_Error_Not_Implemented;
  });
}

}  // namespace rtcimp
