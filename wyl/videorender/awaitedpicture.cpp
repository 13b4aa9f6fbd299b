#include "wyl/videorender/awaitedpicture.h"

#include "wyl/log/log.h"
#include "wyl/thread/shownpicture.h"
#include "wyl/thread/threadmanager.h"

namespace rtcimp {
namespace {

constexpr int kAlarm = 0;  // Timer.
constexpr webrtc::TimeDelta kUsualPicture = webrtc::TimeDelta::Seconds(3);

}  // namespace

AwaitedPicture::AwaitedPicture() {
  // That thread waits for none of the others.
  alarm_.postDelayed(kAlarm, ThreadManagerImp::Instance()->getNetworkThread(), kUsualPicture, [] {
    if (!ShownPicture::isAnywhere()) return;  // The machine is slow.
    WYL_LOG(WARNING) << "IVideoRender::RenderFrame has not returned for " << kUsualPicture.seconds()
                     << " s, and the kit waits for it. It must not wait for the kit, nor for a thread that calls it.";
  });
}

}  // namespace rtcimp
