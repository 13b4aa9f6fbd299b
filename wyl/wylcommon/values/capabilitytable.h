#ifndef WYL_WYLCOMMON_VALUES_CAPABILITYTABLE_H_
#define WYL_WYLCOMMON_VALUES_CAPABILITYTABLE_H_

#include <array>
#include <optional>
#include <vector>

#include "wyl/videooption.h"

/// Every size that the kit captures, publishes or subscribes is a row of one table, and option words name a size by its
/// row. Any thread may call these functions.
namespace rtcimp {

inline constexpr int kCapabilityRowCount = 25;

/// The table as it was at one moment. Several questions to one copy get answers that agree.
///
/// Each quality has eight rows: high from row 0, normal from row 8, low from row 16. The last of the eight is never
/// chosen by default. Row 24 is a further low size, which only an exact search finds.
struct CapabilityTable {
  static constexpr int kRowsPerQuality = 8;

  static CapabilityTable Current();

  static qelv::wyl::VideoQuality qualityOf(int row);
  static int firstRowOf(qelv::wyl::VideoQuality quality);

  /// The row of exactly that size, lying or upright.
  std::optional<int> find(qelv::wyl::CameraCapability size) const;

  /// The row that is nearest in area; for an empty size a low one.
  int findNearest(const qelv::wyl::CameraCapability& size) const;

  void align(qelv::wyl::CameraCapability& size) const;

  using Rows = std::array<qelv::wyl::CameraCapability, kCapabilityRowCount>;
  Rows rows;
  Rows asGiven = rows;  ///< The sizes before they were aligned.
  int defaultRow = kRowsPerQuality;
  bool alignsTo16 = false;  ///< Holds for every row, too.
};

/// The rows in use.
std::vector<qelv::wyl::CameraCapability> GetCapabilityTable();

/// Replaces the sizes of each quality, at most eight. The last of the eight rows stays unless the list is that long.
bool SetSupportedCapabilities(const std::vector<qelv::wyl::CameraCapability>& high,
                              const std::vector<qelv::wyl::CameraCapability>& normal,
                              const std::vector<qelv::wyl::CameraCapability>& low);

/// For encoders that want sides in multiples of 16: moves the sizes of the table there (640x360 to 640x352), or back.
void SetCapability16ByteAlign(bool on);

/// Moves a size as those of the table were moved.
void AlignCapability(qelv::wyl::CameraCapability& capability);

/// Makes the nearest row the default one. A frame rate that differs from the first row's becomes that of all rows;
/// without a frame rate the answer is false.
bool SetDefaultCapability(const qelv::wyl::CameraCapability& capability);
qelv::wyl::CameraCapability GetDefaultCapabilityRow();

bool IsSupportedResolution(const qelv::wyl::CameraCapability& capability);

/// Whether the size is about as wide as the ratio says. The tolerance lets 4:3 pass as 11:9.
bool hasRatio(const qelv::wyl::CameraCapability& size, qelv::wyl::VideoRatio ratio);

/// The size that is nearest to the wanted one in area, in the table or in a list; empty when there is none. With
/// `mustRatio` only sizes of the wanted ratio count.
qelv::wyl::CameraCapability FindCapabilityByRatio(const qelv::wyl::CameraCapability& wanted, bool mustRatio);
qelv::wyl::CameraCapability getBestCapability(const std::vector<qelv::wyl::CameraCapability>& list,
                                              const qelv::wyl::CameraCapability& wanted, qelv::wyl::VideoRatio ratio,
                                              bool mustRatio);

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_VALUES_CAPABILITYTABLE_H_
