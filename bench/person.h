#ifndef BENCH_PERSON_H_
#define BENCH_PERSON_H_

#include <atomic>
#include <future>
#include <string>

#include "rtc_base/event.h"
#include "tests/support/arrivals.h"
#include "wyl/devicemanager.h"
#include "wyl/icameradevice.h"
#include "wyl/imaudio.h"
#include "wyl/imvideo.h"
#include "wyl/iroom.h"
#include "wyl/ivideorender.h"
#include "wyl/iwylengine.h"

namespace wylbench {

/// The kit in use, with cameras of that size. Ends with everything that it has made.
class LoggedIn : private qelv::wyl::IWYLEngine::IListener {
 public:
  explicit LoggedIn(const std::string& url, const qelv::wyl::CameraCapability& size = {1280, 720, 30}) {
    qelv::wyl::IWYLEngine::Instance()->setOption(qelv::wyl::eo_camera_capability_default, &size);
    qelv::wyl::IWYLEngine::Instance()->init(this, url, "demo", "demo-secret");
    result_.get_future().wait();
  }
  ~LoggedIn() override { qelv::wyl::IWYLEngine::Instance()->release(); }

 private:
  void onInitResult(int result) override { result_.set_value(result); }

  std::promise<int> result_;
};

/// Where one video is shown.
class View : public qelv::wyl::IVideoRender {
 public:
  ~View() override { notifyDestroy(); }

  void awaitPicture() { shown_.Wait(rtc::Event::kForever); }
  int pictures() const { return pictures_; }
  int width() const { return width_; }

 private:
  int SetSize(int width, int /*height*/) override {
    width_ = width;
    return 0;
  }
  int RenderFrame(const qelv::wyl::IVideoFrame* /*frame*/) override {
    ++pictures_;
    shown_.Set();
    return 0;
  }

  rtc::Event shown_{/*manual_reset=*/true, /*initially_signaled=*/false};
  std::atomic<int> pictures_{0}, width_{0};
};

/// A user of the kit, with devices of his own: all live in one process.
class Person : private qelv::wyl::IMVideo::IListener {
 public:
  explicit Person(const std::string& userId) : userId_(userId), room_(qelv::wyl::IRoom::obtain("lobby", userId)) {
    room_->setMultiDeviceManager(devices_);
    video().setListener(this);
  }
  ~Person() override {
    room_->release();
    qelv::wyl::MultiDeviceManager::Destroy(devices_);
  }

  /// Returns when the room is joined; the media connection follows.
  void join() {
    std::promise<int> joined;
    room_->join({.userId = userId_}, "", [&](const std::string&, int result) { joined.set_value(result); });
    joined.get_future().wait();
  }
  void leave() { room_->leave(0); }

  qelv::wyl::IRoom& room() const { return *room_; }
  qelv::wyl::IMVideo& video() const { return *qelv::wyl::IMVideo::getVideo(room_); }
  qelv::wyl::IMAudio& audio() const { return *qelv::wyl::IMAudio::getAudio(room_); }

  /// Watches the cameras of others as soon as they are published.
  void watchNextOn(qelv::wyl::IVideoRender* view) { view_ = view; }

  /// What the listener was told, as "subscribed"; the id of the camera.
  std::string hears(const std::string& what) {
    return heard_.next([&](const Heard& heard) { return heard.what == what; }, what).deviceId;
  }

 private:
  struct Heard {
    std::string what, deviceId;
  };

  void onPublishCameraNotify(const qelv::wyl::Camera& camera) override {
    if (qelv::wyl::IVideoRender* const view = view_) {
      video().attachRender(camera.id, view);
      video().subscribe(camera.id);
    }
    heard_.add({"published", camera.id});
  }
  void onUnpublishCameraNotify(const qelv::wyl::Camera& camera) override { heard_.add({"unpublished", camera.id}); }
  void onSubscribeResult(int /*result*/, const std::string& id) override { heard_.add({"subscribed", id}); }
  void onUnsubscribeResult(int /*result*/, const std::string& id) override { heard_.add({"unsubscribed", id}); }

  const std::string userId_;
  qelv::wyl::MultiDeviceManager* const devices_ = qelv::wyl::MultiDeviceManager::Create();
  qelv::wyl::IRoom* const room_;
  std::atomic<qelv::wyl::IVideoRender*> view_{nullptr};
  wyltest::Arrivals<Heard> heard_;
};

}  // namespace wylbench

#endif  // BENCH_PERSON_H_
