#ifndef WYL_MEDIARECORDER_MEDIARECORDERMANAGER_H_
#define WYL_MEDIARECORDER_MEDIARECORDERMANAGER_H_

#include <map>
#include <memory>
#include <string>

#include "wyl/mediarecorder/mediarecorder.h"
#include "wyl/wylcommon/module/roompart.h"

namespace rtcimp {

/// The recordings of a room.
class MediaRecorderManager final : public qelv::wyl::IMLocalRecord, public RoomPartLife, private ModuleInternal {
 public:
  explicit MediaRecorderManager(RoomServices& room);

  int createRecorder(StreamOut* streamOut, std::string& recorderId, bool continueDecode) override;
  int createRecorder(const std::string& filePath, std::string& recorderId, bool continueDecode) override;
  int selectVideo4Recorder(const std::string& recorderId, const std::string& deviceId) override;
  int selectAudio4Recorder(const std::string& recorderId, const std::string& userId) override;
  int selectAllAudio4Recorder(const std::string& recorderId) override;
  int selectAllAudioWithoutMe4Recorder(const std::string& recorderId) override;
  int stopRecorder(const std::string& recorderId) override;
  int stopRecorderAll() override;

  // RoomPartLife
  void UnInit() override {}  // Recordings go on with the next stay.
  void close() override { stopRecorderAll(); }

 private:
  using Recorder = std::shared_ptr<MediaRecorder>;

  /// The body of a call about a recorder.
  template <typename Body>
  int withRecorder(const std::string& recorderId, Body&& body);

  std::map<std::string, Recorder> recorders_;  // By id. On "SDKThread".
};

}  // namespace rtcimp

#endif  // WYL_MEDIARECORDER_MEDIARECORDERMANAGER_H_
