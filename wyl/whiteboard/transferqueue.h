#ifndef WYL_WHITEBOARD_TRANSFERQUEUE_H_
#define WYL_WHITEBOARD_TRANSFERQUEUE_H_

#include <functional>
#include <list>
#include <memory>

#include "wyl/annotation/drawingimages.h"
#include "wyl/wylrecord/restfulclient.h"

namespace rtcimp {

/// Lets a few transfers run at a time. A board may hold hundreds of images: of all at once, on a slow line, none would
/// be there before its time is up.
class TransferQueue {
 public:
  using Done = DrawingImages::Done;
  /// Null when there is nothing to transfer; `done` is not called then.
  using Begin = std::function<RestFulClient::Call(Done done)>;

  /// Who lets it go hears nothing of it. What has begun by then runs to its end.
  DrawingImages::Transfer add(Begin begin, Done done);

 private:
  struct Entry {
    Begin begin;
    Done done;
  };

  void startNext();

  std::list<std::weak_ptr<Entry>> waiting_;
  std::list<RestFulClient::Call> running_;
};

}  // namespace rtcimp

#endif  // WYL_WHITEBOARD_TRANSFERQUEUE_H_
