#ifndef WYL_VIDEOOPTION_H_
#define WYL_VIDEOOPTION_H_

#include <cstdint>
#include <string>
#include <vector>

#include "wyl/export.h"

namespace qelv::wyl {

/// A published camera or screen has a main stream and up to two smaller ones.
enum class StreamType : int32_t { main = 0, assist1 = 1, assist2 = 2 };

/// Single bits: option sets hold several of them.
enum class VideoQuality : int32_t { low = 1, normal = 2, high = 4 };

enum class VideoRatio : int32_t { r4_3 = 0, r16_9 = 1, cif = 2 };

enum class VideoCodec : int32_t { vp8 = 0, h264 = 1, vp9 = 2, h265 = 3 };

enum class VideoRotation : int32_t { r0 = 0, r90 = 90, r180 = 180, r270 = 270 };

WYL_API std::string toString(VideoCodec codec);

/// A picture size with its frame rate, rotation and crop.
struct WYL_API CameraCapability {
  uint32_t width = 0;
  uint32_t height = 0;
  uint32_t maxFPS = 0;
  uint32_t rotation = 0;  ///< Degrees: 0, 90, 180 or 270.

  /// The part of the frame that is used, in percent of its width and height. All 0: the whole frame.
  float catx = 0;
  float caty = 0;
  float catw = 0;
  float cath = 0;

  bool isEmpty() const { return width == 0 || height == 0; }
};

WYL_API std::string toString(const CameraCapability& capability);

/// The sizes that a capture device offers: a set of rows of the kit's capability table.
class WYL_API VideoDeviceOptions {
 public:
  VideoDeviceOptions() = default;
  explicit VideoDeviceOptions(unsigned int options) : optionset(options) {}

  bool hasQuality(VideoQuality quality) const;
  bool hasCapability(CameraCapability capability) const;
  std::vector<CameraCapability> getCapabilities() const;

  /// Adds sizes to the set; a size that the table does not know is left out. Returns 0.
  int setCapabilities(const std::vector<CameraCapability>& capabilities);

  static VideoQuality getQualityByCapability(const CameraCapability& capability);
  static VideoRatio getRatioByCapability(const CameraCapability& capability);

  /// The first size of a quality with the wanted ratio; without one, the first size of that quality.
  static CameraCapability getDefaultCapability(VideoQuality quality, VideoRatio ratio);

  uint32_t optionset = 0;
};

/// What a camera or screen publishes: size and codec of each stream, ratio and rotation. `optionset` is the word that
/// travels to the other participants, who choose from it which stream to receive.
class WYL_API PublishVideoOptions {
 public:
  PublishVideoOptions() = default;
  explicit PublishVideoOptions(unsigned int options) : optionset(options) {}

  bool hasQuality(VideoQuality quality) const;

  void setRatio(VideoRatio ratio);
  VideoRatio getRatio() const;
  void setRotation(VideoRotation rotation);
  VideoRotation getRotation() const;

  /// Without a size, the quality and the ratio set before choose one. Only an unknown stream is refused
  /// (`WYL_Error_Invalid_Arg`).
  int setStreamOptions(StreamType stream, VideoQuality quality, VideoCodec codec);
  int setStreamOptions(StreamType stream, const CameraCapability& capability, VideoCodec codec);

  VideoQuality getStreamQuality(StreamType stream) const;
  VideoCodec getStreamCodec(StreamType stream) const;
  int getStreamPayload(StreamType stream) const;
  CameraCapability getStreamCapability(StreamType stream) const;

  bool hasMainStream() const { return !mainStreamCap.isEmpty(); }
  bool hasAssist1() const { return !ass1StreamCap.isEmpty(); }
  bool hasAssist2() const { return !ass2StreamCap.isEmpty(); }

  /// Fits the streams to the sizes of a device (a `VideoDeviceOptions::optionset`) and drops streams that became equal.
  void normalize(unsigned int deviceOptions);

  /// The stream that a receiver who wants `quality` should subscribe; with `must` an exact match goes first.
  StreamType getPrioritySubscribeStream(VideoQuality quality, bool must) const;

  bool isCodecHWSupported(StreamType stream) const;
  bool isCodecSupported(StreamType stream) const;

  uint32_t optionset = 0;
  CameraCapability mainStreamCap;
  CameraCapability ass1StreamCap;
  CameraCapability ass2StreamCap;
};

WYL_API std::string toString(const PublishVideoOptions& options);

}  // namespace qelv::wyl

#endif  // WYL_VIDEOOPTION_H_
