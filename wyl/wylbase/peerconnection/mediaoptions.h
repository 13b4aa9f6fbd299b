#ifndef WYL_WYLBASE_PEERCONNECTION_MEDIAOPTIONS_H_
#define WYL_WYLBASE_PEERCONNECTION_MEDIAOPTIONS_H_

#include <string>

#include "wyl/engineoption.h"

/// Engine options that the media layer reads. From any thread.
namespace rtcimp {

/// `value` points to the type that `EngineOption` names; an option that does not belong here is 1004.
int setEngineOption(qelv::wyl::EngineOption option, const void* value);
int getEngineOption(qelv::wyl::EngineOption option, void* value);

template <typename Value>
Value getEngineOption(qelv::wyl::EngineOption option) {
  Value value{};
  getEngineOption(option, &value);
  return value;
}

/// Back to what they are when the process starts.
void resetEngineOptions();

/// The codec that local video is sent with where the receiver has it; an empty name changes nothing.
void setPreferredVideoCodecName(const std::string& name);
std::string getPreferredVideoCodecName();

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_MEDIAOPTIONS_H_
