#include "wyl/mediaext/codecs/vp8encoder.h"

#include <algorithm>
#include <utility>

namespace rtcimp {

int Vp8Encoder::InitEncode(const webrtc::VideoCodec* codec, const Settings& settings) {
  if (codec) codec_ = *codec;
  settings_ = settings;
  knowsNothing_ = true;
  return EncoderSimulcastProxy::InitEncode(codec, settings);
}

void Vp8Encoder::SetRates(const RateControlParameters& rates) {
  const RateControlParameters before = std::exchange(rates_, rates);
  for (size_t size = 0; size < codec_.numberOfSimulcastStreams; ++size) {
    hasNewSize_ |= before.bitrate.GetSpatialLayerSum(size) == 0 && rates.bitrate.GetSpatialLayerSum(size) > 0;
  }
  EncoderSimulcastProxy::SetRates(rates);
}

int32_t Vp8Encoder::Encode(const webrtc::VideoFrame& frame, const std::vector<webrtc::VideoFrameType>* types) {
  const bool isKeyFrame = types && std::ranges::count(*types, webrtc::VideoFrameType::kVideoFrameKey) > 0;
  const bool beginsAnew = std::exchange(hasNewSize_, false) || isKeyFrame;
  const bool hasLearned = !std::exchange(knowsNothing_, false);
  if (codec_.numberOfSimulcastStreams > 1 && beginsAnew && hasLearned) forget();
  return EncoderSimulcastProxy::Encode(frame, types);
}

void Vp8Encoder::forget() {
  codec_.startBitrate = rates_.bitrate.get_sum_kbps();
  EncoderSimulcastProxy::InitEncode(&codec_, *settings_);
  EncoderSimulcastProxy::SetRates(rates_);
}

}  // namespace rtcimp
