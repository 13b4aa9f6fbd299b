#ifndef WYL_WHITEBOARD_TRANSFERQUEUE_H_
#define WYL_WHITEBOARD_TRANSFERQUEUE_H_

#include <functional>
#include <list>
#include <memory>
#include <string>

#include "wyl/annotation/drawingimages.h"
#include "wyl/thread/postedtasks.h"
#include "wyl/wylcommon/module/roomservices.h"
#include "wyl/wylrecord/restfulclient.h"

namespace rtcimp {

/// Lets a few transfers run at a time, and tries again what has failed, after longer and longer pauses. A board may
/// hold hundreds of images: of all at once, on a slow line, none would be there before its time is up.
class TransferQueue {
 public:
  using Done = DrawingImages::Done;
  /// `failures` came before. Null when it can never be done; `done` is not called then.
  using Begin = std::function<RestFulClient::Call(int failures, Done done)>;

  /// Gives up after so many failures. Those without a connection to the room do not count.
  TransferQueue(const RoomServices& room, int mostFailures) : room_(room), mostFailures_(mostFailures) {}

  /// Who lets it go hears nothing of it. What has begun by then runs to its end.
  DrawingImages::Transfer add(Begin begin, Done done);

 private:
  struct Entry {
    Begin begin;
    Done done;
    int failures = 0;
  };

  void startNext();
  void onEnd(const std::weak_ptr<Entry>& ended, const std::string& result);

  const RoomServices& room_;
  const int mostFailures_;
  std::list<std::weak_ptr<Entry>> waiting_;
  std::list<RestFulClient::Call> running_;
  PostedTasks tasks_;
};

}  // namespace rtcimp

#endif  // WYL_WHITEBOARD_TRANSFERQUEUE_H_
