#ifndef WYL_MEDIAEXT_CONGESTION_PICTUREWAIT_H_
#define WYL_MEDIAEXT_CONGESTION_PICTUREWAIT_H_

#include <cstdint>
#include <limits>

namespace rtcimp {

/// When an encoder leaves out pictures for what is still on its way.
class PictureWait {
 public:
  /// What pictures get.
  void setRate(int64_t bps) { rateBps_ = bps; }
  /// In a call, 0 while pictures have to wait: see `PictureGate`.
  void onRoundTrip(int64_t ms, int64_t nowMs) {
    roundTripMs_ = ms;
    toldAtMs_ = nowMs;
    if (ms <= 0) return;
    if (ms < shortestMs_ || nowMs - inTimeAtMs_ > kQueueIsGoneMs) shortestMs_ = ms;
    if (ms - shortestMs_ <= kLateMs) inTimeAtMs_ = nowMs;
  }
  void onSent(int64_t nowMs) {
    if (firstSentMs_ == 0) firstSentMs_ = nowMs;
  }

  /// Whether the next picture is one of them.
  bool holdsBack(bool isKeyFrame, int64_t nowMs) const {
    const bool isFirst = shortestMs_ == kNone;
    if (isFirst) return !isKeyFrame && isFirstOnItsWay(nowMs);
    return nowMs - toldAtMs_ < kOldNewsMs && (roundTripMs_ == 0 || areVoicesLate());
  }
  int64_t roundTripMs() const { return roundTripMs_; }

 private:
  static constexpr int64_t kNone = std::numeric_limits<int64_t>::max();

  /// Voices come first: there are no pictures while packets wait for so long although these get as little as this.
  static constexpr int64_t kLateMs = 500, kLittleBps = 40'000;

  /// Packets that still wait then do so for others, or on a longer way.
  static constexpr int64_t kQueueIsGoneMs = 30'000;

  /// Who sends nothing else hears no more of the way, and has to send a picture to find out how it is now.
  static constexpr int64_t kOldNewsMs = 2'000;

  /// Where nobody reports what has arrived, or nothing has.
  static constexpr int64_t kLongestForFirstMs = 500;

  bool areVoicesLate() const { return rateBps_ < kLittleBps && roundTripMs_ - shortestMs_ > kLateMs; }

  /// Nobody knows yet what the link carries. On a thin one all that follows would pile up behind the first picture.
  bool isFirstOnItsWay(int64_t nowMs) const {
    return roundTripMs_ == 0 && firstSentMs_ != 0 && nowMs - firstSentMs_ < kLongestForFirstMs;
  }

  int64_t rateBps_ = 0;
  int64_t roundTripMs_ = -1;  // As long as nobody tells it.
  int64_t toldAtMs_ = 0;
  int64_t shortestMs_ = kNone;
  int64_t inTimeAtMs_ = 0;  // The last time that nothing was late.
  int64_t firstSentMs_ = 0;
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CONGESTION_PICTUREWAIT_H_
