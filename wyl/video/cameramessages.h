#ifndef WYL_VIDEO_CAMERAMESSAGES_H_
#define WYL_VIDEO_CAMERAMESSAGES_H_

#include "wyl/device.h"
#include "wyl/pdu/room_cmd_2.1.0.pb.h"

namespace rtcimp {

/// Cameras as the participants of a room tell each other of them. Nobody learns the system's id of another one's
/// device.
room_pdu::AddWebcamMsg AddCameraPdu(uint32_t nodeId, const qelv::wyl::Camera& camera);
room_pdu::RemoveWebcamMsg RemoveCameraPdu(uint32_t nodeId, const qelv::wyl::Camera& camera);
room_pdu::UpdateWebcamMsg UpdateCameraPdu(uint32_t nodeId, const qelv::wyl::Camera& camera);

/// Without its status.
qelv::wyl::Camera cameraFrom(const room_pdu::Webcam& webcam);

/// Whether the camera's description gives its video a name, which is told anew after each join.
bool hasVideoName(const qelv::wyl::Camera& camera);

}  // namespace rtcimp

#endif  // WYL_VIDEO_CAMERAMESSAGES_H_
