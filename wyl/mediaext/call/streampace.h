#ifndef WYL_MEDIAEXT_CALL_STREAMPACE_H_
#define WYL_MEDIAEXT_CALL_STREAMPACE_H_

#include <cstdint>
#include <optional>

namespace rtcimp {

/// Keeps a video stream's numbers and times from jumping, whatever its sender says. The media engine believes them all:
/// it would wait for those that it takes for the next, and in builds with its checks end the process.
class StreamPace {
 public:
  struct Position {
    uint16_t number;
    uint32_t time;
    bool operator==(const Position&) const = default;
  };
  /// Where the media engine should see a packet that comes now. Nothing when it cannot be the stream's: a moment later,
  /// if no better ones come, the stream has jumped, and goes on from where it was.
  std::optional<Position> take(Position sent, int64_t nowMs);

  /// What such a packet said itself.
  Position toSender(Position taken) const {
    return {.number = static_cast<uint16_t>(taken.number - shift_.number), .time = taken.time - shift_.time};
  }

 private:
  Position shift_{};
  Position newest_{};  ///< As the media engine has it. The time is about what a packet had to say at `takenMs_`.
  std::optional<int64_t> takenMs_;
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CALL_STREAMPACE_H_
