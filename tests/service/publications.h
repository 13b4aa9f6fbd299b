#ifndef TESTS_SERVICE_PUBLICATIONS_H_
#define TESTS_SERVICE_PUBLICATIONS_H_

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "wyl/pdu/room_cmd_2.1.0.pb.h"

namespace wyltest {

class MediaServer;

/// The cameras, microphones and screens that a room's users publish, and who watches which of them. Tells the media
/// server whose streams go to whom. Users are named by their node ids.
class Publications {
 public:
  using Info = room_pdu::RoomResourceInfo;

  explicit Publications(MediaServer& media) : media_(media) {}

  /// In the order of their beginning.
  const std::vector<Info>& all() const { return all_; }
  const Info* find(const Info& sameDevice) const;

  /// Whether somebody else has a stream with the same SSRC: viewers could not tell them apart.
  bool isTaken(const Info& info) const;
  /// Whether it is more than clients take, or than anybody needs.
  bool isTooMuch(const Info& info) const;
  /// Of a device that is not published.
  void add(const Info& info);
  /// Returns what it was, with its streams, if it was published.
  std::optional<Info> remove(const Info& sameDevice);
  /// All that this user published. Also ends what the user watches.
  std::vector<Info> removeUser(int nodeId);
  void clear();

  /// From now on the viewer gets the one stream that `wanted` names, in a size that this quality allows: 2 is low, 3
  /// normal, 4 high. False when nobody publishes it.
  bool watch(int viewer, const Info& wanted, int quality);
  void stopWatching(int viewer, const Info& sameDevice);
  std::vector<Info> watchedBy(int viewer) const;

  /// The sizes of the main stream; most devices send one.
  static int sizesOf(const Info& publication);
  /// How many of them, from the smallest, somebody may get.
  int sizesInUse(const Info& sameDevice) const;

  /// Of a main stream in a single size, viewers can only wish for another quality, as they do when they begin to watch.
  /// The highest wish counts: who has said nothing, or watches another stream, does not want less.
  void wish(int viewer, const Info& sameDevice, int quality);
  /// What counts now; nothing when that is as it was.
  std::optional<int> newWish(const Info& sameDevice);

 private:
  using Device = std::pair<int, std::string>;  // The owner's node id, and the device id.
  static Device deviceOf(const Info& info) { return {info.owner_id(), info.resource_id()}; }
  struct Watched {
    std::vector<uint32_t> ssrcs;  // Of the sizes.
    int wish;
  };

  MediaServer& media_;
  std::vector<Info> all_;
  std::multiset<std::pair<uint32_t, int>> taken_;      // SSRCs, with the owners' node ids.
  std::map<std::pair<int, Device>, Watched> watched_;  // By viewer and device.
  std::map<Device, int> wishes_;                       // That counted last, if any did.
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_PUBLICATIONS_H_
