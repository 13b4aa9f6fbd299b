#ifndef WYL_WYLBASE_PEERCONNECTION_SESSION_STREAMTASKMANAGER_H_
#define WYL_WYLBASE_PEERCONNECTION_SESSION_STREAMTASKMANAGER_H_

#include <cstdint>
#include <utility>
#include <vector>

#include "wyl/thread/postedtasks.h"
#include "wyl/videooption.h"
#include "wyl/wylbase/peerconnection/streams/mediaid.h"
#include "wyl/wylbase/peerconnection/streams/publications.h"

namespace rtcimp {

/// To publish or subscribe a media, or to end that.
struct MediaTask {
  MediaId mediaId;
  int calls = 1;           ///< That wait for the result; the kit's own wishes have none.
  bool isPatient = false;  ///< Waits for a connection as long as that takes.

  // To publish a video.
  qelv::wyl::PublishVideoOptions options;
  VideoInput input;

  // To subscribe one.
  qelv::wyl::StreamType stream = qelv::wyl::StreamType::main;
  int quality = static_cast<int>(qelv::wyl::VideoQuality::high);

  int number = 0;  ///< By the queue: a later one is higher.
};

/// What is to be published, or what is to be subscribed, until that is begun. Belongs to "SDKThread".
///
/// Ends come first, and need no connection. Beginnings wait for one, for 20 s at most unless they are patient. Several
/// of either kind that come together are one piece of work. Of one media there is never more than an end and then a
/// beginning:
///
///   waiting    new          what happens
///   beginning  beginning    one task with the wishes of the new one, and a result for both
///   beginning  end          the beginning is over with 1009; the end remains
///   end        beginning    one after the other
class StreamTaskManager {
 public:
  using Tasks = std::vector<MediaTask>;

  class Executor {
   public:
    /// Each task gets its result, now or later.
    virtual void begin(const Tasks& tasks) = 0;
    virtual void end(const Tasks& tasks) = 0;
    /// The result of a task that was never begun.
    virtual void giveUp(const MediaTask& task, int result) = 0;

   protected:
    ~Executor() = default;
  };

  /// `timeToGather` is how long a piece of work waits for more of its kind, and again with each that comes, but not
  /// forever: a busy machine may need a while for many calls.
  StreamTaskManager(Executor& executor, rtc::Thread* thread, webrtc::TimeDelta timeToGather)
      : executor_(executor), thread_(thread), timeToGather_(timeToGather) {}

  void begin(MediaTask task);
  void end(MediaTask task);

  /// Null when none waits. It may still be changed, until the next call.
  MediaTask* findBeginning(const MediaId& media) { return find(beginnings_, media); }
  const MediaTask* findBeginning(const MediaId& media) const { return find(beginnings_, media); }
  const Tasks& beginnings() const { return beginnings_; }
  bool hasBeginning(const MediaId& media) const { return findBeginning(media) != nullptr; }
  bool hasEnd(const MediaId& media) const { return find(ends_, media) != nullptr; }

  /// There is a connection.
  void start();
  void stop() { isStarted_ = false; }

  /// There will be no connection: what was to end is over, and what was to begin, too, with 1009.
  void close();

 private:
  static const MediaTask* find(const Tasks& tasks, const MediaId& media);
  static MediaTask* find(Tasks& tasks, const MediaId& media) {
    return const_cast<MediaTask*>(find(std::as_const(tasks), media));
  }
  void expire(int number);
  void runSoon();
  void run();

  Executor& executor_;
  rtc::Thread* const thread_;
  const webrtc::TimeDelta timeToGather_;

  Tasks abandoned_;  // Beginnings that were overtaken by an end.
  Tasks ends_;
  Tasks beginnings_;
  bool isStarted_ = false;
  bool isRunPosted_ = false;
  int64_t gatherUntil_ = 0;  // In milliseconds.
  int lastNumber_ = 0;
  PostedTasks tasks_;  // Timers have the number of their task, or 0.
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_SESSION_STREAMTASKMANAGER_H_
