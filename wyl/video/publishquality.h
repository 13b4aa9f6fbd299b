#ifndef WYL_VIDEO_PUBLISHQUALITY_H_
#define WYL_VIDEO_PUBLISHQUALITY_H_

#include "wyl/videooption.h"
#include "wyl/wylcommon/module/roomservices.h"

namespace rtcimp {

/// What a camera publishes when nobody has chosen: a stream of the size that the engine options name. Without such a
/// size it is one of the wanted quality, or the next lower one that the device has. There is a small second one if the
/// options ask for that and the first is not small, too.
qelv::wyl::PublishVideoOptions GetDefaultPublishQuality(const RoomServices& room,
                                                        const qelv::wyl::VideoDeviceOptions& device);

/// `WYL_Error_Video_NotSupportResolution` when one of the streams has a size that the kit does not know.
int CheckStreamResolutions(const qelv::wyl::PublishVideoOptions& options);

}  // namespace rtcimp

#endif  // WYL_VIDEO_PUBLISHQUALITY_H_
