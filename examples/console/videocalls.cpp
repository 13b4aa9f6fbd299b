#include <utility>

#include "roomcalls.h"
#include "wyl/icameradevice.h"
#include "wyl/imvideo.h"

using namespace qelv::wyl;
using Arguments = Console::Arguments;

namespace {

CameraType typeOf(const std::string& text) { return static_cast<CameraType>(number(text)); }

/// "640x360", "640x360@15"; anything else is an empty one.
CameraCapability sizeOf(const std::string& text) {
  CameraCapability size{.maxFPS = 30};
  std::sscanf(text.c_str(), "%ux%u@%u", &size.width, &size.height, &size.maxFPS);
  return size;
}

}  // namespace

void RoomCalls::addVideoCalls() {
  const auto ofVideo = [this](const char* usage, const char* help, auto call) {
    add(usage, help, &IMVideo::getVideo, call);
  };
  ofVideo("previewLocalCamera [DEVICE]", "shows an own camera here", [this](IMVideo& v, const Arguments& a) {
    const std::string id = a[0].empty() ? v.getCameraDevice()->getDefaultCamera().id : a[0];
    return v.previewLocalCamera(id, views_.open(id));
  });
  ofVideo("unpreviewLocalCamera [DEVICE]", "ends that", [](IMVideo& v, const Arguments& a) {
    return a[0].empty() ? v.unpreviewLocalCamera() : v.unpreviewLocalCamera(a[0]);
  });
  ofVideo("isLocalCameraInPreview DEVICE", "whether it is shown",
          [](IMVideo& v, const Arguments& a) { return v.isLocalCameraInPreview(a[0]); });

  ofVideo("publishLocalCamera [DEVICE] [WIDTHxHEIGHT[@FPS]]", "shows an own camera to the others",
          [](IMVideo& v, const Arguments& a) {
            if (a[0].empty()) return v.publishLocalCamera();
            const bool isSize = !sizeOf(a[0]).isEmpty();  // Then the default camera is meant.
            ICameraDevice& cameras = *v.getCameraDevice();
            Camera camera = isSize ? cameras.getDefaultCamera() : cameras.getCamera(a[0]);
            const CameraCapability size = sizeOf(a[isSize ? 0 : 1]);
            if (!size.isEmpty()) camera.publishedQualities.setStreamOptions(StreamType::main, size, VideoCodec::vp8);
            return v.publishLocalCamera(camera);
          });
  ofVideo("publishLocalCameraOfType TYPE", "the front (1) or the back (2) camera",
          [](IMVideo& v, const Arguments& a) { return v.publishLocalCamera(typeOf(a[0])); });
  ofVideo("unpublishLocalCamera [DEVICE]", "ends that", [](IMVideo& v, const Arguments& a) {
    return a[0].empty() ? v.unpublishLocalCamera() : v.unpublishLocalCamera(a[0]);
  });
  ofVideo("switchLocalCamera FROM TO", "goes on with another camera",
          [](IMVideo& v, const Arguments& a) { return v.switchLocalCamera(a[0], a[1]); });
  ofVideo("switchToLocalCamera TYPE", "goes on with the front (1) or the back (2) camera",
          [](IMVideo& v, const Arguments& a) { return v.switchToLocalCamera(typeOf(a[0])); });
  ofVideo("getCurrentCameraType", "front (1) or back (2)",
          [](IMVideo& v, const Arguments&) { return v.getCurrentCameraType(); });
  ofVideo("muteLocalCamera DEVICE", "shows black to the others",
          [](IMVideo& v, const Arguments& a) { return v.muteLocalCamera(a[0]); });
  ofVideo("unmuteLocalCamera DEVICE", "ends that",
          [](IMVideo& v, const Arguments& a) { return v.unmuteLocalCamera(a[0]); });
  ofVideo("setVideoBitrate DEVICE MIN MAX", "limits what is sent, in bits a second",
          [](IMVideo& v, const Arguments& a) { return v.setVideoBitrate(a[0], number(a[1]), number(a[2])); });
  ofVideo("updateCaptureCapability DEVICE WIDTHxHEIGHT[@FPS]", "captures in another size",
          [](IMVideo& v, const Arguments& a) { return v.updateCaptureCapability(a[0], sizeOf(a[1])); });
  ofVideo("getRealCaptureCapability DEVICE", "the size that is captured",
          [](IMVideo& v, const Arguments& a) { return v.getRealCaptureCapability(a[0]); });
  ofVideo("setMirror DEVICE 0|1", "turns left to right",
          [](IMVideo& v, const Arguments& a) { return v.setMirror(a[0], number(a[1]) != 0); });
  ofVideo("updateCameraData DEVICE LEVEL TEXT", "tells everybody data about a camera",
          [](IMVideo& v, const Arguments& a) { return v.updateCameraData(a[0], number(a[1]), a[2]); });
  ofVideo("setCameraKeepAliveTime MS", "how long the service keeps videos without us",
          [](IMVideo& v, const Arguments& a) {
            v.setPublishKeepAliveTime(number(a[0]));
            return 0;
          });

  ofVideo("watchEverybody 0|1", "subscribes and shows every camera that others publish from now on",
          [this](IMVideo&, const Arguments& a) {
            mediaCallbacks_.watchEverybody(number(a[0]) != 0);
            return 0;
          });
  ofVideo("subscribeCamera DEVICE", "receives a camera of somebody else",
          [](IMVideo& v, const Arguments& a) { return v.subscribe(a[0]); });
  ofVideo("subscribeCameraStream DEVICE STREAM", "receives its main (0) or an assist stream (1, 2)",
          [](IMVideo& v, const Arguments& a) { return v.subscribe(a[0], static_cast<StreamType>(number(a[1]))); });
  ofVideo("subscribeCameraQuality DEVICE QUALITY", "receives it in low (1), normal (2) or high (4) quality",
          [](IMVideo& v, const Arguments& a) { return v.subscribe(a[0], static_cast<VideoQuality>(number(a[1]))); });
  ofVideo("changeSubscribedVideoQuality DEVICE QUALITY", "goes on in another quality",
          [](IMVideo& v, const Arguments& a) {
            return v.changeSubscribedVideoQuality(a[0], static_cast<VideoQuality>(number(a[1])));
          });
  ofVideo("unsubscribeCamera DEVICE", "ends that", [](IMVideo& v, const Arguments& a) { return v.unsubscribe(a[0]); });
  ofVideo("getPublishedCameras", "those that can be watched",
          [](IMVideo& v, const Arguments&) { return list(v, &IMVideo::getPublishedCameras, "cameras"); });
  ofVideo("isCameraPublished DEVICE", "whether this one can",
          [](IMVideo& v, const Arguments& a) { return v.isCameraPublished(a[0]); });
  ofVideo("getSubscribedCameras", "those that are received",
          [](IMVideo& v, const Arguments&) { return list(v, &IMVideo::getSubscribedCameras, "cameras"); });
  ofVideo("isCameraSubscribed DEVICE", "whether this one is",
          [](IMVideo& v, const Arguments& a) { return v.isCameraSubscribed(a[0]); });
  ofVideo(
      "remotecmdPublishCamera DEVICE", "asks a participant to publish a camera",
      [](IMVideo& v, const Arguments& a) { return v.remotecmdPublishCamera(v.getCameraDevice()->getCamera(a[0])); });
  ofVideo("remotecmdUnpublishCamera DEVICE", "asks to end that",
          [](IMVideo& v, const Arguments& a) { return v.remotecmdUnpublishCamera(a[0]); });

  ofVideo("attachRender DEVICE", "tells once a second what is seen of a video",
          [this](IMVideo& v, const Arguments& a) { return v.attachRender(a[0], views_.open(a[0])); });
  ofVideo("detachRender DEVICE", "ends that", [](IMVideo& v, const Arguments& a) { return v.detachRender(a[0]); });
  ofVideo("snapshot DEVICE FILE", "writes the last picture seen to a .jpg or .bmp file",
          [this](IMVideo&, const Arguments& a) { return views_.save(a[0], a[1]); });
}

void RoomCalls::addCameraCalls() {
  const auto ofCameras = [this](const char* usage, const char* help, auto call) {
    add(usage, help, &IMVideo::getVideo,
        [call](IMVideo& video, const Arguments& a) { return call(*video.getCameraDevice(), a); });
  };
  ofCameras("getLocalCameras", "the own cameras",
            [](ICameraDevice& d, const Arguments&) { return list(d, &ICameraDevice::getLocalCameras, "cameras"); });
  ofCameras("getRemoteCameras USER", "those of a participant", [](ICameraDevice& d, const Arguments& a) {
    std::vector<Camera> cameras;
    const int result = d.getRemoteCameras(a[0], cameras);
    return resultOf(result).add("cameras", objectsOf(cameras));
  });
  ofCameras("getCamera DEVICE", "all about anybody's camera",
            [](ICameraDevice& d, const Arguments& a) { return d.getCamera(a[0]); });
  ofCameras("getCameraType DEVICE", "front (1) or back (2)",
            [](ICameraDevice& d, const Arguments& a) { return d.getCameraType(a[0]); });
  ofCameras("getCameraCapability DEVICE", "the sizes that an own camera captures",
            [](ICameraDevice& d, const Arguments& a) {
              return JsonObject().add("sizes", objectsOf(d.getCameraCapability(a[0])));
            });
  ofCameras("getLocalCamera TYPE", "the own front (1) or back (2) camera",
            [](ICameraDevice& d, const Arguments& a) { return d.getLocalCamera(typeOf(a[0])); });
  ofCameras("getDefaultCamera", "the camera that is meant when none is named",
            [](ICameraDevice& d, const Arguments&) { return d.getDefaultCamera(); });
  ofCameras("setDefaultCamera DEVICE", "chooses it",
            [](ICameraDevice& d, const Arguments& a) { return d.setDefaultCamera(a[0]); });
  ofCameras("setDefaultCameraType TYPE", "chooses the front (1) or the back (2) one",
            [](ICameraDevice& d, const Arguments& a) { return d.setDefaultCamera(typeOf(a[0])); });
  ofCameras("deleteLocalCamera DEVICE", "does without it until the next join",
            [](ICameraDevice& d, const Arguments& a) { return d.deleteLocalCamera(a[0]); });
}
