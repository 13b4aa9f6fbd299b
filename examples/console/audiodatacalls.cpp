#include <utility>

#include "roomcalls.h"
#include "wyl/iaudioexport.h"
#include "wyl/imaudio.h"
#include "wyl/resultcode.h"

using namespace qelv::wyl;
using Arguments = Console::Arguments;

namespace {

/// Hands a new file to `call`. When that succeeds, `current` is the new one; the former is not written any more.
template <typename Call>
int writeTo(const std::string& path, WavFile::Clock clock, std::unique_ptr<WavFile>& current, Call call) {
  auto next = std::make_unique<WavFile>(path, printCut, clock);
  if (!next->isOpen()) return WYL_Error_Invalid_Arg;
  const int result = call(next.get());
  if (result == WYL_Success) current = std::move(next);
  return result;
}

}  // namespace

void RoomCalls::addAudioDataCalls() {
  const auto rateOf = [](const std::string& text) { return text.empty() ? 48000 : number(text); };
  const auto channelsOf = [](const std::string& text) { return text.empty() ? 1 : number(text); };

  add("registerPCMDataListener USER FILE [RATE] [CHANNELS]", "writes the voice of a participant to a WAV file",
      &IMAudio::getAudio, [=, this](IMAudio& m, const Arguments& a) {
        return writeTo(a[1], WavFile::Clock::milliseconds, voices_[a[0]], [&](WavFile* file) {
          return m.registerPCMDataListener(a[0], file, rateOf(a[2]), channelsOf(a[3]));
        });
      });
  add("unregisterPCMDataListener USER", "ends that", &IMAudio::getAudio, [this](IMAudio& m, const Arguments& a) {
    const int result = m.unregisterPCMDataListener(a[0]);
    voices_.erase(a[0]);
    return result;
  });
  add("setMixerDataListener [FILE] [RATE] [CHANNELS]",
      "writes everybody's voices to a WAV file; without one, ends that", &IMAudio::getAudio,
      [=, this](IMAudio& m, const Arguments& a) {
        if (!a[0].empty()) {
          return writeTo(a[0], WavFile::Clock::nanoseconds, mix_,
                         [&](WavFile* file) { return m.setMixerDataListener(file, rateOf(a[1]), channelsOf(a[2])); });
        }
        const int result = m.setMixerDataListener(nullptr);
        mix_ = nullptr;
        return result;
      });
  add("selectUser4Export USER FILE RATE CHANNELS", "exports the voice of a participant to a WAV file",
      &IAudioExport::getAudioExport, [this](IAudioExport& e, const Arguments& a) {
        return writeTo(a[1], WavFile::Clock::nanoseconds, exported_, [&](WavFile* file) {
          e.setListener(file);
          const int result = e.selectUser4Export(a[0], number(a[2]), number(a[3]));
          if (result != WYL_Success) e.setListener(exported_.get());
          return result;
        });
      });
  add("stopExport", "ends that", &IAudioExport::getAudioExport, [this](IAudioExport& e, const Arguments&) {
    const int result = e.stopExport();
    e.setListener(nullptr);
    exported_ = nullptr;
    return result;
  });
}
