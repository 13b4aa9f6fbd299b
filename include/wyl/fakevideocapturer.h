#ifndef WYL_FAKEVIDEOCAPTURER_H_
#define WYL_FAKEVIDEOCAPTURER_H_

#include <cstddef>
#include <cstdint>

#include "wyl/export.h"
#include "wyl/fourcc.h"

namespace qelv::wyl {

/// A camera that the application feeds: with the pictures of a file, of a game, of a device that the kit does not know.
///
///   FakeVideoCapturer* capturer = FakeVideoCapturer::Create(nullptr, FourCC::NV12, /*isScreen=*/false);
///   Camera camera;
///   camera.id = "anna_player";  // Any that is nobody else's.
///   camera.publishedQualities.setStreamOptions(StreamType::main, {1280, 720, 30}, VideoCodec::vp8);
///   IMVideo::getVideo(room)->publishLocalCamera(camera, capturer);
///   while (playing) capturer->inputCapturedFrame(time, FourCC::NV12, 1280, 720, data, size, 0, false);
///
/// Pictures are taken as long as somebody shows or sends them: `WYL_Error_Wrong_Status` otherwise, so that the
/// application may go on feeding all the time. They are copied during the call. A slide needs to be fed only once: the
/// last picture is shown again twice a second until the next one comes, except where pictures are encoded already. The
/// functions may be called from any thread.
class WYL_API FakeVideoCapturer {
 public:
  /// Called on "SignalThread", one call at a time. May call the kit; must not block.
  class Listener {
   public:
    virtual ~Listener() = default;
    /// Pictures are wanted from now on. What it answers does not matter.
    virtual bool onStart() { return true; }
    virtual void onStop() {}
  };

  /// `format` is what will be fed. With H264 and H265 that is video which is already encoded, and is sent as it is.
  /// With `isScreen` the pictures are not cut, and surplus ones are left out.
  static FakeVideoCapturer* Create(Listener* listener, FourCC format, bool isScreen);
  static FakeVideoCapturer* Create(Listener* listener, bool isScreen) {
    return Create(listener, FourCC::I420, isScreen);
  }

  /// The listener is not called after this returns. Who still shows the capturer's video keeps its last picture.
  static void Destroy(FakeVideoCapturer* capturer);

  virtual bool isRunning() const = 0;

  // One picture. `pts` is its time in nanoseconds, or 0 for now. `rotation` (0, 90, 180, 270) is how far it has to be
  // turned clockwise to be upright. `WYL_Error_Invalid_Arg` when the data do not hold such a picture.

  /// Without gaps between the rows, but for RGB formats: there each row has `size / height` bytes. FourCC::BG24 begins
  /// with the lowest row. `mirror` counts for RGB formats.
  virtual int inputCapturedFrame(uint64_t pts, FourCC format, int width, int height, const uint8_t* data, size_t size,
                                 int rotation, bool mirror) = 0;
  /// `stride` is the number of pixels from one row to the next.
  virtual int inputYUVFrame(uint64_t pts, FourCC format, int width, int height, int stride, const uint8_t* data,
                            size_t size, int rotation, bool mirror) = 0;
  /// NV12 or NV21 in two places.
  virtual int inputYUVFrame(uint64_t pts, FourCC format, int width, int height, int stride, const uint8_t* yPlane,
                            const uint8_t* uvPlane, int rotation, bool mirror) = 0;
  /// A bitmap file of 24 or 32 bits a pixel, up to 1920x1080: `WYL_Error_Wrong_Status` for a larger one,
  /// `WYL_Error_General` when it ends with its header.
  virtual int inputCapturedBmpFrame(const uint8_t* data, unsigned size) = 0;

  /// All of one picture as H.264 or H.265, each part after a start code. For capturers of these formats;
  /// `WYL_Error_Not_Implemented` for others. Who begins to watch, or has lost something, sees nothing until the next
  /// key frame: let there be one every few seconds, and no frames that refer to later ones. Encode 4:2:0 with 8 bits
  /// ("yuv420p"): others may see nothing of anything else.
  virtual int inputEncodedFrame(uint64_t pts, int width, int height, const uint8_t* data, size_t size) = 0;

  virtual FourCC getFourFormat() const = 0;
  virtual int setFourFormat(FourCC format) = 0;

  /// Whether the video turns upright when the pictures are higher than wide.
  virtual void enableLandscape(bool landscape) = 0;
  virtual bool isLandscape() const = 0;

 protected:
  virtual ~FakeVideoCapturer() = default;
};

}  // namespace qelv::wyl

#endif  // WYL_FAKEVIDEOCAPTURER_H_
