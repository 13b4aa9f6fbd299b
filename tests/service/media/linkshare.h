#ifndef TESTS_SERVICE_MEDIA_LINKSHARE_H_
#define TESTS_SERVICE_MEDIA_LINKSHARE_H_

#include <cstddef>
#include <optional>
#include <vector>

#include "api/units/data_rate.h"
#include "tests/service/media/receipts.h"

namespace wyltest {

/// One picture on its way to one receiver.
struct PictureNeeds {
  std::vector<webrtc::DataRate> rates;  ///< What each of its sizes takes, the smallest first.
  size_t sizes;                         ///< So many of them are for the receiver now, and he gets the largest of these.
  /// So little is enough for a picture in a single size, when its sender is told to send no more.
  std::optional<webrtc::DataRate> least = std::nullopt;
};

/// Shares out what a link carries beside the sound: how many sizes of each picture the receiver may have from now on.
/// All pictures get their smallest size before one gets the next. Who has a size keeps it until it is clearly too much,
/// and gets another only when there is clearly room.
std::vector<size_t> shareLink(webrtc::DataRate link, webrtc::DataRate sound, const std::vector<PictureNeeds>& pictures);

/// What goes over a receiver's link from now on.
struct LinkUse {
  std::vector<size_t> sizes;  ///< Of each picture.
  webrtc::DataRate each;      ///< So much is there for each picture whose sender can make it smaller.
  webrtc::DataRate wanted;    ///< What the link should carry for everything to fit.
  bool takesExtras;           ///< Room for more than voices: what they repeat against losses, and still pictures.
};
LinkUse useLink(const Receipts& receipts, webrtc::DataRate sound, const std::vector<PictureNeeds>& pictures);

}  // namespace wyltest

#endif  // TESTS_SERVICE_MEDIA_LINKSHARE_H_
