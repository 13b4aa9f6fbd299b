#include "wyl/wylcommon/values/capabilitytable.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"
#include "wyl/log/log.h"

namespace rtcimp {
namespace {

using qelv::wyl::CameraCapability;
using qelv::wyl::VideoDeviceOptions;
using qelv::wyl::VideoQuality;
using qelv::wyl::VideoRatio;

constexpr CapabilityTable::Rows kFirstRows = {{
    // High.
    {1280, 720, 15},
    {1920, 1080, 15},
    {3840, 2160, 15},
    {1280, 960, 15},
    {1024, 768, 15},
    {960, 720, 15},
    {960, 540, 15},
    {848, 480, 15},
    // Normal.
    {800, 600, 15},
    {640, 480, 15},
    {640, 360, 15},
    {424, 240, 15},
    {720, 540, 15},
    {768, 424, 15},
    {640, 384, 15},
    {704, 576, 15},
    // Low.
    {864, 480, 15},
    {480, 270, 15},
    {320, 240, 15},
    {352, 288, 15},
    {320, 180, 15},
    {176, 144, 15},
    {160, 120, 15},
    {192, 144, 15},
    {160, 90, 15},
}};

constexpr int kRowOfEmptySize = 19;

/// The table of the process.
class SharedTable {
 public:
  CapabilityTable copy() const {
    webrtc::MutexLock lock(&lock_);
    return table_;
  }

  /// `change` must not log.
  template <typename Change>
  auto change(Change change) {
    webrtc::MutexLock lock(&lock_);
    return change(table_);
  }

 private:
  mutable webrtc::Mutex lock_;
  CapabilityTable table_ RTC_GUARDED_BY(lock_) = {kFirstRows};
};

SharedTable& shared() {
  static auto& table = *new SharedTable;
  return table;
}

uint32_t alignedSide(uint32_t side, bool to16) {
  static constexpr struct {
    uint32_t usual, multipleOf16;
  } kSides[] = {{540, 544}, {424, 432}, {360, 352}, {270, 256}, {180, 192}, {120, 128}, {90, 96}};
  for (const auto& [usual, multipleOf16] : kSides) {
    if (side == (to16 ? usual : multipleOf16)) return to16 ? multipleOf16 : usual;
  }
  return side;
}

void setRow(CapabilityTable& table, int row, const CameraCapability& size) {
  table.asGiven[row] = table.rows[row] = size;
  if (table.alignsTo16) table.align(table.rows[row]);
}

void replaceRows(CapabilityTable& table, VideoQuality quality, const std::vector<CameraCapability>& sizes) {
  int row = CapabilityTable::firstRowOf(quality);
  const int end = row + CapabilityTable::kRowsPerQuality;
  for (const CameraCapability& size : sizes) {
    if (row == end) return;
    if (!size.isEmpty()) setRow(table, row++, size);
  }
  while (row < end - 1) setRow(table, row++, {});
}

constexpr uint64_t kNoDistance = std::numeric_limits<uint64_t>::max();

uint64_t distance(const CameraCapability& a, const CameraCapability& b) {
  if (a.isEmpty() || b.isEmpty()) return kNoDistance;
  const auto [smaller, larger] = std::minmax({uint64_t{a.width} * a.height, uint64_t{b.width} * b.height});
  return larger - smaller;
}

/// The first of the nearest sizes, among those of the ratio if one is given; null when there is none.
const CameraCapability* nearest(std::span<const CameraCapability> sizes, const CameraCapability& wanted,
                                std::optional<VideoRatio> ratio = std::nullopt) {
  const CameraCapability* best = nullptr;
  uint64_t shortest = kNoDistance;
  for (const CameraCapability& size : sizes) {
    if (ratio && !hasRatio(size, *ratio)) continue;
    if (distance(size, wanted) >= shortest) continue;
    shortest = distance(size, wanted);
    best = &size;
  }
  return best;
}

}  // namespace

CapabilityTable CapabilityTable::Current() { return shared().copy(); }

VideoQuality CapabilityTable::qualityOf(int row) {
  if (row < firstRowOf(VideoQuality::normal)) return VideoQuality::high;
  return row < firstRowOf(VideoQuality::low) ? VideoQuality::normal : VideoQuality::low;
}

int CapabilityTable::firstRowOf(VideoQuality quality) {
  if (quality == VideoQuality::low) return 2 * kRowsPerQuality;
  return quality == VideoQuality::normal ? kRowsPerQuality : 0;
}

std::optional<int> CapabilityTable::find(CameraCapability size) const {
  if (size.isEmpty()) return std::nullopt;
  const auto isMeant = [&size](const CameraCapability& candidate) {
    return std::minmax(candidate.width, candidate.height) == std::minmax(size.width, size.height);
  };
  auto row = std::find_if(rows.begin(), rows.end(), isMeant);
  if (row == rows.end()) {
    align(size);
    row = std::find_if(rows.begin(), rows.end(), isMeant);
  }
  if (row == rows.end()) return std::nullopt;
  return static_cast<int>(row - rows.begin());
}

int CapabilityTable::findNearest(const CameraCapability& size) const {
  const CameraCapability* row = nearest(std::span(rows).first<3 * kRowsPerQuality>(), size);
  return row ? static_cast<int>(row - rows.data()) : kRowOfEmptySize;
}

void CapabilityTable::align(CameraCapability& size) const {
  const bool upright = size.width < size.height;
  uint32_t& longSide = upright ? size.height : size.width;
  uint32_t& shortSide = upright ? size.width : size.height;
  shortSide = alignedSide(shortSide, alignsTo16);
  const bool isUsual = longSide == 352 || longSide == 192;  // 352x288 and 192x144 are what they are.
  if (!isUsual) longSide = alignedSide(longSide, alignsTo16);
}

std::vector<CameraCapability> GetCapabilityTable() {
  const CapabilityTable table = CapabilityTable::Current();
  std::vector<CameraCapability> used;
  std::copy_if(table.rows.begin(), table.rows.end(), std::back_inserter(used),
               [](const CameraCapability& row) { return !row.isEmpty(); });
  return used;
}

bool SetSupportedCapabilities(const std::vector<CameraCapability>& high, const std::vector<CameraCapability>& normal,
                              const std::vector<CameraCapability>& low) {
  shared().change([&](CapabilityTable& table) {
    replaceRows(table, VideoQuality::high, high);
    replaceRows(table, VideoQuality::normal, normal);
    replaceRows(table, VideoQuality::low, low);
  });
  return true;
}

void SetCapability16ByteAlign(bool on) {
  WYL_LOG(INFO) << "16Byte Algin=" << on;
  shared().change([on](CapabilityTable& table) {
    table.alignsTo16 = on;
    for (int row = 0; row < kCapabilityRowCount; ++row) {
      CameraCapability size = table.asGiven[row];
      if (on) table.align(size);
      table.rows[row].width = size.width;
      table.rows[row].height = size.height;
    }
  });
}

void AlignCapability(CameraCapability& capability) { CapabilityTable::Current().align(capability); }

bool SetDefaultCapability(const CameraCapability& capability) {
  const int row = shared().change([&capability](CapabilityTable& table) {
    table.defaultRow = table.findNearest(capability);
    if (capability.maxFPS != 0 && capability.maxFPS != table.rows[0].maxFPS) {
      for (CameraCapability& row : table.rows) {
        if (!row.isEmpty()) row.maxFPS = capability.maxFPS;
      }
    }
    return table.defaultRow;
  });
  WYL_LOG(INFO) << "defcappidx=" << row << ",cap=" << capability.width << "x" << capability.height << ","
                << capability.maxFPS;
  return capability.maxFPS != 0;
}

CameraCapability GetDefaultCapabilityRow() {
  const CapabilityTable table = CapabilityTable::Current();
  return table.rows[table.defaultRow];
}

bool IsSupportedResolution(const CameraCapability& capability) {
  return CapabilityTable::Current().find(capability).has_value();
}

bool hasRatio(const CameraCapability& size, VideoRatio ratio) {
  static constexpr double kRatios[] = {4.0 / 3, 16.0 / 9, 11.0 / 9};
  const auto index = static_cast<size_t>(ratio);
  if (size.isEmpty() || index >= std::size(kRatios)) return false;  // Option words have room for a fourth ratio.
  return std::abs(static_cast<double>(size.width) / size.height - kRatios[index]) <= 0.112;
}

CameraCapability FindCapabilityByRatio(const CameraCapability& wanted, bool mustRatio) {
  const CapabilityTable table = CapabilityTable::Current();
  const VideoRatio ratio = VideoDeviceOptions::getRatioByCapability(wanted);
  const CameraCapability* best = nearest(table.rows, wanted, mustRatio ? std::optional(ratio) : std::nullopt);
  return best ? *best : CameraCapability();
}

CameraCapability getBestCapability(const std::vector<CameraCapability>& list, const CameraCapability& wanted,
                                   VideoRatio ratio, bool mustRatio) {
  for (const CameraCapability& candidate : list) {
    WYL_LOG(INFO) << "getBestCapability,cur=" << distance(candidate, wanted) << ",curcap=" << toString(candidate);
  }
  const CameraCapability* nearestSize = nearest(list, wanted, mustRatio ? std::optional(ratio) : std::nullopt);
  const CameraCapability best = nearestSize ? *nearestSize : CameraCapability();
  WYL_LOG(INFO) << "getBestCapability,cap=" << toString(wanted) << ",ratio=" << static_cast<int>(ratio)
                << ",mustRatio=" << mustRatio << ",bestcap=" << toString(best);
  return best;
}

}  // namespace rtcimp
