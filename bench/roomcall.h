#ifndef BENCH_ROOMCALL_H_
#define BENCH_ROOMCALL_H_

#include <memory>
#include <optional>

#include "bench/call.h"
#include "bench/person.h"
#include "tests/support/environment.h"
#include "wyl/devicemanager.h"
#include "wyl/fakevideocapturer.h"

namespace wylbench {

/// A call as applications make it: two users of the kit in a room.
class RoomCall : public Call,
                 private qelv::wyl::IVideoRender,
                 private qelv::wyl::AudioInInterface,
                 private qelv::wyl::AudioOutInterface {
 public:
  /// Of Anna, who is alone at first. `hasSizes` says whether she sends her picture in several sizes, and `quickJoins`
  /// whether the service knows them.
  RoomCall(const wyltest::LinkQuality& annasLink, const std::string& host, bool hasSizes = false,
           bool quickJoins = true)
      : Call(annasLink, host, quickJoins) {
    qelv::wyl::GlobalDeviceManager::SetAudioInterface(this, this);
    qelv::wyl::IWYLEngine::Instance()->setOption(qelv::wyl::eo_video_enable_simulcast, &hasSizes);
    annaUser_.join();
    anna_ = media().nextConnected();
    qelv::wyl::Camera camera;
    camera.id = "scene";
    annaUser_.video().publishLocalCamera(camera, capturer_);
    scene_.begin([this](const webrtc::VideoFrame& frame) {
      const auto picture = frame.video_frame_buffer()->GetI420();
      capturer_->inputCapturedFrame(0, qelv::wyl::FourCC::I420, picture->width(), picture->height(), picture->DataY(),
                                    picture->width() * picture->height() * 3 / 2, 0, /*mirror=*/false);
    });
    picture_ = media().nextStream().ssrc;
    annaUser_.audio().openMicrophone();
    voice_ = media().nextStream().ssrc;
  }
  ~RoomCall() override {
    notifyDestroy();
    scene_.end();
    qelv::wyl::FakeVideoCapturer::Destroy(capturer_);
    qelv::wyl::GlobalDeviceManager::SetAudioInterface(nullptr, nullptr);
  }

  void comeBen() override {
    benUser_.emplace("ben");
    benUser_->watchNextOn(this);
    benUser_->join();
    benUser_->room().enableStats(true);
    ben_ = media().nextConnected();
  }
  void leaveBen() override { benUser_.reset(); }
  Voice voiceForBen() override {
    const qelv::wyl::MediaStats stats = benUser_->room().getMediaStats("anna");
    return {.lost = static_cast<double>(stats.packets_lost), .arrived = static_cast<double>(stats.packets_received)};
  }

  void comeCarl() override {
    carlUser_.emplace("carl");
    carlUser_->watchNextOn(&carlsView_);
    carlUser_->join();
    carlUser_->audio().muteAudio("anna");  // What is heard is Ben's.
  }
  int widthForCarl() const override { return carlsView_.width(); }

 private:
  int SetSize(int /*width*/, int /*height*/) override { return 0; }
  int RenderFrame(const qelv::wyl::IVideoFrame* frame) override {
    const auto picture = webrtc::I420Buffer::Copy(frame->width(), frame->height(), frame->dataY(), frame->strideY(),
                                                  frame->dataU(), frame->strideU(), frame->dataV(), frame->strideV());
    seen_.OnFrame(webrtc::VideoFrame::Builder().set_video_frame_buffer(picture).build());
    return 0;
  }

  int GetFormat(int* /*sampleRate*/, int* channels, int* /*durationMs*/) override { return *channels = 1, 0; }
  int ReadData(int /*sampleRate*/, int /*channels*/, void* buffer, int length) override {
    speak(static_cast<int16_t*>(buffer), length / 2);
    return length;
  }
  void WriteData(int /*sampleRate*/, int /*channels*/, const void* buffer, int length) override {
    heard_.onSound(static_cast<const int16_t*>(buffer), length / 2);
  }

  // The kit wants to see devices, though it uses none here.
  const wyltest::Environment speaker_{"WYL_SPEAKER", "/dev/null"}, microphone_{"WYL_MICROPHONE", "/dev/null"};
  const LoggedIn engine_{service_.url()};
  qelv::wyl::FakeVideoCapturer* const capturer_ = qelv::wyl::FakeVideoCapturer::Create(nullptr, /*isScreen=*/false);
  Person annaUser_{"anna"};
  std::optional<Person> benUser_;
  View carlsView_;
  std::optional<Person> carlUser_;
};

}  // namespace wylbench

#endif  // BENCH_ROOMCALL_H_
