#include "wyl/wylbase/capture/capturefactory.h"

#include <algorithm>
#include <utility>

#include "wyl/global/globalmanager.h"
#include "wyl/log/log.h"
#include "wyl/thread/threadmanager.h"

namespace rtcimp {
namespace {

constexpr int kSweep = 0;  // The timer.
constexpr webrtc::TimeDelta kBetweenSweeps = webrtc::TimeDelta::Seconds(1);

}  // namespace

CaptureFactory* CaptureFactory::Instance() {
  return GlobalManager::Instance().GetOrCreate<CaptureFactory>("CaptureFactory").get();
}

CaptureFactory::CaptureFactory(FindDevices findCameras, FindDevices findScreens)
    : findCameras_(std::move(findCameras)), findScreens_(std::move(findScreens)) {
  sweepLater();
}

CaptureFactory::~CaptureFactory() {
  webrtc::MutexLock lock(&lock_);
  WYL_LOG_OF(this, INFO) << "captures:" << captures_.size();
}

std::shared_ptr<VideoCapturer> CaptureFactory::GetVideoCapture(const std::string& deviceId) {
  return getOrOpen(deviceId, findCameras_,
                   [&](const CaptureDevice& camera) { return camera.uniqueId == deviceId || camera.name == deviceId; });
}

std::shared_ptr<VideoCapturer> CaptureFactory::GetScreenCapture(const std::string& deviceId) {
  // Any window may have the title that another one has for an id.
  return getOrOpen(deviceId, findScreens_, [&](const CaptureDevice& screen) { return screen.uniqueId == deviceId; });
}

std::shared_ptr<VideoCapturer> CaptureFactory::getOrOpen(const std::string& deviceId, const FindDevices& findDevices,
                                                         const Matches& matches) {
  if (auto capturer = FindVideoCapture(deviceId)) return capturer;

  webrtc::MutexLock opening(&opening_);
  const std::vector<CaptureDevice> devices = findDevices();
  const auto device = std::find_if(devices.rbegin(), devices.rend(), matches);
  if (device != devices.rend()) {
    if (auto capturer = FindVideoCapture(device->uniqueId)) return capturer;
    if (auto capturer = device->open()) {
      WYL_LOG_OF(this, INFO) << "Create video capture: deviceId=" << device->uniqueId
                             << ",videocapture=" << LoggedObject{capturer.get()};
      webrtc::MutexLock lock(&lock_);
      captures_[device->uniqueId] = capturer;
      return capturer;
    }
  }
  WYL_LOG_OF(this, ERROR) << "Create video capturer failed. deviceId=" << deviceId;
  return nullptr;
}

std::shared_ptr<VideoCapturer> CaptureFactory::FindVideoCapture(const std::string& deviceId) {
  webrtc::MutexLock lock(&lock_);
  const auto entry = captures_.find(deviceId);
  return entry == captures_.end() ? nullptr : entry->second.lock();
}

std::shared_ptr<VideoCapturer> CaptureFactory::CreateVideoCaptureByFakeCapture(
    const std::string& deviceId, std::shared_ptr<VideoCapturer> capturer) {
  WYL_LOG_OF(this, INFO) << "deviceid=" << deviceId << ",videocapture=" << LoggedObject{capturer.get()};
  std::shared_ptr<VideoCapturer> earlier;  // Let go without the lock: a camera closes with its last holder.
  webrtc::MutexLock lock(&lock_);
  earlier = captures_[deviceId].lock();
  if (earlier && earlier != capturer) earlier->Stop();
  captures_[deviceId] = capturer;
  return capturer;
}

void CaptureFactory::StopCapture(const std::string& deviceId) {
  WYL_LOG_OF(this, INFO) << "deviceid=" << deviceId;
  std::shared_ptr<VideoCapturer> capturer;  // Let go without the lock.
  webrtc::MutexLock lock(&lock_);
  const auto entry = captures_.find(deviceId);
  if (entry == captures_.end()) return;
  capturer = entry->second.lock();
  if (!capturer || !capturer->IsExternal()) return;
  capturer->Stop();
  captures_.erase(entry);
}

void CaptureFactory::SetCaptureFps(int32_t fps) {
  if (fps > 0 && fps < 32) captureFps_ = fps;
}

void CaptureFactory::sweepLater() {
  tasks_.postDelayed(kSweep, ThreadManagerImp::Instance()->getSdkThread(), kBetweenSweeps, [this] {
    sweep();
    sweepLater();
  });
}

void CaptureFactory::sweep() {
  constexpr int kInputAndSweep = 2;
  std::vector<std::shared_ptr<VideoCapturer>> seen;  // Let go without the lock.
  webrtc::MutexLock lock(&lock_);
  std::erase_if(captures_, [&](const auto& entry) {
    const auto& capturer = seen.emplace_back(entry.second.lock());
    if (!capturer) return true;
    if (!capturer->IsExternal() || capturer.use_count() > kInputAndSweep) return false;
    WYL_LOG_OF(this, INFO) << "Nobody uses deviceid=" << entry.first;
    capturer->Stop();
    return true;
  });
}

}  // namespace rtcimp
