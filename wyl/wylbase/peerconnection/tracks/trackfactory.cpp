#include "wyl/wylbase/peerconnection/tracks/trackfactory.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "wyl/log/log.h"
#include "wyl/mediaext/capture/capturertracksource.h"
#include "wyl/mediaext/capture/scalevideocapturer.h"
#include "wyl/resultcode.h"
#include "wyl/stream/cameradevice.h"
#include "wyl/stream/streamfactoryadatper.h"
#include "wyl/wylbase/capture/capturefactory.h"
#include "wyl/wylbase/peerconnection/tracks/resolutionfilter.h"
#include "wyl/wylcommon/options/rtcoption.h"
#include "wyl/wylcommon/values/capabilitytable.h"

namespace rtcimp {
namespace {

using qelv::wyl::CameraCapability;
using qelv::wyl::EngineOption;

bool isOn(EngineOption option) { return RTCOption::Instance()->get<bool>(option); }

bool turnsWithDevice() { return isOn(qelv::wyl::eo_video_swap_size_by_rotation); }

cricket::VideoFormat toFormat(uint32_t width, uint32_t height, uint32_t fps) {
  return {static_cast<int>(width), static_cast<int>(height), cricket::VideoFormat::FpsToInterval(static_cast<int>(fps)),
          cricket::FOURCC_ANY};
}

/// The size as it is seen.
cricket::VideoFormat toCaptureFormat(const CameraCapability& capability) {
  const bool isTurned = capability.rotation == 90 || capability.rotation == 270;
  return isTurned ? toFormat(capability.height, capability.width, capability.maxFPS)
                  : toFormat(capability.width, capability.height, capability.maxFPS);
}

void raiseFrameRateOfScreen(CameraCapability& wanted, int least) {
  if (least == 0) least = CaptureFactory::Instance()->GetCaptureFps();
  wanted.maxFPS = std::max(wanted.maxFPS, static_cast<uint32_t>(least));
}

CameraCapability turned(CameraCapability capability) {
  capability.rotation = capability.rotation == 0 ? 90 : capability.rotation - 90;
  return capability;
}

CameraCapability uncropped(CameraCapability capability) {
  capability.catx = capability.caty = capability.catw = capability.cath = 0;
  return capability;
}

/// Scales what the device captures to the picture that is wanted of it.
MediaTrack makeTrack(const std::string& label, std::shared_ptr<VideoCapturer> device,
                     const cricket::VideoFormat& captured, const CameraCapability& picture, bool isScreen) {
  const auto capturer = std::make_shared<ScaleVideoCapturer>(
      std::move(device), toCaptureFormat(picture), isOn(qelv::wyl::eo_video_renderusecapture),
      !isScreen && turnsWithDevice(), picture.catx, picture.caty, picture.catw, picture.cath);
  const auto source = CapturerTrackSource::Create(capturer, captured);
  MediaTrack track = CreateVideoTrackBySource(label, source.get());
  if (!track) {
    WYL_LOG(ERROR) << "Create video source failed. label=" << label;
    return {};
  }
  if (isScreen) {  // On a thin link it loses frames, not what makes it readable.
    static_cast<webrtc::VideoTrackInterface*>(track.track.get())
        ->set_content_hint(webrtc::VideoTrackInterface::ContentHint::kText);
  }
  track.capturer = capturer;
  track.maxFrameRate = source->MaxFrameRate();
  return track;
}

}  // namespace

cricket::AudioOptions getAudioOptions() {
  cricket::AudioOptions options;
  options.echo_cancellation = isOn(qelv::wyl::eo_audio_aec_Enable);
  options.noise_suppression = isOn(qelv::wyl::eo_audio_noiseSuppression_Enable);
  options.auto_gain_control = isOn(qelv::wyl::eo_audio_autoGainControl_Enable);
  options.highpass_filter = isOn(qelv::wyl::eo_audio_highpassFilter_Enable);
  return options;
}

MediaTrack CreateAudioTrack(const std::string& label) {
  const auto factory = StreamFactoryAdatper::Instance();
  if (!factory) return {};
  const cricket::AudioOptions options = getAudioOptions();
  WYL_LOG(INFO) << options.ToString();
  return {.track = factory->CreateAudioTrack(label, factory->CreateAudioSource(options).get())};
}

MediaTrack CreateVideoTrackById(const std::string& label, const std::string& deviceId, CameraCapability& wanted,
                                bool isScreen, int leastScreenRate) {
  if (deviceId.empty()) {
    WYL_LOG(ERROR) << "Device id is empty.";
    return {};
  }
  CaptureFactory& captures = *CaptureFactory::Instance();
  auto device = isScreen ? captures.GetScreenCapture(deviceId) : captures.GetVideoCapture(deviceId);
  if (!device) {
    WYL_LOG(ERROR) << "Create video capturer failed. deviceId=" << deviceId;
    return {};
  }

  if (isScreen) raiseFrameRateOfScreen(wanted, leastScreenRate);
  const CameraCapability real = isScreen ? wanted : getRealCapturedCap(deviceId, wanted);
  if (real.isEmpty()) {
    WYL_LOG(ERROR) << "realCapturedCap is invalid. deviceId=" << deviceId;
    return {};
  }
  WYL_LOG(INFO) << "real cap:" << toString(real) << " desired cap:" << toString(wanted);

  return makeTrack(label, std::move(device), toFormat(real.width, real.height, wanted.maxFPS),
                   isScreen ? wanted : uncropped(wanted), isScreen);
}

MediaTrack CreateVideoTrackByExternalInput(const std::string& label, const std::string& deviceId,
                                           std::shared_ptr<VideoCapturer> input, CameraCapability& wanted,
                                           bool isScreen, int leastScreenRate) {
  if (!input) {
    WYL_LOG(ERROR) << "FakeCapture  is empty. deviceId=" << deviceId;
    return {};
  }
  if (isScreen) raiseFrameRateOfScreen(wanted, leastScreenRate);
  WYL_LOG(INFO) << "deviceId=" << deviceId << ",capability=" << toString(wanted);

  input = CaptureFactory::Instance()->CreateVideoCaptureByFakeCapture(deviceId, std::move(input));
  return makeTrack(label, std::move(input), toFormat(wanted.width, wanted.height, wanted.maxFPS), wanted, isScreen);
}

MediaTrack CreateVideoTrackBySource(const std::string& label, webrtc::VideoTrackSourceInterface* source) {
  const auto factory = StreamFactoryAdatper::Instance();
  if (!factory || !source) return {};
  return {.track = factory->CreateVideoTrack(label, source)};
}

CameraCapability getRealCapturedCap(const std::string& deviceId, CameraCapability& wanted) {
  std::vector<CameraCapability> offered = GetCapabilitiesById(deviceId);
  std::stable_sort(offered.begin(), offered.end(), [](const CameraCapability& a, const CameraCapability& b) {
    return a.width * a.height < b.width * b.height;
  });

  const bool turns = turnsWithDevice();
  ResolutionFilter filter;
  filter.SetTolerances(turns);
  std::vector<CameraCapability> wishes = {wanted};
  if (turns) wishes.push_back(turned(wanted));
  for (const CameraCapability& wish : wishes) {
    CameraCapability real;
    if (filter.GetRealCaptureFormate(offered, wish, real) == ResolutionFilter::none || real.isEmpty()) continue;
    wanted = wish;
    return real;
  }

  const auto ratio = qelv::wyl::VideoDeviceOptions::getRatioByCapability(wanted);
  const CameraCapability best = getBestCapability(offered, wanted, ratio, /*mustRatio=*/false);
  WYL_LOG(WARNING) << "Not found a conformable resolution in under Camera Capabilities: deviceId=" << deviceId
                   << ",offered=" << offered.size() << ",wanted=" << toString(wanted)
                   << ". get best: " << toString(best);
  return best;
}

int ChangeVideoQuality(const MediaTrack& track, const CameraCapability& capability) {
  if (!track.capturer) {
    WYL_LOG(ERROR) << "scale capturer is null.";
    return WYL_Error_Wrong_Status;
  }
  track.capturer->SetCaptureFormat(toCaptureFormat(capability));
  return WYL_Success;
}

}  // namespace rtcimp
