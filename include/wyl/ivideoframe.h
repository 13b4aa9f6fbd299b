#ifndef WYL_IVIDEOFRAME_H_
#define WYL_IVIDEOFRAME_H_

#include <cstddef>
#include <cstdint>

#include "wyl/export.h"

namespace qelv::wyl {

/// One picture: a plane of brightness (Y) and two of colour (U, V) with half its width and height, rounded up.
///
/// Copies and cuts are new frames, which the caller deletes. They are valid for as long as that takes, whatever becomes
/// of the frame that they came from.
class WYL_API IVideoFrame {
 public:
  virtual ~IVideoFrame() = default;

  virtual int width() const = 0;
  virtual int height() const = 0;

  /// A picture in memory of the graphics card. It has no planes here, but everything else works.
  virtual bool isNativeFrame() const = 0;

  /// Null without planes. A row begins `stride` bytes after the one above.
  virtual const uint8_t* dataY() const = 0;
  virtual const uint8_t* dataU() const = 0;
  virtual const uint8_t* dataV() const = 0;

  /// To draw into the picture. While others use its memory, the frame gets its own first: ask for the planes and
  /// strides that you read only after that.
  virtual uint8_t* mutableDataY() = 0;
  virtual uint8_t* mutableDataU() = 0;
  virtual uint8_t* mutableDataV() = 0;

  virtual int strideY() const = 0;
  virtual int strideU() const = 0;
  virtual int strideV() const = 0;

  /// By how many degrees (0, 90, 180 or 270) the picture is to be turned clockwise when it is shown.
  virtual int rotation() const = 0;

  /// The same picture again, without copying it.
  virtual IVideoFrame* Clone() const = 0;

  /// Writes packed pixels: `fourcc` is a format such as `FourCC::ARGB`, `stride` the bytes from one row to the next;
  /// a negative one writes the rows from bottom to top. Returns the bytes needed, `stride` times the height, and writes
  /// nothing when `bufferSize` is less; 0 for a format that there is not.
  virtual int ConvertToRGB(uint32_t fourcc, uint8_t* buffer, size_t bufferSize, int stride) const = 0;

  /// A part of the picture; null when it is not inside.
  virtual IVideoFrame* CopyRange(int x, int y, int w, int h) const = 0;

  virtual int Reserved() const { return 0; }

  /// The picture in another size. `interpolate` makes it smooth; `crop` cuts its edges to keep the proportions. Null
  /// for a size without pixels.
  virtual IVideoFrame* Stretch(int width, int height, bool interpolate, bool crop) const = 0;

  /// As `Clone`.
  virtual IVideoFrame* Copy() const = 0;

  /// When it was captured, in microseconds of a clock that only runs forward.
  virtual int64_t timestampUs() const = 0;

  /// A frame of `width` x `height` from the upper left part of a picture in the format `fourcc`: one of `FourCC`, or
  /// any other code of 8-bit pictures that libyuv reads. Null when the picture is smaller or `size` bytes do not hold
  /// it, or the format is unknown.
  static IVideoFrame* CreateFrame(uint32_t fourcc, const uint8_t* data, int size, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t width, uint32_t height);

  /// The same for complete pictures in memory; those in `FourCC::NV12` have their colours at `uvData`.
  static IVideoFrame* CreateFrame(uint32_t fourcc, const uint8_t* data, const uint8_t* uvData, uint32_t srcWidth,
                                  uint32_t srcHeight, uint32_t width, uint32_t height);

  /// 160x120 black pixels, always the same frame. It is the kit's: never delete it.
  static const IVideoFrame* getBlackFrame();
};

}  // namespace qelv::wyl

#endif  // WYL_IVIDEOFRAME_H_
