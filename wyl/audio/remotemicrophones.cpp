#include "wyl/audio/remotemicrophones.h"

#include <algorithm>

namespace rtcimp {

using qelv::wyl::DeviceStatus;
using qelv::wyl::Microphone;

void RemoteMicrophones::AddRemoteMicrophone(const std::string& userId, const Microphone& microphone) {
  Microphone* const known = find(userId, microphone.id);
  if (!known) {
    microphones_[userId].push_back(microphone);
    return;
  }
  known->name = microphone.name;
  if (microphone.status != DeviceStatus::ready) known->status = microphone.status;
}

void RemoteMicrophones::RemoveRemoteMicrophone(const std::string& userId, const std::string& deviceId) {
  const auto found = microphones_.find(userId);
  if (found == microphones_.end()) return;
  std::erase_if(found->second, [&](const Microphone& microphone) { return microphone.id == deviceId; });
}

const std::vector<Microphone>& RemoteMicrophones::of(const std::string& userId) const {
  static const std::vector<Microphone> none;
  const auto found = microphones_.find(userId);
  return found != microphones_.end() ? found->second : none;
}

Microphone RemoteMicrophones::GetRemoteMicrophone(const std::string& userId) const {
  return of(userId).empty() ? Microphone() : of(userId).front();
}

Microphone* RemoteMicrophones::find(const std::string& userId, const std::string& deviceId) {
  const auto owner = microphones_.find(userId);
  if (owner == microphones_.end()) return nullptr;
  const auto found = std::ranges::find(owner->second, deviceId, &Microphone::id);
  return found != owner->second.end() ? &*found : nullptr;
}

DeviceStatus RemoteMicrophones::GetRemoteMicrophoneStatus(const std::string& userId) const {
  const std::vector<Microphone>& microphones = of(userId);
  if (microphones.empty()) return DeviceStatus::none;
  const auto active = std::ranges::find_if(
      microphones, [](const Microphone& microphone) { return microphone.status != DeviceStatus::ready; });
  return active != microphones.end() ? active->status : DeviceStatus::ready;
}

}  // namespace rtcimp
