#ifndef WYL_MEDIAEXT_CALL_CALLDECORATOR_H_
#define WYL_MEDIAEXT_CALL_CALLDECORATOR_H_

#include <memory>
#include <utility>

#include "api/call/call_factory_interface.h"
#include "call/call.h"

namespace rtcimp {

/// A call of the media engine that hands everything on to another one. Derive from it to step in between.
class CallDecorator : public webrtc::Call {
 public:
  CallDecorator(webrtc::CallFactoryInterface& innerCalls, const webrtc::CallConfig& config)
      : inner_(innerCalls.CreateCall(config)) {}

  webrtc::AudioSendStream* CreateAudioSendStream(const webrtc::AudioSendStream::Config& config) override {
    return inner_->CreateAudioSendStream(config);
  }
  void DestroyAudioSendStream(webrtc::AudioSendStream* stream) override { inner_->DestroyAudioSendStream(stream); }
  webrtc::AudioReceiveStreamInterface* CreateAudioReceiveStream(
      const webrtc::AudioReceiveStreamInterface::Config& config) override {
    return inner_->CreateAudioReceiveStream(config);
  }
  void DestroyAudioReceiveStream(webrtc::AudioReceiveStreamInterface* stream) override {
    inner_->DestroyAudioReceiveStream(stream);
  }

  webrtc::VideoSendStream* CreateVideoSendStream(webrtc::VideoSendStream::Config config,
                                                 webrtc::VideoEncoderConfig encoder) override {
    return inner_->CreateVideoSendStream(std::move(config), std::move(encoder));
  }
  webrtc::VideoSendStream* CreateVideoSendStream(webrtc::VideoSendStream::Config config,
                                                 webrtc::VideoEncoderConfig encoder,
                                                 std::unique_ptr<webrtc::FecController> fec) override {
    return inner_->CreateVideoSendStream(std::move(config), std::move(encoder), std::move(fec));
  }
  void DestroyVideoSendStream(webrtc::VideoSendStream* stream) override { inner_->DestroyVideoSendStream(stream); }
  webrtc::VideoReceiveStreamInterface* CreateVideoReceiveStream(
      webrtc::VideoReceiveStreamInterface::Config config) override {
    return inner_->CreateVideoReceiveStream(std::move(config));
  }
  void DestroyVideoReceiveStream(webrtc::VideoReceiveStreamInterface* stream) override {
    inner_->DestroyVideoReceiveStream(stream);
  }
  webrtc::FlexfecReceiveStream* CreateFlexfecReceiveStream(webrtc::FlexfecReceiveStream::Config config) override {
    return inner_->CreateFlexfecReceiveStream(config);
  }
  void DestroyFlexfecReceiveStream(webrtc::FlexfecReceiveStream* stream) override {
    inner_->DestroyFlexfecReceiveStream(stream);
  }

  void AddAdaptationResource(rtc::scoped_refptr<webrtc::Resource> resource) override {
    inner_->AddAdaptationResource(std::move(resource));
  }
  webrtc::PacketReceiver* Receiver() override { return inner_->Receiver(); }
  webrtc::RtpTransportControllerSendInterface* GetTransportControllerSend() override {
    return inner_->GetTransportControllerSend();
  }
  Stats GetStats() const override { return inner_->GetStats(); }
  void SignalChannelNetworkState(webrtc::MediaType media, webrtc::NetworkState state) override {
    inner_->SignalChannelNetworkState(media, state);
  }
  void OnAudioTransportOverheadChanged(int bytes) override { inner_->OnAudioTransportOverheadChanged(bytes); }
  void OnLocalSsrcUpdated(webrtc::AudioReceiveStreamInterface& stream, uint32_t ssrc) override {
    inner_->OnLocalSsrcUpdated(stream, ssrc);
  }
  void OnLocalSsrcUpdated(webrtc::VideoReceiveStreamInterface& stream, uint32_t ssrc) override {
    inner_->OnLocalSsrcUpdated(stream, ssrc);
  }
  void OnLocalSsrcUpdated(webrtc::FlexfecReceiveStream& stream, uint32_t ssrc) override {
    inner_->OnLocalSsrcUpdated(stream, ssrc);
  }
  void OnUpdateSyncGroup(webrtc::AudioReceiveStreamInterface& stream, absl::string_view group) override {
    inner_->OnUpdateSyncGroup(stream, group);
  }
  void OnSentPacket(const rtc::SentPacket& packet) override { inner_->OnSentPacket(packet); }
  void SetClientBitratePreferences(const webrtc::BitrateSettings& preferences) override {
    inner_->SetClientBitratePreferences(preferences);
  }
  const webrtc::FieldTrialsView& trials() const override { return inner_->trials(); }
  webrtc::TaskQueueBase* network_thread() const override { return inner_->network_thread(); }
  webrtc::TaskQueueBase* worker_thread() const override { return inner_->worker_thread(); }

 protected:
  webrtc::Call& inner() { return *inner_; }

 private:
  const std::unique_ptr<webrtc::Call> inner_;
};

/// Makes such calls around those of another factory.
template <typename Decorator>
class DecoratedCalls : public webrtc::CallFactoryInterface {
 public:
  explicit DecoratedCalls(std::unique_ptr<webrtc::CallFactoryInterface> inner) : inner_(std::move(inner)) {}

  webrtc::Call* CreateCall(const webrtc::CallConfig& config) override { return new Decorator(*inner_, config); }

 private:
  const std::unique_ptr<webrtc::CallFactoryInterface> inner_;
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CALL_CALLDECORATOR_H_
