#include "tests/service/media/linkshare.h"

#include <algorithm>

namespace wyltest {
namespace {

/// Of what is sent, a link has to carry this share, and this one before more is sent. What is known of a link that
/// carries all is a little less than what it got.
constexpr double kEnough = 1, kPlenty = 1.25;

}  // namespace

std::vector<size_t> shareLink(webrtc::DataRate link, webrtc::DataRate sound,
                              const std::vector<PictureNeeds>& pictures) {
  std::vector<size_t> shares(pictures.size());
  webrtc::DataRate taken = sound;
  size_t most = 0;
  for (const PictureNeeds& picture : pictures) most = std::max(most, picture.rates.size());
  for (size_t size = 0; size < most; ++size) {
    for (size_t i = 0; i < pictures.size(); ++i) {
      const auto& [rates, sizes] = pictures[i];
      if (shares[i] < size || rates.size() <= size) continue;
      const webrtc::DataRate with = taken + rates[size] - (size > 0 ? rates[size - 1] : webrtc::DataRate::Zero());
      if (with * (size < sizes ? kEnough : kPlenty) > link) continue;
      taken = with;
      ++shares[i];
    }
  }
  return shares;
}

}  // namespace wyltest
