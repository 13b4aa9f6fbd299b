#include "wyl/mediarecorder/mediarecordermanager.h"

#include <utility>

#include "rtc_base/helpers.h"
#include "wyl/log/log.h"
#include "wyl/resultcode.h"
#include "wyl/wylcommon/module/inputcheck.h"

namespace rtcimp {

MediaRecorderManager::MediaRecorderManager(RoomServices& room)
    : RoomPartLife(room), ModuleInternal(room.getWorkThread(), room.getSignalThread()) {}

int MediaRecorderManager::createRecorder(StreamOut* streamOut, std::string& recorderId, bool continueDecode) {
  WYL_RETURN_IF_FAILED(InputPointArgValid(streamOut));
  if (recorderId.empty()) recorderId = rtc::CreateRandomUuid();
  return onWorkThread([&] {
    Recorder& recorder = recorders_[recorderId];
    if (recorder) {
      WYL_LOG_OF(this, WARNING) << "Recorder is already existed. recorderId = " << recorderId;
    } else {
      recorder =
          std::make_shared<MediaRecorder>(recorderId, streamOut, continueDecode, getWorkThread(), getSignalThread());
    }
    return WYL_Success;
  });
}

int MediaRecorderManager::createRecorder(const std::string& filePath, std::string& /*recorderId*/,
                                         bool /*continueDecode*/) {
  WYL_RETURN_IF_FAILED(InputStringArgValid(filePath));
  WYL_LOG_OF(this, WARNING) << "Record to file is not support.";
  return WYL_Error_Not_Implemented;
}

template <typename Body>
int MediaRecorderManager::withRecorder(const std::string& recorderId, Body&& body) {
  return onWorkThread([&]() -> int {
    const auto entry = recorders_.find(recorderId);
    if (entry != recorders_.end()) return body(*entry->second, room_.streams());
    WYL_LOG_OF(this, WARNING) << "Not found recorder " << recorderId;
    return WYL_Error_Not_Found;
  });
}

int MediaRecorderManager::selectVideo4Recorder(const std::string& recorderId, const std::string& deviceId) {
  return withRecorder(recorderId, [&](MediaRecorder& recorder, Streams& streams) -> int {
    const MediaId video = {.userId = room_.getDeviceId2UserId().GetUserId(deviceId), .deviceId = deviceId};
    if (video.userId.empty()) return WYL_Error_Invalid_Arg;
    recorder.selectVideo(streams, video);
    return WYL_Success;
  });
}

int MediaRecorderManager::selectAudio4Recorder(const std::string& recorderId, const std::string& userId) {
  return withRecorder(recorderId, [&](MediaRecorder& recorder, Streams& streams) -> int {
    WYL_RETURN_IF_FAILED(InputStringArgValid(userId));
    recorder.selectAudio(streams, userId);
    return WYL_Success;
  });
}

int MediaRecorderManager::selectAllAudio4Recorder(const std::string& recorderId) {
  return withRecorder(recorderId, [&](MediaRecorder& recorder, Streams& streams) {
    recorder.selectAllAudio(streams, AudioCallbacks::everybody);
    return WYL_Success;
  });
}

int MediaRecorderManager::selectAllAudioWithoutMe4Recorder(const std::string& recorderId) {
  return withRecorder(recorderId, [&](MediaRecorder& recorder, Streams& streams) {
    recorder.selectAllAudio(streams, [](const std::string& /*userId*/, bool isOwn) { return !isOwn; });
    return WYL_Success;
  });
}

int MediaRecorderManager::stopRecorder(const std::string& recorderId) {
  Recorder recorder;
  const int result = withRecorder(recorderId, [&](MediaRecorder& known, Streams& streams) {
    known.detach(streams);
    recorder = std::move(recorders_.extract(recorderId).mapped());
    return WYL_Success;
  });
  if (recorder) recorder->close();
  return result;
}

int MediaRecorderManager::stopRecorderAll() {
  const auto recorders = onWorkThread([this] {
    for (const auto& [recorderId, recorder] : recorders_) recorder->detach(room_.streams());
    return std::exchange(recorders_, {});
  });
  for (const auto& [recorderId, recorder] : recorders) recorder->close();
  return WYL_Success;
}

}  // namespace rtcimp
