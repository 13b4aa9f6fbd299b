#include "tests/service/media/linkshare.h"

#include <algorithm>
#include <utility>

namespace wyltest {
namespace {

/// Of what is sent, a link has to carry this share, and this one before more is sent. What is known of a link that
/// carries all is a little less than what it got.
constexpr double kEnough = 1, kPlenty = 1.25;

/// What a link should carry of all that comes, for that to fit, and what is wanted: larger sizes, and room for senders
/// who were told to send less. By themselves, these take a minute to notice that a link is good again.
constexpr double kClearly = 1.25, kWanted = 3;

/// Senders get so much of what there is. No picture is worth that voices wait behind it.
constexpr double kForPictures = 0.85;

/// Small packets take more of a link than of what is counted here, and whatever fills it makes all voices late.
constexpr double kForExtras = 1.5;

}  // namespace

std::vector<size_t> shareLink(webrtc::DataRate link, webrtc::DataRate sound,
                              const std::vector<PictureNeeds>& pictures) {
  std::vector<size_t> shares(pictures.size());
  webrtc::DataRate taken = sound;
  size_t most = 0;
  for (const PictureNeeds& picture : pictures) most = std::max(most, picture.rates.size());
  for (size_t size = 0; size < most; ++size) {
    for (size_t i = 0; i < pictures.size(); ++i) {
      const auto& [rates, sizes, least] = pictures[i];
      if (shares[i] < size || rates.size() <= size) continue;
      const webrtc::DataRate rate = std::min(rates[size], least.value_or(rates[size]));
      const webrtc::DataRate with = taken + rate - (size > 0 ? rates[size - 1] : webrtc::DataRate::Zero());
      if (with * (size < sizes ? kEnough : kPlenty) > link) continue;
      taken = with;
      ++shares[i];
    }
  }
  return shares;
}

LinkUse useLink(const Receipts& receipts, webrtc::DataRate sound, const std::vector<PictureNeeds>& pictures) {
  const webrtc::DataRate link = receipts.capacity();
  std::vector<size_t> sizes = shareLink(link, sound, pictures);
  webrtc::DataRate all = sound;
  for (const PictureNeeds& picture : pictures) all += picture.rates.back();
  // If all fits soon, no sender has to make a smaller picture, or a key frame for each size in between.
  const bool mayFitSoon = receipts.isGrowing() && link < all * kClearly;

  webrtc::DataRate taken = sound;
  int followers = 0;
  for (size_t i = 0; i < pictures.size(); ++i) {
    const auto& [rates, sizesNow, least] = pictures[i];
    if (mayFitSoon) sizes[i] = std::min(sizes[i], sizesNow);
    if (sizes[i] == 0) continue;
    if (least && !rates.front().IsZero()) ++followers;  // What does not flow needs nothing.
    if (!least) taken += rates[sizes[i] - 1];
  }
  const webrtc::DataRate forPictures = receipts.rateOfMedia() * kForPictures;
  const webrtc::DataRate left = forPictures - std::min(taken, forPictures);
  return {.sizes = std::move(sizes),
          .each = left / std::max(followers, 1),
          .wanted = all * kWanted,
          .takesExtras = sound * kForExtras < link};
}

}  // namespace wyltest
