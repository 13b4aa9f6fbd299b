#ifndef EXAMPLES_CONSOLE_ROOMCALLS_H_
#define EXAMPLES_CONSOLE_ROOMCALLS_H_

#include <map>
#include <memory>
#include <string>

#include "../videofile.h"
#include "annotationcallbacks.h"
#include "boardcallbacks.h"
#include "console.h"
#include "filecamera.h"
#include "mediacallbacks.h"
#include "recordedfiles.h"
#include "records.h"
#include "roomcallbacks.h"
#include "screencallbacks.h"
#include "videoviews.h"
#include "wavfile.h"
#include "wavmicrophone.h"
#include "wyl/iroom.h"

/// The calls of a room and its modules as commands.
class RoomCalls {
 public:
  RoomCalls(Console& console, qelv::wyl::User self);
  ~RoomCalls();

 private:
  /// `usage` begins with the name of `call`, which gets the module and the arguments.
  template <typename Module, typename Call>
  void add(const std::string& usage, const std::string& help, Module* (*moduleOf)(qelv::wyl::IRoom*), Call call) {
    console_.add(usage, help,
                 [this, moduleOf, call, name = usage.substr(0, usage.find(' '))](const Console::Arguments& words) {
                   if (qelv::wyl::IRoom* const current = room()) {
                     printCall(name, call(*moduleOf(current), words));
                   } else {
                     JsonLine("error", "no room, see obtain and join").add("line", name);
                   }
                 });
  }

  void addRoomCalls();
  void addUserCalls();
  void addChatCalls();
  void addAudioCalls();
  void addAudioDeviceCalls();
  void addAudioDataCalls();
  void addFileCalls();
  void addRecorderCalls();
  /// Hands `call` a device for the file, and its capturer.
  template <typename Device, typename Call>
  int playFile(const Console::Arguments& idFileAndSize, Call call);
  void addVideoCalls();
  void addCameraCalls();
  void addScreenCalls();
  void addBoardCalls();
  void addAnnotationCalls();
  void addStatsCalls();

  qelv::wyl::IRoom* obtain(const std::string& roomId);
  void release();
  qelv::wyl::IRoom* room() const;  ///< Null also after the engine was shut down.

  Console& console_;
  const qelv::wyl::User self_;
  RoomCallbacks callbacks_;
  VideoViews views_;
  MediaCallbacks mediaCallbacks_{views_};
  ScreenCallbacks screenCallbacks_;
  BoardCallbacks boardCallbacks_;
  AnnotationCallbacks annotationCallbacks_;
  std::string roomId_;

  // Where sound is written to.
  std::map<std::string, std::unique_ptr<WavFile>> voices_;  // By user id.
  std::unique_ptr<WavFile> mix_, exported_;

  // Files in place of cameras and of the microphone, and where videos are written to.
  std::map<std::string, std::unique_ptr<FileCamera>> fileCameras_;   // By device id.
  std::map<std::string, std::unique_ptr<VideoFile>> recordings_;     // By device id.
  std::map<std::string, std::unique_ptr<RecordedFiles>> recorders_;  // By recorder id.
  std::unique_ptr<WavMicrophone> microphone_;
};

#endif  // EXAMPLES_CONSOLE_ROOMCALLS_H_
