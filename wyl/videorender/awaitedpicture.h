#ifndef WYL_VIDEORENDER_AWAITEDPICTURE_H_
#define WYL_VIDEORENDER_AWAITEDPICTURE_H_

#include "wyl/thread/postedtasks.h"

namespace rtcimp {

/// While "SDKThread" waits for what ends only when the application has shown a picture. If that waits for the kit, both
/// do so for ever: the log says so after a while.
class AwaitedPicture {
 public:
  AwaitedPicture();

 private:
  PostedTasks alarm_;
};

}  // namespace rtcimp

#endif  // WYL_VIDEORENDER_AWAITEDPICTURE_H_
