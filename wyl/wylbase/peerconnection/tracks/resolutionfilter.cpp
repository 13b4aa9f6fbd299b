#include "wyl/wylbase/peerconnection/tracks/resolutionfilter.h"

#include <algorithm>
#include <functional>
#include <set>
#include <utility>

#include "wyl/log/log.h"

namespace rtcimp {
namespace {

using qelv::wyl::CameraCapability;

constexpr uint32_t kLowestUsefulFps = 10;

struct Size {
  uint32_t width, height;
};

/// The size of `capability` for somebody who holds the device as for `other`.
Size sizeAsFor(const CameraCapability& other, const CameraCapability& capability) {
  const bool isTurned = (capability.rotation + other.rotation) % 180 == 90;
  return isTurned ? Size{capability.height, capability.width} : Size{capability.width, capability.height};
}

float area(const CameraCapability& capability) { return static_cast<float>(capability.width) * capability.height; }

int placeOf(ResolutionFilter::Fit fit) {
  constexpr ResolutionFilter::Fit kBestFirst[] = {
      ResolutionFilter::exact,  ResolutionFilter::oneSideEqual,       ResolutionFilter::largerOfSameRatio,
      ResolutionFilter::larger, ResolutionFilter::smallerOfSameRatio, ResolutionFilter::smaller,
      ResolutionFilter::none};
  return static_cast<int>(std::ranges::find(kBestFirst, fit) - kBestFirst);
}

/// Whether the picture need not be enlarged.
bool covers(ResolutionFilter::Fit fit) {
  return fit != ResolutionFilter::none && placeOf(fit) <= placeOf(ResolutionFilter::larger);
}

}  // namespace

int ResolutionFilter::GetRealCaptureFormate(const std::vector<CameraCapability>& offered,
                                            const CameraCapability& wanted, CameraCapability& chosen) const {
  if (offered.empty()) {
    WYL_LOG(ERROR) << "Input Capabilities is empty.";
    return none;
  }
  if (wanted.isEmpty()) {
    WYL_LOG(ERROR) << "Input desiredCaptureFormat is invalid.";
    return none;
  }
  const auto same = std::ranges::find_if(offered, [&wanted](const CameraCapability& candidate) {
    return candidate.width == wanted.width && candidate.height == wanted.height && candidate.maxFPS == wanted.maxFPS &&
           candidate.rotation == wanted.rotation;
  });
  if (same != offered.end()) {
    chosen = *same;
    return exact;
  }

  std::set<uint32_t, std::greater<>> rates;
  for (const CameraCapability& candidate : offered) rates.insert(candidate.maxFPS);
  if (*rates.rbegin() == 0) return none;

  chosen = {};
  Fit fit = none;
  for (const uint32_t rate : rates) {
    const bool suffices = rate >= wanted.maxFPS || rate == *rates.begin();
    if (covers(fit) || (fit != none && !suffices)) break;
    CameraCapability candidate;
    const Fit candidateFit = choose(offered, rate, wanted, candidate);
    if (fit != none && !covers(candidateFit)) continue;
    fit = candidateFit;
    chosen = candidate;
  }
  if (fit != none && area(chosen) != area(wanted) && wanted.maxFPS >= kLowestUsefulFps) {
    // What has the wanted area and rate only lies the other way.
    const auto sameArea = std::find_if(offered.rbegin(), offered.rend(), [&wanted](const CameraCapability& candidate) {
      return area(candidate) == area(wanted) && candidate.maxFPS == wanted.maxFPS;
    });
    if (sameArea != offered.rend()) chosen = *sameArea;
  }
  WYL_LOG(INFO) << "wanted=" << toString(wanted) << ",chosen=" << toString(chosen) << ",fit=" << fit;
  return fit;
}

void ResolutionFilter::SetTolerances(bool strict) {
  areaFactor_ = strict ? 4.1f : 7.1f;
  maxCutRatio_ = strict ? 0.34f : 5.0f;
}

float ResolutionFilter::ratioOfCutLenth(const CameraCapability& a, const CameraCapability& b) {
  const Size seen = sizeAsFor(a, b);
  const auto [smaller, larger] = std::minmax({1.0 * a.width * seen.height, 1.0 * a.height * seen.width});
  return static_cast<float>(1 - smaller / larger);
}

ResolutionFilter::Fit ResolutionFilter::choose(const std::vector<CameraCapability>& offered, uint32_t fps,
                                               const CameraCapability& wanted, CameraCapability& chosen) const {
  chosen = {};
  Grade best;
  for (const CameraCapability& candidate : offered) {
    if (candidate.maxFPS != fps) continue;
    const Grade grade = gradeOf(candidate, wanted);
    if (std::pair(placeOf(grade.fit), grade.loss) >= std::pair(placeOf(best.fit), best.loss)) continue;
    best = grade;
    chosen = candidate;
  }
  return best.fit;
}

ResolutionFilter::Grade ResolutionFilter::gradeOf(const CameraCapability& offered,
                                                  const CameraCapability& wanted) const {
  const auto [width, height] = sizeAsFor(wanted, offered);
  if (width == wanted.width && height == wanted.height) return {exact};

  const float growth = area(offered) / area(wanted);
  const float cut = ratioOfCutLenth(offered, wanted);
  if (cut > maxCutRatio_ || growth > areaFactor_ || growth * areaFactor_ < 1) return {none};

  if (width >= wanted.width && height >= wanted.height) {
    if (width == wanted.width || height == wanted.height) return {oneSideEqual, cut};
    return cut == 0 ? Grade{largerOfSameRatio, growth} : Grade{larger, cut};
  }
  if (growth > 1) return {none};
  return cut == 0 ? Grade{smallerOfSameRatio, -growth} : Grade{smaller, cut};
}

}  // namespace rtcimp
