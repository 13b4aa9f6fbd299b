#ifndef TESTS_SIMULATION_PACKET_H_
#define TESTS_SIMULATION_PACKET_H_

#include <cstdint>

#include "api/units/data_size.h"
#include "api/units/timestamp.h"
#include "rtc_base/copy_on_write_buffer.h"

namespace wyltest {

/// What a simulated call sends.
struct Packet {
  enum Kind { voice, picture, parity, padding } kind = padding;
  webrtc::DataSize size = webrtc::DataSize::Zero();
  rtc::CopyOnWriteBuffer rtp;  ///< Of voices.

  // Of pictures: when they were taken, and the rest of them. Their have numbers of their own. Any `parts` of a
  // picture's packets, with those of its parity, are enough for all of it.
  webrtc::Timestamp made = webrtc::Timestamp::MinusInfinity();
  int64_t first = 0;
  int part = 0, parts = 0;
  bool isKeyFrame = false;

  int64_t number() const { return first + part; }
};

}  // namespace wyltest

#endif  // TESTS_SIMULATION_PACKET_H_
