#ifndef OBJC_VIDEO_VIDEOVIEWIMP_H_
#define OBJC_VIDEO_VIDEOVIEWIMP_H_

#include "wyl/ivideoview.h"

namespace wylimp {

class IVideoViewImp final : public qelv::wyl::IVideoView {
 public:
  qelv::wyl::IVideoRender* createRender(void* parent) override;
};

}  // namespace wylimp

#endif  // OBJC_VIDEO_VIDEOVIEWIMP_H_
