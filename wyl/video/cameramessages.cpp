#include "wyl/video/cameramessages.h"

#include <json/json.h>

#include "wyl/wylcommon/module/pduconvert.h"

namespace rtcimp {

using qelv::wyl::Camera;

namespace {

void describe(const Camera& camera, room_pdu::ResourceStatus status, room_pdu::Webcam* webcam) {
  webcam->set_id(camera.id);
  webcam->set_name(camera.name);
  webcam->set_status(status);
  webcam->set_type(room_pdu::Video);
  webcam->set_level(camera.level);
  webcam->set_description(camera.description);
  webcam->set_ctype(toPduCameraType(camera.type));
}

}  // namespace

room_pdu::AddWebcamMsg AddCameraPdu(uint32_t nodeId, const Camera& camera) {
  room_pdu::AddWebcamMsg message;
  message.set_node_id(static_cast<int32_t>(nodeId));
  describe(camera, room_pdu::init, message.mutable_webcam());
  return message;
}

room_pdu::RemoveWebcamMsg RemoveCameraPdu(uint32_t nodeId, const Camera& camera) {
  room_pdu::RemoveWebcamMsg message;
  message.set_node_id(static_cast<int32_t>(nodeId));
  message.set_resource_id(camera.id);
  return message;
}

room_pdu::UpdateWebcamMsg UpdateCameraPdu(uint32_t nodeId, const Camera& camera) {
  room_pdu::UpdateWebcamMsg message;
  message.set_node_id(static_cast<int32_t>(nodeId));
  message.set_resource_id(camera.id);
  describe(camera, toPduDeviceStatus(camera.status), message.mutable_webcam());
  return message;
}

Camera cameraFrom(const room_pdu::Webcam& webcam) {
  Camera camera;
  camera.id = webcam.id();
  camera.name = webcam.name();
  camera.level = webcam.level();
  camera.description = webcam.description();
  camera.type = fromPduCameraType(webcam.ctype());
  return camera;
}

bool hasVideoName(const Camera& camera) {
  Json::Value json;
  try {
    return Json::Reader().parse(camera.description, json) && json.isObject() && !json["video_name"].isNull();
  } catch (const Json::Exception&) {
    return false;  // Nested too deeply.
  }
}

}  // namespace rtcimp
