#include "wyl/audio/remotemicrophones.h"

#include <algorithm>

#include "wyl/wylbase/peerconnection/streams/streams.h"

namespace rtcimp {

using qelv::wyl::DeviceStatus;
using qelv::wyl::Microphone;

void RemoteMicrophones::expectAgain() {
  for (const auto& [userId, his] : microphones_) expected_.insert(userId);
}

void RemoteMicrophones::AddRemoteMicrophone(const std::string& userId, const Microphone& microphone) {
  if (expected_.erase(userId) != 0 && !has(userId, microphone.id)) RemoveRemoteMicrophones(userId);
  std::vector<Microphone>& his = microphones_[userId];
  auto known = std::ranges::find(his, microphone.id, &Microphone::id);
  if (known == his.end()) known = his.insert(known, microphone);
  known->name = microphone.name;
  if (microphone.status != DeviceStatus::ready) {
    setMuted(userId, microphone.id, microphone.status == DeviceStatus::muted);
  }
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

bool RemoteMicrophones::has(const std::string& userId, const std::string& deviceId) const {
  return std::ranges::count(of(userId), deviceId, &Microphone::id) != 0;
}

Microphone RemoteMicrophones::GetRemoteMicrophone(const std::string& userId) const {
  return of(userId).empty() ? Microphone() : of(userId).front();
}

void RemoteMicrophones::setMuted(const std::string& userId, const std::string& deviceId, bool isMuted) {
  for (Microphone& microphone : microphones_[userId]) {
    if (microphone.id == deviceId) microphone.status = isMuted ? DeviceStatus::muted : DeviceStatus::ready;
  }
}

bool RemoteMicrophones::isOpen(const std::string& userId, const std::string& deviceId) const {
  const MediaId media = {.userId = userId, .deviceId = deviceId, .type = MediaType::audio};
  return areAllHeard() ? room_.streams().subscriptions().isSubscribed(media)
                       : room_.streams().publications().isPublished(media);
}

DeviceStatus RemoteMicrophones::GetRemoteMicrophoneStatus(const std::string& userId) const {
  for (const Microphone& microphone : of(userId)) {
    if (microphone.status == DeviceStatus::muted) return DeviceStatus::muted;
    if (isOpen(userId, microphone.id)) return DeviceStatus::published;
  }
  return of(userId).empty() ? DeviceStatus::none : DeviceStatus::ready;
}

}  // namespace rtcimp
