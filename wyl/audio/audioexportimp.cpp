#include "wyl/audio/audioexportimp.h"

#include <algorithm>
#include <iterator>
#include <utility>
#include <vector>

#include "rtc_base/time_utils.h"
#include "wyl/log/log.h"
#include "wyl/resultcode.h"
#include "wyl/wylcommon/module/inputcheck.h"

namespace rtcimp {
namespace {

constexpr int kRates[] = {8000, 16000, 44100};

}  // namespace

int AudioExportImp::selectUser4Export(const std::string& userId, int sampleRate, int channels) {
  return inWorkingRoom([&]() -> int {
    WYL_RETURN_IF_FAILED(InputStringArgValid(userId));
    if (!exportUserId_.empty()) {
      WYL_LOG_OF(this, WARNING) << "have selected ,need stopexport first then select new one,olduserid="
                                << exportUserId_ << ",new uid=" << userId;
      return WYL_Failture;
    }
    exportUserId_ = userId;
    const bool isSupported =
        std::ranges::find(kRates, sampleRate) != std::end(kRates) && (channels == 1 || channels == 2);
    if (!isSupported) {
      WYL_LOG_OF(this, ERROR) << "not supported ,freq = " << sampleRate << ",channele=" << channels;
      return WYL_Failture;
    }
    if (audio_.mediaOf(userId).deviceId.empty()) return WYL_Error_Not_Found;
    const AudioDataListenerProxy::Format format = {sampleRate, static_cast<size_t>(channels)};
    auto voice = std::make_shared<AudioDataListenerProxy>(userId, format, this, getWorkThread(), getSignalThread());
    const int result = room_.streams().audioCallbacks().RegisterAudioCallback(userId, voice);
    if (result == WYL_Success) voice_ = std::move(voice);
    return result;
  });
}

int AudioExportImp::stopExport() {
  return onWorkThread([this] {
    stop();
    return WYL_Success;
  });
}

void AudioExportImp::stop() {
  exportUserId_.clear();
  const auto voice = std::exchange(voice_, nullptr);
  if (!voice) return;
  room_.streams().audioCallbacks().UnregisterAudioCallback(voice);
  voice->close();
}

void AudioExportImp::UnInit() {
  RoomModuleInternal::UnInit();
  stop();
}

void AudioExportImp::onAudioData(const std::string& userId, uint64_t milliseconds, int sampleRate, int channels,
                                 const uint8_t* data, unsigned len) {
  notify([=, userId = userId, data = std::vector<uint8_t>(data, data + len)](IListener& listener) {
    listener.onAudioStreamOut(userId, milliseconds * rtc::kNumNanosecsPerMillisec, sampleRate, channels, data.data(),
                              len);
  });
}

}  // namespace rtcimp
