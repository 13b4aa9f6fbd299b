#ifndef WYL_AUDIO_REMOTEMICROPHONES_H_
#define WYL_AUDIO_REMOTEMICROPHONES_H_

#include <map>
#include <set>
#include <string>
#include <vector>

#include "wyl/device.h"
#include "wyl/wylcommon/module/roomservices.h"

namespace rtcimp {

/// The microphones that the other participants have. On "SDKThread".
///
/// It keeps what their owners say of them, which is whether they are muted. Whether they are open, the room's media
/// know.
class RemoteMicrophones {
 public:
  using DeviceStatus = qelv::wyl::DeviceStatus;
  using Microphone = qelv::wyl::Microphone;

  explicit RemoteMicrophones(RoomServices& room) : room_(room) {}

  /// From here on everybody announces anew what he has. Who does not name the microphone that he had, has left and come
  /// back meanwhile.
  void expectAgain();

  /// A known one takes the new name, and stays muted when it is only said to be there: who comes back after a loss is
  /// announced anew, and goes on.
  void AddRemoteMicrophone(const std::string& userId, const Microphone& microphone);
  void RemoveRemoteMicrophone(const std::string& userId, const std::string& deviceId);
  void RemoveRemoteMicrophones(const std::string& userId) { microphones_.erase(userId); }
  void clear() {
    microphones_.clear();
    expected_.clear();
  }

  bool has(const std::string& userId, const std::string& deviceId) const;
  /// The user's first one; an empty record when he has none.
  Microphone GetRemoteMicrophone(const std::string& userId) const;

  void setMuted(const std::string& userId, const std::string& deviceId, bool isMuted);
  /// Whether everybody is heard without a call of the application. Only who is heard counts as open, then.
  bool areAllHeard() const { return room_.option<bool>(qelv::wyl::ro_audio_auto_subscribe); }
  bool isOpen(const std::string& userId, const std::string& deviceId) const;
  /// What the user does as a whole: the first microphone that does more than to be there decides.
  DeviceStatus GetRemoteMicrophoneStatus(const std::string& userId) const;

 private:
  const std::vector<Microphone>& of(const std::string& userId) const;

  RoomServices& room_;
  /// By user, in the order in which they were announced. Their status is `muted` or `ready`.
  std::map<std::string, std::vector<Microphone>> microphones_;
  std::set<std::string> expected_;  // Users who have announced nothing since `expectAgain`.
};

}  // namespace rtcimp

#endif  // WYL_AUDIO_REMOTEMICROPHONES_H_
