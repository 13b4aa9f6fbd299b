#ifndef WYL_MEDIAEXT_RSFEC_RSFECCONTROLLER_H_
#define WYL_MEDIAEXT_RSFEC_RSFECCONTROLLER_H_

#include <atomic>
#include <memory>
#include <utility>
#include <vector>

#include "api/fec_controller.h"

namespace rtcimp {

/// What a stream's rate control and its `RsfecSender` tell each other, on different threads.
struct Protection {
  std::atomic<int> loss = 0;     ///< To protect against, from 0 to 255. Without loss there is no parity.
  std::atomic<float> extra = 0;  ///< Bytes sent for repairs of late, for each byte of media.
};

/// Decides how much protection a stream gets, and leaves room for it in the encoder's rate.
class RsfecController : public webrtc::FecController {
 public:
  explicit RsfecController(std::shared_ptr<Protection> protection) : protection_(std::move(protection)) {}

  uint32_t UpdateFecRates(uint32_t bitsPerSecond, int frameRate, uint8_t loss, std::vector<bool> losses,
                          int64_t roundTripMs) override;

  void SetProtectionCallback(webrtc::VCMProtectionCallback*) override {}
  void SetProtectionMethod(bool, bool) override {}
  void SetEncodingData(size_t, size_t, size_t, size_t) override {}
  void UpdateWithEncodedData(size_t, webrtc::VideoFrameType) override {}
  bool UseLossVectorMask() override { return false; }

 private:
  const std::shared_ptr<Protection> protection_;
  bool isFar_ = false, isProtecting_ = false;
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_RSFEC_RSFECCONTROLLER_H_
