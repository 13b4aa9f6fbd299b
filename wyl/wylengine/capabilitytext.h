#ifndef WYL_WYLENGINE_CAPABILITYTEXT_H_
#define WYL_WYLENGINE_CAPABILITYTEXT_H_

#include <string>

#include "wyl/videooption.h"

namespace rtcimp {

/// A capability as options take and give it in text form: JSON with the members "width", "height" and "maxFPS". An
/// empty capability for anything else.
qelv::wyl::CameraCapability parseCapability(const std::string& text);
std::string formatCapability(const qelv::wyl::CameraCapability& capability);

}  // namespace rtcimp

#endif  // WYL_WYLENGINE_CAPABILITYTEXT_H_
