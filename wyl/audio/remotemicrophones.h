#ifndef WYL_AUDIO_REMOTEMICROPHONES_H_
#define WYL_AUDIO_REMOTEMICROPHONES_H_

#include <map>
#include <string>
#include <vector>

#include "wyl/device.h"

namespace rtcimp {

/// The microphones that the other participants have, and what they do. On "SDKThread".
class RemoteMicrophones {
 public:
  using DeviceStatus = qelv::wyl::DeviceStatus;
  using Microphone = qelv::wyl::Microphone;

  /// A known one takes the new name and status. But to be there does not end what it does: who comes back after a loss
  /// is announced anew, and goes on.
  void AddRemoteMicrophone(const std::string& userId, const Microphone& microphone);
  void RemoveRemoteMicrophone(const std::string& userId, const std::string& deviceId);
  void RemoveRemoteMicrophones(const std::string& userId) { microphones_.erase(userId); }
  void clear() { microphones_.clear(); }

  /// The user's first one; an empty record when he has none.
  Microphone GetRemoteMicrophone(const std::string& userId) const;

  /// Null for an unknown one.
  Microphone* find(const std::string& userId, const std::string& deviceId);

  /// What the user does as a whole: the first microphone that does more than to be there decides.
  DeviceStatus GetRemoteMicrophoneStatus(const std::string& userId) const;

 private:
  const std::vector<Microphone>& of(const std::string& userId) const;

  std::map<std::string, std::vector<Microphone>> microphones_;  // By user, in the order in which they were announced.
};

}  // namespace rtcimp

#endif  // WYL_AUDIO_REMOTEMICROPHONES_H_
