#include "wyl/wylbase/peerconnection/mediaoptions.h"

#include <map>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"
#include "wyl/resultcode.h"
#include "wyl/wylcommon/optionvalue.h"

namespace rtcimp {
namespace {

using qelv::wyl::EngineOption;

const std::map<EngineOption, OptionValue> kFirstValues = {
    {qelv::wyl::eo_video_swap_size_by_rotation, true},
    {qelv::wyl::eo_media_server_host, std::string()},
    {qelv::wyl::eo_media_server_port, 0},
    {qelv::wyl::eo_reserved_26, true},
    {qelv::wyl::eo_reserved_27, true},
};

struct Store {
  webrtc::Mutex lock;
  std::map<EngineOption, OptionValue> values RTC_GUARDED_BY(lock) = kFirstValues;
  std::string videoCodec RTC_GUARDED_BY(lock) = "VP8";
};

Store& store() {
  static auto& store = *new Store;
  return store;
}

}  // namespace

int setEngineOption(EngineOption option, const void* value) {
  webrtc::MutexLock lock(&store().lock);
  const auto found = store().values.find(option);
  if (found == store().values.end()) return WYL_Error_Not_Implemented;
  found->second = readLike(found->second, value);
  return WYL_Success;
}

int getEngineOption(EngineOption option, void* value) {
  webrtc::MutexLock lock(&store().lock);
  const auto found = store().values.find(option);
  if (found == store().values.end()) return WYL_Error_Not_Implemented;
  copyTo(value, found->second);
  return WYL_Success;
}

void resetEngineOptions() {
  webrtc::MutexLock lock(&store().lock);
  store().values = kFirstValues;
}

void setPreferredVideoCodecName(const std::string& name) {
  webrtc::MutexLock lock(&store().lock);
  if (!name.empty()) store().videoCodec = name;
}

std::string getPreferredVideoCodecName() {
  webrtc::MutexLock lock(&store().lock);
  return store().videoCodec;
}

}  // namespace rtcimp
