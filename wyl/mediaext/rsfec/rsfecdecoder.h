#ifndef WYL_MEDIAEXT_RSFEC_RSFECDECODER_H_
#define WYL_MEDIAEXT_RSFEC_RSFECDECODER_H_

#include <array>
#include <cstdint>
#include <deque>
#include <map>
#include <optional>
#include <vector>

#include "api/array_view.h"
#include "wyl/mediaext/rsfec/fecheader.h"

namespace rtcfec {

/// Rebuilds lost media packets of one stream, whole and byte for byte, once their group has as many packets of any kind
/// as it has media packets.
///
/// Wants all media packets that come, in any order, and all FEC packets. What comes back are the packets that could be
/// rebuilt by that; they need not be given to it again.
class RsfecDecoder {
 public:
  using Packets = std::vector<std::vector<uint8_t>>;

  /// Takes a whole RTP packet.
  Packets AddMediaPacket(std::vector<uint8_t> packet);

  /// Takes the payload of an FEC packet, with the time in the packet's header.
  Packets AddFecPacket(rtc::ArrayView<const uint8_t> payload, uint32_t timestamp);

  /// Whether this media packet came, or was rebuilt, of late.
  bool Has(uint16_t number) const;

  /// Whether all parity for this packet has come or got lost, and was not enough. `isPause` says that none is on its
  /// way now.
  bool LacksParityFor(uint16_t number, bool isPause) const;

 private:
  /// Sequence numbers return after a while; the time tells the groups apart.
  struct GroupName {
    uint16_t id;
    uint32_t timestamp;
    bool operator==(const GroupName& other) const { return id == other.id && timestamp == other.timestamp; }
  };
  struct FecGroup {
    GroupName name;
    FecHeader header;
    std::map<uint8_t, Shard> parity;  ///< By index. All have one length.
  };
  /// A power of two, so that the places of the newest packets differ also where sequence numbers begin anew.
  static constexpr size_t kKeptPackets = 1024;

  void keep(std::vector<uint8_t> packet);
  const std::vector<uint8_t>* find(const FecHeader::Media& media) const;
  static bool belongs(const FecHeader& header, const Shard& parity, const FecGroup& group);
  bool isReady(const FecGroup& group) const;
  Packets rebuildAll();
  Packets rebuild(const FecGroup& group) const;

  std::array<std::vector<uint8_t>, kKeptPackets> packets_;
  std::deque<FecGroup> open_;  ///< The newest last, as in `finished_`.
  std::deque<GroupName> finished_;
  std::optional<uint16_t> newest_;  ///< Of the media packets for which parity has come.
};

}  // namespace rtcfec

#endif  // WYL_MEDIAEXT_RSFEC_RSFECDECODER_H_
