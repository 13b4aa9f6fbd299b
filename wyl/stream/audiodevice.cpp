#include "wyl/stream/audiodevice.h"

#include <cmath>
#include <cstdlib>
#include <functional>
#include <utility>

#include "api/task_queue/default_task_queue_factory.h"
#include "wyl/global/globalmanager.h"
#include "wyl/log/log.h"
#include "wyl/stream/pulsesound.h"
#include "wyl/stream/wavsound.h"
#include "wyl/thread/threadmanager.h"

namespace rtcimp {
namespace {

using qelv::wyl::Device;
using webrtc::AudioDeviceModule;

std::string setting(const char* name) {
  const char* const value = std::getenv(name);
  return value ? value : "";
}

rtc::scoped_refptr<AudioDeviceModule> createAlsaSound() {
  const auto queues = webrtc::CreateDefaultTaskQueueFactory();
  auto sound = AudioDeviceModule::Create(AudioDeviceModule::kLinuxAlsaAudio, queues.get());
  const bool hasDevices = sound && sound->Init() == 0 && (sound->PlayoutDevices() > 0 || sound->RecordingDevices() > 0);
  return hasDevices ? sound : nullptr;
}

/// Initialised: the engine ends the process when it cannot do that itself.
rtc::scoped_refptr<AudioDeviceModule> openSound() {
  const std::string microphone = setting("WYL_MICROPHONE");
  const std::string speaker = setting("WYL_SPEAKER");
  if (microphone.empty() && speaker.empty()) {
    if (auto sound = CreatePulseSound()) return sound;
    if (auto sound = createAlsaSound()) return sound;
    WYL_LOG(WARNING) << "no sound devices";
  }
  return CreateWavSound(microphone, speaker);
}

/// What the engine's module can do with microphones, or the same with speakers.
struct Calls {
  int16_t (AudioDeviceModule::*count)();
  int32_t (AudioDeviceModule::*name)(uint16_t index, char* name, char* guid);
  int32_t (AudioDeviceModule::*select)(uint16_t index);
  int32_t (AudioDeviceModule::*openVolume)();
  bool (AudioDeviceModule::*isReady)() const;
  int32_t (AudioDeviceModule::*makeReady)();
  bool (AudioDeviceModule::*isRunning)() const;
  int32_t (AudioDeviceModule::*start)();
  int32_t (AudioDeviceModule::*stop)();
  int32_t (AudioDeviceModule::*setVolume)(uint32_t volume);
  int32_t (AudioDeviceModule::*volume)(uint32_t* volume) const;
  int32_t (AudioDeviceModule::*fullVolume)(uint32_t* volume) const;
};

const Calls kMicrophone{
    &AudioDeviceModule::RecordingDevices,
    &AudioDeviceModule::RecordingDeviceName,
    &AudioDeviceModule::SetRecordingDevice,
    &AudioDeviceModule::InitMicrophone,
    &AudioDeviceModule::RecordingIsInitialized,
    &AudioDeviceModule::InitRecording,
    &AudioDeviceModule::Recording,
    &AudioDeviceModule::StartRecording,
    &AudioDeviceModule::StopRecording,
    &AudioDeviceModule::SetMicrophoneVolume,
    &AudioDeviceModule::MicrophoneVolume,
    &AudioDeviceModule::MaxMicrophoneVolume,
};

const Calls kSpeaker{
    &AudioDeviceModule::PlayoutDevices,
    &AudioDeviceModule::PlayoutDeviceName,
    &AudioDeviceModule::SetPlayoutDevice,
    &AudioDeviceModule::InitSpeaker,
    &AudioDeviceModule::PlayoutIsInitialized,
    &AudioDeviceModule::InitPlayout,
    &AudioDeviceModule::Playing,
    &AudioDeviceModule::StartPlayout,
    &AudioDeviceModule::StopPlayout,
    &AudioDeviceModule::SetSpeakerVolume,
    &AudioDeviceModule::SpeakerVolume,
    &AudioDeviceModule::MaxSpeakerVolume,
};

}  // namespace

/// Recording or playing. On "rtc worker_thread" only.
class AudioDeviceAdatper::Direction {
 public:
  Direction(AudioDeviceModule& module, const Calls& calls) : module_(module), calls_(calls) { select(selected_); }

  /// The default device takes the place of one that is gone.
  int32_t selected() {
    if (selected_ >= std::invoke(calls_.count, module_)) select(0);
    return selected_;
  }

  Device device(int32_t index) const {
    char name[webrtc::kAdmMaxDeviceNameSize] = {};
    char guid[webrtc::kAdmMaxGuidSize] = {};
    std::invoke(calls_.name, module_, index, name, guid);
    const std::string realid = *guid ? guid : name;  // PulseAudio and ALSA devices come without a guid.
    return {.id = realid, .realid = realid, .name = name, .status = qelv::wyl::DeviceStatus::ready, .index = index};
  }

  std::vector<Device> devices() const {
    std::vector<Device> devices;
    const int32_t count = std::invoke(calls_.count, module_);
    for (int32_t index = 0; index < count; ++index) devices.push_back(device(index));
    return devices;
  }

  bool select(int32_t index) {
    if (index < 0 || index >= std::invoke(calls_.count, module_)) return false;
    const bool wasReady = std::invoke(calls_.isReady, module_);
    const bool wasRunning = std::invoke(calls_.isRunning, module_);
    const auto use = [&](int32_t device) {
      std::invoke(calls_.stop, module_);  // The module changes devices only while it is stopped.
      if (std::invoke(calls_.select, module_, device) != 0) return false;
      std::invoke(calls_.openVolume, module_);
      return (!wasReady || std::invoke(calls_.makeReady, module_) == 0) &&
             (!wasRunning || std::invoke(calls_.start, module_) == 0);
    };
    if (!use(index)) {
      use(selected_);
      return false;
    }
    selected_ = index;
    return true;
  }

  /// On the module's own scale, as `toPercent` takes it.
  uint32_t volume() const { return read(calls_.volume); }
  uint32_t toPercent(uint32_t volume) const {
    const uint32_t full = read(calls_.fullVolume);
    return full > 0 ? std::lround(volume * 100.0 / full) : 0;
  }
  bool setVolume(uint32_t percent) {
    const uint32_t full = read(calls_.fullVolume);
    return full > 0 && percent <= 100 &&
           std::invoke(calls_.setVolume, module_, std::lround(percent * full / 100.0)) == 0;
  }

 private:
  uint32_t read(int32_t (AudioDeviceModule::*function)(uint32_t*) const) const {
    uint32_t value = 0;
    return std::invoke(function, module_, &value) == 0 ? value : 0;
  }

  AudioDeviceModule& module_;
  const Calls& calls_;
  int32_t selected_ = 0;  // PulseAudio and ALSA put the default device first.
};

std::shared_ptr<AudioDeviceAdatper> AudioDeviceAdatper::Instance() {
  rtc::Thread* const worker = ThreadManagerImp::Instance()->getWorkerThread();
  return GlobalManager::Instance().GetOrCreate<AudioDeviceAdatper>("AudioDeviceAdatper", worker);
}

AudioDeviceAdatper::AudioDeviceAdatper(rtc::Thread* worker)
    : AudioDeviceAdatper(worker, worker->BlockingCall([] { return openSound(); })) {}

AudioDeviceAdatper::AudioDeviceAdatper(rtc::Thread* worker, rtc::scoped_refptr<AudioDeviceModule> module)
    : worker_(worker), module_(std::move(module)) {
  worker_->BlockingCall([this] {
    recording_ = std::make_unique<Direction>(*module_, kMicrophone);
    playout_ = std::make_unique<Direction>(*module_, kSpeaker);
    WYL_LOG_OF(this, INFO) << "playout index:" << playout_->selected() << ",recording index:" << recording_->selected()
                           << ",volume:" << playout_->volume();
  });
}

AudioDeviceAdatper::~AudioDeviceAdatper() {
  WYL_LOG_OF(this, INFO) << "~AudioDeviceAdatper";
  worker_->BlockingCall([this] {
    module_->StopRecording();
    module_->StopPlayout();
    module_->Terminate();
    module_ = nullptr;
  });
}

void AudioDeviceAdatper::SelectDevicesAgain() {
  worker_->BlockingCall([this] {
    recording_->select(recording_->selected());
    playout_->select(playout_->selected());
  });
}

bool AudioDeviceAdatper::GetMicphones(std::vector<qelv::wyl::Microphone>& microphones, const IdMapper& idMapper) {
  WYL_LOG_OF(this, INFO) << "begine.";
  addDevices(*recording_, microphones, idMapper);
  WYL_LOG_OF(this, INFO) << "end.";
  return true;
}

bool AudioDeviceAdatper::GetSpeakers(std::vector<qelv::wyl::Speaker>& speakers, const IdMapper& idMapper) {
  WYL_LOG_OF(this, INFO) << "beine.";
  addDevices(*playout_, speakers, idMapper);
  WYL_LOG_OF(this, INFO) << "end.";
  return true;
}

template <typename Record>
void AudioDeviceAdatper::addDevices(Direction& direction, std::vector<Record>& records, const IdMapper& idMapper) {
  std::vector<Device> devices;
  int32_t selected = 0;
  worker_->BlockingCall([&] {
    devices = direction.devices();
    selected = direction.selected();
  });
  for (Device& device : devices) {
    WYL_LOG_OF(this, INFO) << "index,name,guid." << device.index << "," << device.name << "," << device.realid;
    if (idMapper) device.id = idMapper(device.realid);
    records.insert(device.index == selected ? records.begin() : records.end(), Record{device});
  }
}

bool AudioDeviceAdatper::GetRecordingMicrophone(qelv::wyl::Microphone& microphone, const IdMapper& idMapper) {
  microphone = {selectedDevice(*recording_, idMapper)};
  return true;
}

bool AudioDeviceAdatper::GetPlayoutSpeaker(qelv::wyl::Speaker& speaker, const IdMapper& idMapper) {
  speaker = {selectedDevice(*playout_, idMapper)};
  return false;
}

Device AudioDeviceAdatper::selectedDevice(Direction& direction, const IdMapper& idMapper) {
  Device device = worker_->BlockingCall([&] { return direction.device(direction.selected()); });
  if (idMapper) device.id = idMapper(device.realid);
  return device;
}

bool AudioDeviceAdatper::SetRecordingMicrophone(const qelv::wyl::Microphone& microphone) {
  return worker_->BlockingCall([&] {
    if (microphone.index == recording_->selected()) {
      WYL_LOG_OF(this, WARNING) << "Set recording device as same as before, index =  " << microphone.index;
      return true;
    }
    const bool isSelected = recording_->select(microphone.index);
    if (!isSelected) WYL_LOG_OF(this, ERROR) << "Set recording device failed, index = " << microphone.index;
    return isSelected;
  });
}

bool AudioDeviceAdatper::SetPlayoutSpeaker(const qelv::wyl::Speaker& speaker) {
  return worker_->BlockingCall([&] {
    if (speaker.index == playout_->selected()) {
      WYL_LOG_OF(this, WARNING) << "Set playout device as same as before, index =  " << speaker.index;
      return true;
    }
    WYL_LOG_OF(this, INFO) << "index:" << speaker.index;
    const bool isSelected = playout_->select(speaker.index);
    if (!isSelected) WYL_LOG_OF(this, WARNING) << "Set playout device failed, index = " << speaker.index;
    return isSelected;
  });
}

bool AudioDeviceAdatper::SetPlayoutVolume(uint32_t percent) {
  WYL_LOG_OF(this, WARNING) << "volume = " << percent;
  return worker_->BlockingCall([&] { return playout_->setVolume(percent); });
}

uint32_t AudioDeviceAdatper::GetPlayoutVolume() {
  return worker_->BlockingCall([this] {
    const uint32_t volume = playout_->volume();
    WYL_LOG_OF(this, WARNING) << "volume = " << volume;
    return playout_->toPercent(volume);
  });
}

bool AudioDeviceAdatper::SetRecordingVolume(uint32_t percent) {
  return worker_->BlockingCall([&] { return recording_->setVolume(percent); });
}

uint32_t AudioDeviceAdatper::GetRecordingVolume() {
  return worker_->BlockingCall([this] { return recording_->toPercent(recording_->volume()); });
}

}  // namespace rtcimp
