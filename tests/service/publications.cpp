/*
 * Keeps what a room's users publish and who watches it, and starts or stops forwarding on the
 * media server to match. Owner and device id together identify a publication, whatever else an
 * Info says. The SSRCs come from the SDP lines of its streams; add() enters them into `taken_` and
 * remove() takes them out again. add() checks nothing itself, so find(), isTaken() and isTooMuch()
 * have to be asked before it. clear() forgets everything without a call to the media server.
 */
#include "tests/service/publications.h"

#include <algorithm>
#include <limits>
#include <map>
#include <set>
#include <sstream>

#include "tests/service/mediaserver.h"

namespace wyltest {
namespace {

// The main stream comes first, if there is one. The pointers lead into `info`, which has to
// outlive them.
std::vector<const room_pdu::MediaStream*> streamsOf(const room_pdu::RoomResourceInfo& info) {
  std::vector<const room_pdu::MediaStream*> streams;
  if (info.has_stream()) streams.push_back(&info.stream());
  if (info.has_stream_assist1()) streams.push_back(&info.stream_assist1());
  if (info.has_stream_assist2()) streams.push_back(&info.stream_assist2());
  return streams;
}

/// From the stream's lines: those of its sizes, the smallest first, or else the one SSRC.
std::vector<uint32_t> ssrcsOf(const room_pdu::MediaStream& stream) {
  std::vector<uint32_t> ssrcs;
  std::istringstream lines(stream.sdp());
  for (std::string line; std::getline(lines, line);) {
    std::istringstream words(line);
    std::string attribute;
    words >> attribute;
    // "a=ssrc-group:SIM 11 12 13" gives 11, 12 and 13. It replaces a single SSRC found on an
    // earlier line and ends the search.
    if (attribute == "a=ssrc-group:SIM") {
      ssrcs.clear();
      for (uint32_t ssrc = 0; words >> ssrc;) ssrcs.push_back(ssrc);
      return ssrcs;
    }
    uint32_t ssrc = 0;
    // The 7 characters are "a=ssrc:". Only the first such line counts, as the same stream may have
    // several of them.
    if (ssrcs.empty() && attribute.starts_with("a=ssrc:") && std::istringstream(attribute.substr(7)) >> ssrc) {
      ssrcs.push_back(ssrc);
    }
  }
  return ssrcs;
}

/// The streams beside the main one that can take its place on a narrow link, the smallest first.
std::vector<uint32_t> smallerStreamsOf(const room_pdu::RoomResourceInfo& info) {
  // The map sorts by width: beside a main stream of 1280, those of 640 and 320 come out as 320,
  // 640. Of two with equal width the later one stays.
  std::map<int, uint32_t> byWidth;
  for (const room_pdu::MediaStream* const stream : streamsOf(info)) {
    const std::vector<uint32_t> ssrcs = ssrcsOf(*stream);
    if (stream->width() < info.stream().width() && !ssrcs.empty()) byWidth[stream->width()] = ssrcs.front();
  }
  std::vector<uint32_t> smaller;
  for (const auto& [width, ssrc] : byWidth) smaller.push_back(ssrc);
  return smaller;
}

/// Whatever is sent under them: pictures, and what repairs those. Viewers take the one after a picture's for its
/// parity.
std::set<uint32_t> allSsrcsOf(const room_pdu::RoomResourceInfo& info) {
  std::set<uint32_t> all;
  for (const room_pdu::MediaStream* const stream : streamsOf(info)) {
    std::istringstream lines(stream->sdp());
    for (std::string line; std::getline(lines, line);) {
      if (!line.starts_with("a=ssrc")) continue;
      // Numbers start after the colon in "a=ssrc:11 cname:x" and after the space in
      // "a=ssrc-group:FID 11 12". Reading ends at the first word that is no number.
      std::istringstream words(line.substr(line.find(line.starts_with("a=ssrc:") ? ':' : ' ') + 1));
      for (uint32_t ssrc = 0; words >> ssrc;) all.insert(ssrc);
    }
    if (stream->type() == room_pdu::audio) continue;
    // The SDP need not name the parity's SSRC, so it is reserved here to keep other users from
    // taking it.
    for (const uint32_t ssrc : ssrcsOf(*stream)) all.insert(ssrc + 1);
  }
  return all;
}

constexpr int kHigh = 4;

// Of three sizes, quality 1 or 2 allows one, 3 allows two, and 4 or an unset quality all three. A
// stream with fewer sizes gives what it has.
size_t sizesFor(int quality, size_t all) {
  if (quality <= 0 || quality >= kHigh) return all;
  return std::min<size_t>(quality == 3 ? 2 : 1, all);
}

}  // namespace

// The pointer leads into `all_` and is good only until the next add(), remove() or clear().
const Publications::Info* Publications::find(const Info& sameDevice) const {
  const auto found =
      std::find_if(all_.begin(), all_.end(), [&](const Info& info) { return deviceOf(info) == deviceOf(sameDevice); });
  return found == all_.end() ? nullptr : &*found;
}

bool Publications::isTaken(const Info& info) const {
  const std::set<uint32_t> wanted = allSsrcsOf(info);
  return std::any_of(wanted.begin(), wanted.end(), [&](uint32_t ssrc) {
    const auto isOther = [&](const auto& taken) { return taken.second != info.owner_id(); };
    // Pairs are sorted by SSRC and then by owner, so these two bounds enclose all owners of one
    // SSRC. The owner's own use of it is no conflict.
    const auto begin = taken_.lower_bound({ssrc, std::numeric_limits<int>::min()});
    return std::any_of(begin, taken_.upper_bound({ssrc, std::numeric_limits<int>::max()}), isOther);
  });
}

bool Publications::isTooMuch(const Info& info) const {
  constexpr int kMost = 64;  // Of one participant.
  constexpr size_t kMostSsrcs = 32;
  // Leaves out the device itself, so publishing it anew is not counted twice. The 65th device is
  // too much, and so is the 33rd SSRC.
  const auto isAnother = [&](const Info& other) {
    return other.owner_id() == info.owner_id() && other.resource_id() != info.resource_id();
  };
  return std::count_if(all_.begin(), all_.end(), isAnother) >= kMost || allSsrcsOf(info).size() > kMostSsrcs;
}

void Publications::add(const Info& info) {
  all_.push_back(info);
  // An owner may use an SSRC in two publications. The multiset then holds it twice, and removing
  // one publication leaves the other's entry.
  for (const uint32_t ssrc : allSsrcsOf(info)) taken_.emplace(ssrc, info.owner_id());
}

std::optional<Publications::Info> Publications::remove(const Info& sameDevice) {
  const Info* const found = find(sameDevice);
  if (!found) return std::nullopt;
  // A copy, because erasing from `all_` invalidates `found`, and the streams are still needed
  // below.
  const Info removed = *found;
  all_.erase(all_.begin() + (found - all_.data()));
  for (const uint32_t ssrc : allSsrcsOf(removed)) taken_.erase(taken_.find({ssrc, removed.owner_id()}));
  wishes_.erase(deviceOf(removed));
  std::erase_if(watched_, [&](const auto& entry) {
    const auto& [viewer, device] = entry.first;
    if (device != deviceOf(removed)) return false;
    media_.stopForwarding(device.first, entry.second.ssrcs.front(), viewer);
    return true;
  });
  return removed;
}

std::vector<Publications::Info> Publications::removeUser(int nodeId) {
  std::vector<Info> removed;
  // Goes through a copy, since remove() changes `all_`.
  for (const Info& info : std::vector(all_)) {
    if (info.owner_id() == nodeId) removed.push_back(*remove(info));
  }
  std::erase_if(watched_, [&](const auto& entry) { return entry.first.first == nodeId; });
  return removed;
}

void Publications::clear() {
  all_.clear();
  taken_.clear();
  watched_.clear();
  wishes_.clear();
}

bool Publications::watch(int viewer, const Info& wanted, int quality) {
  const Info* const published = find(wanted);
  if (!published || streamsOf(wanted).empty()) return false;
  for (const room_pdu::MediaStream* const stream : streamsOf(*published)) {
    if (stream->stream_name() != streamsOf(wanted).front()->stream_name()) continue;
    std::vector<uint32_t> ssrcs = ssrcsOf(*stream);
    if (ssrcs.empty()) return false;
    // Sizes are listed from the smallest, so cutting the end drops the largest.
    ssrcs.resize(sizesFor(quality, ssrcs.size()));
    // Ends the earlier choice before its entry is overwritten, as that entry holds the SSRC by
    // which the media server is told to stop. The failures above come before this and leave the
    // earlier choice alone.
    stopWatching(viewer, wanted);
    watched_[{viewer, deviceOf(wanted)}] = {ssrcs, quality > 0 ? quality : kHigh};
    std::vector<uint32_t> choice;
    // Only the main stream can be replaced by smaller ones. With SSRC 30 for the main stream and
    // 20 for a smaller one the choice is 20, 30, while 30 is passed separately and is what
    // stopForwarding() names later.
    if (stream == &published->stream()) choice = smallerStreamsOf(*published);
    choice.insert(choice.end(), ssrcs.begin(), ssrcs.end());
    media_.forward(wanted.owner_id(), choice, viewer, ssrcs.front());
    return true;
  }
  return false;
}

void Publications::stopWatching(int viewer, const Info& sameDevice) {
  const auto watched = watched_.extract({viewer, deviceOf(sameDevice)});
  if (!watched.empty()) media_.stopForwarding(sameDevice.owner_id(), watched.mapped().ssrcs.front(), viewer);
}

std::vector<Publications::Info> Publications::watchedBy(int viewer) const {
  std::vector<Info> watched;
  std::copy_if(all_.begin(), all_.end(), std::back_inserter(watched), [&](const Info& info) {
    return watched_.contains({viewer, deviceOf(info)});
  });
  return watched;
}

int Publications::sizesOf(const Info& publication) { return static_cast<int>(ssrcsOf(publication.stream()).size()); }

int Publications::sizesInUse(const Info& sameDevice) const {
  // Stays 0 when nobody watches; with viewers that may get 1 and 3 sizes it is 3.
  size_t sizes = 0;
  for (const auto& [who, watched] : watched_) {
    if (who.second == deviceOf(sameDevice)) sizes = std::max(sizes, watched.ssrcs.size());
  }
  return static_cast<int>(sizes);
}

void Publications::wish(int viewer, const Info& sameDevice, int quality) {
  const auto watched = watched_.find({viewer, deviceOf(sameDevice)});
  if (watched != watched_.end()) watched->second.wish = quality;
}

std::optional<int> Publications::newWish(const Info& sameDevice) {
  const Info* const published = find(sameDevice);
  if (!published) return std::nullopt;
  int highest = 0;
  for (const auto& [who, watched] : watched_) {
    // Only viewers of the main stream in all its sizes count here.
    const bool isMain = who.second == deviceOf(sameDevice) && watched.ssrcs == ssrcsOf(published->stream());
    if (isMain) highest = std::max(highest, watched.wish);
  }
  if (highest == 0) highest = kHigh;
  // A device without an entry counts as high before, so a first result of high is no news. Wishes
  // of 2 and 3 then give 3 once, and nothing on the next call if no wish changed.
  int& last = wishes_.try_emplace(deviceOf(sameDevice), kHigh).first->second;
  if (std::exchange(last, highest) == highest) return std::nullopt;
  return highest;
}

}  // namespace wyltest
