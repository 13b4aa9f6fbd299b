#ifndef WYL_WYLBASE_PEERCONNECTION_TRACKS_RESOLUTIONFILTER_H_
#define WYL_WYLBASE_PEERCONNECTION_TRACKS_RESOLUTIONFILTER_H_

#include <cstdint>
#include <vector>

#include "wyl/videooption.h"

namespace rtcimp {

/// Chooses what a camera is opened with, so that its picture can be cropped and scaled to the wanted one with little
/// loss. One thread at a time.
class ResolutionFilter {
 public:
  /// How the choice serves. Everything but `none` means found.
  enum Fit {
    none = 0,
    exact = 1,
    smallerOfSameRatio = 2,
    largerOfSameRatio = 3,
    oneSideEqual = 4,
    smaller = 5,
    larger = 6,
  };

  /// Answers a `Fit`. `chosen` becomes empty when nothing suits; a list or a wish that makes no sense leaves it alone.
  ///
  /// The frame rate is chosen first: the highest that has a size which covers the wanted one, among those that suffice.
  /// Where none has, the highest with a smaller size, which will be enlarged.
  int GetRealCaptureFormate(const std::vector<qelv::wyl::CameraCapability>& offered,
                            const qelv::wyl::CameraCapability& wanted, qelv::wyl::CameraCapability& chosen) const;

  /// True, as at first: a choice has a quarter to four times the wanted area and loses a third at most when cropped.
  /// False: a seventh to seven times, and any loss.
  void SetTolerances(bool strict);

  /// The share of a picture that is lost when it is cropped to the shape of the other.
  static float ratioOfCutLenth(const qelv::wyl::CameraCapability& a, const qelv::wyl::CameraCapability& b);

 private:
  struct Grade {
    Fit fit = none;
    float loss = 0;  ///< Between choices of the same fit.
  };
  Grade gradeOf(const qelv::wyl::CameraCapability& offered, const qelv::wyl::CameraCapability& wanted) const;
  Fit choose(const std::vector<qelv::wyl::CameraCapability>& offered, uint32_t fps,
             const qelv::wyl::CameraCapability& wanted, qelv::wyl::CameraCapability& chosen) const;

  float areaFactor_ = 4.1f;
  float maxCutRatio_ = 0.34f;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_TRACKS_RESOLUTIONFILTER_H_
