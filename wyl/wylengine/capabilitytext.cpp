#include "wyl/wylengine/capabilitytext.h"

#include <json/json.h>

namespace rtcimp {

using qelv::wyl::CameraCapability;

CameraCapability parseCapability(const std::string& text) {
  Json::Value json;
  try {
    if (!Json::Reader(Json::Features::strictMode()).parse(text, json)) return {};
    return {.width = json["width"].asUInt(), .height = json["height"].asUInt(), .maxFPS = json["maxFPS"].asUInt()};
  } catch (const Json::Exception&) {
    return {};
  }
}

std::string formatCapability(const CameraCapability& capability) {
  Json::Value json;
  json["width"] = capability.width;
  json["height"] = capability.height;
  json["maxFPS"] = capability.maxFPS;
  return Json::FastWriter().write(json);
}

}  // namespace rtcimp
