/*
 * Adds the commands that create local recorders, choose what they record and stop them. The kit
 * gets a bare pointer to the files of a recorder, so `recorders_` owns them by recorder id from a
 * successful createRecorder until stopRecorder. The select commands pass their words straight on
 * to the kit.
 */
#include <utility>

#include "roomcalls.h"
#include "wyl/imlocalrecord.h"
#include "wyl/resultcode.h"

using namespace qelv::wyl;
using Arguments = Console::Arguments;

void RoomCalls::addRecorderCalls() {
  const auto ofRecorders = [this](const char* usage, const char* help, auto call) {
    add(usage, help, &IMLocalRecord::getLocalRecord, call);
  };
  ofRecorders("createRecorder RECORDER VIDEO SOUND", "records to two files: H.264, H.265 or IVF, and WAV",
              [this](IMLocalRecord& r, const Arguments& a) -> int {
                if (recorders_.contains(a[0])) return WYL_Error_Invalid_Arg;  // Perhaps with the same files.
                auto files = std::make_unique<RecordedFiles>(a[1], a[2], printCut);
                // Returning here destroys both file objects before the kit has seen a pointer to
                // them.
                if (!files->isOpen()) return WYL_Error_Invalid_Arg;
                std::string id = a[0];
                const int result = r.createRecorder(files.get(), id, /*continueDecode=*/true);
                // Without success `files` destroys the pair on return. The move hands over
                // ownership but leaves the object where it is, so the pointer given to the kit
                // stays valid.
                if (result == WYL_Success) recorders_[id] = std::move(files);
                return result;
              });
  ofRecorders("selectVideo4Recorder RECORDER DEVICE", "the camera or screen that is recorded",
              [](IMLocalRecord& r, const Arguments& a) { return r.selectVideo4Recorder(a[0], a[1]); });
  ofRecorders("selectAudio4Recorder RECORDER USER", "one more voice that is recorded",
              [](IMLocalRecord& r, const Arguments& a) { return r.selectAudio4Recorder(a[0], a[1]); });
  ofRecorders("selectAllAudio4Recorder RECORDER", "everybody's voice",
              [](IMLocalRecord& r, const Arguments& a) { return r.selectAllAudio4Recorder(a[0]); });
  ofRecorders("selectAllAudioWithoutMe4Recorder RECORDER", "all voices but the own one",
              [](IMLocalRecord& r, const Arguments& a) { return r.selectAllAudioWithoutMe4Recorder(a[0]); });
  ofRecorders("stopRecorder RECORDER", "completes the files", [this](IMLocalRecord& r, const Arguments& a) {
    // Stopped first, as the recorder writes through a pointer to the files that erase() destroys.
    // An id that is not in the map erases nothing.
    const int result = r.stopRecorder(a[0]);
    recorders_.erase(a[0]);
    return result;
  });
}
