#ifndef WYL_IMLOCALRECORD_H_
#define WYL_IMLOCALRECORD_H_

#include <cstdint>
#include <string>

#include "wyl/export.h"

namespace qelv::wyl {

class IRoom;

/// Recordings of a room: one video as it is sent, and the voices of those who were chosen, as one sound. What becomes
/// of them is up to the application. There may be any number of them at a time.
///
///   IMLocalRecord* record = IMLocalRecord::getLocalRecord(room);
///   std::string id;
///   record->createRecorder(&file, id, /*continueDecode=*/true);
///   record->selectVideo4Recorder(id, camera.id);
///   record->selectAudio4Recorder(id, "anna");
///   record->selectAudio4Recorder(id, "ben");
///
/// A recording goes on through losses of the connection, and when a video or a voice ends and comes back, until it is
/// stopped or the room is released. From any thread, and from within callbacks.
///
/// Pictures and sound have clocks of their own. To put them into one film, take the moments at which the first of each
/// arrived.
///
/// `WYL_Error_Not_Found` for a recorder that there is not.
class WYL_API IMLocalRecord {
 public:
  /// Called on "SignalThread", one call at a time. May call the kit; must not block: who is late loses sound, and
  /// pictures up to the next key frame.
  class StreamOut {
   public:
    virtual ~StreamOut() = default;

    /// `timestamp` counts 90000 a second, and begins anywhere. `data` is gone after the call. H.264 and H.265 come
    /// with start codes, as in a file. Each video begins with a key frame. To be told the codec as well, take
    /// `IMVideo::registerEncodedFrameListener`.
    virtual void onVideoFrame(const std::string& recorderId, uint32_t timestamp, int width, int height, bool isKeyFrame,
                              const uint8_t* data, int length) = 0;

    /// 16-bit samples, 16000 a second, in one channel. `pts` counts nanoseconds, and begins anywhere. While none of the
    /// chosen voices is there, nothing comes.
    virtual void onAudioFrame(const std::string& recorderId, uint64_t pts, int sampleRate, int channels,
                              const uint8_t* data, unsigned length) = 0;
  };

  static IMLocalRecord* getLocalRecord(IRoom* room);

  /// An empty `recorderId` gets a new one. For the id of a recorder that there is, nothing changes, and 0 is the
  /// answer. Without `continueDecode` a chosen video of somebody else is not shown here, which spares the work.
  virtual int createRecorder(StreamOut* streamOut, std::string& recorderId, bool continueDecode) = 0;
  /// The kit writes no files itself: `WYL_Error_Not_Implemented`.
  virtual int createRecorder(const std::string& filePath, std::string& recorderId, bool continueDecode) = 0;

  /// A camera or a screen, an own one or one that is subscribed, in place of the one before. It need not have begun.
  /// `WYL_Error_Invalid_Arg` for an unknown one.
  virtual int selectVideo4Recorder(const std::string& recorderId, const std::string& deviceId) = 0;

  /// One more voice, the own one or another, whether its microphone is open yet or not.
  virtual int selectAudio4Recorder(const std::string& recorderId, const std::string& userId) = 0;
  /// Everybody, whoever comes. From then on nobody can be chosen by name.
  virtual int selectAllAudio4Recorder(const std::string& recorderId) = 0;
  virtual int selectAllAudioWithoutMe4Recorder(const std::string& recorderId) = 0;

  /// The application's object is not called after this returns. Waits for a call that is running, unless called from
  /// within it.
  virtual int stopRecorder(const std::string& recorderId) = 0;
  virtual int stopRecorderAll() = 0;

 protected:
  virtual ~IMLocalRecord() = default;
};

}  // namespace qelv::wyl

#endif  // WYL_IMLOCALRECORD_H_
