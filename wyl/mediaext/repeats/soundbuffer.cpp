#include "wyl/mediaext/repeats/soundbuffer.h"

#include "api/neteq/custom_neteq_factory.h"
#include "modules/audio_coding/neteq/decision_logic.h"

namespace rtcimp {
namespace {

/// Of how late packets were, with each half second. Who forgets sooner has a gap each time that a wireless network
/// looks for others, every few seconds.
constexpr double kKept = 0.85;
/// Of how late those were that others had overtaken, with each packet.
constexpr double kOvertakenKept = 0.995;

class SoonForgetting : public webrtc::NetEqControllerFactory {
  std::unique_ptr<webrtc::NetEqController> CreateNetEqController(
      const webrtc::NetEqController::Config& config) const override {
    webrtc::DelayManager::Config delays;
    delays.max_packets_in_buffer = config.max_packets_in_buffer;
    delays.base_minimum_delay_ms = config.base_min_delay_ms;
    delays.forget_factor = kKept;
    delays.reorder_forget_factor = kOvertakenKept;
    return std::make_unique<webrtc::DecisionLogic>(config,
                                                   std::make_unique<webrtc::DelayManager>(delays, config.tick_timer),
                                                   std::make_unique<webrtc::BufferLevelFilter>());
  }
};

}  // namespace

std::unique_ptr<webrtc::NetEqFactory> CreateSoundBufferFactory() {
  return std::make_unique<webrtc::CustomNetEqFactory>(std::make_unique<SoonForgetting>());
}

}  // namespace rtcimp
