/*
 * Packs the video options of a device and of a publication into one option word each and reads
 * them back. A device's word tells which rows of the capability table it offers. A publication's
 * word holds a row and a codec for each stream, while the exact sizes stand beside it in the
 * stream fields; `setStreamOptions` changes both together. `normalize` fits a publication to a
 * device, and `getPrioritySubscribeStream` chooses the stream to receive. Set ratio and rotation
 * before choosing a size by quality, because that choice reads them.
 */
#include "wyl/videooption.h"

#include <algorithm>
#include <deque>
#include <iterator>
#include <utility>

#include "rtc_base/strings/string_builder.h"
#include "wyl/log/log.h"
#include "wyl/resultcode.h"
#include "wyl/wylcommon/text/format.h"
#include "wyl/wylcommon/values/capabilitytable.h"
#include "wyl/wylcommon/values/codecfacts.h"

namespace qelv::wyl {
namespace {

using rtcimp::CapabilityTable;

// Both option words begin with two bits of ratio and three of quality. A device then has a bit for each row of the
// capability table, a publication a byte for each stream and the rotation.
constexpr uint32_t kRatioMask = 0x3;
constexpr uint32_t kQualityMask = 0x7 << 2;
constexpr int kFirstRowBit = 5;
// The three stream bytes fill bits 5 to 12, 13 to 20 and 21 to 28, which leaves bits 29 and 30 for
// quarter turns.
constexpr int kRotationShift = 29;
constexpr uint32_t kRotationMask = 0x3u << kRotationShift;
constexpr uint32_t kUpright = 0x1u << kRotationShift;  // A stream that is higher than wide counts as turned by 90.

uint32_t qualityBit(VideoQuality quality) { return static_cast<uint32_t>(quality) << 2; }

constexpr StreamType kStreams[] = {StreamType::main, StreamType::assist1, StreamType::assist2};
// Indexed by the number of the `StreamType`, so the order here must follow the enum's values, as
// the bytes in `shiftOf` do.
constexpr CameraCapability PublishVideoOptions::*kStreamSizes[] = {
    &PublishVideoOptions::mainStreamCap, &PublishVideoOptions::ass1StreamCap, &PublishVideoOptions::ass2StreamCap};

bool exists(StreamType stream) { return static_cast<size_t>(stream) < std::size(kStreamSizes); }

/// A stream's byte holds two bits of codec and the number of the bit that a device has for the row of its size. It is 0
/// when there is no such stream. An unknown stream reads the last byte.
int shiftOf(StreamType stream) { return kFirstRowBit + 8 * std::min(static_cast<uint32_t>(stream), 2u); }

uint32_t streamByte(uint32_t optionset, StreamType stream) { return optionset >> shiftOf(stream) & 0xff; }

// `value` must fit in eight bits, or it would spill into the bits above the stream's byte.
void setStreamByte(uint32_t& optionset, StreamType stream, uint32_t value) {
  optionset = (optionset & ~(0xffu << shiftOf(stream))) | value << shiftOf(stream);
}

/// An engine option can hold any number as the codec to publish; whatever is unknown means VP8.
uint32_t codecBits(VideoCodec codec) { return rtcimp::factsOf(codec).name ? static_cast<uint32_t>(codec) : 0; }
static_assert(std::size(rtcimp::kVideoCodecs) <= 4, "A stream's byte has no room for more.");

// Collects the qualities anew from the streams that exist, so a quality that no stream has any
// longer disappears from the word.
uint32_t qualityBits(const PublishVideoOptions& options) {
  uint32_t bits = 0;
  for (const StreamType stream : kStreams) {
    if (streamByte(options.optionset, stream) != 0) bits |= qualityBit(options.getStreamQuality(stream));
  }
  return bits;
}

// Judges the picture after its rotation: 640 x 480 turned by 90 counts as upright, and a square
// never does.
bool isUpright(const CameraCapability& size) {
  const bool isTurned = size.rotation != 0 && size.rotation != 180;
  return isTurned ? size.height < size.width : size.width < size.height;
}

struct Candidate {
  StreamType stream;
  VideoQuality quality;
  bool inHardware;
};

/// The streams whose codec this platform can receive, those in hardware first.
std::deque<Candidate> receivableStreams(const PublishVideoOptions& options) {
  // Hardware streams go in at the front and so end up in reverse: with all three in hardware the
  // order is assist2, assist1, main. Software streams follow in the order of `kStreams`.
  // `getPrioritySubscribeStream` walks this list in both directions.
  std::deque<Candidate> candidates;
  for (const StreamType stream : kStreams) {
    if (streamByte(options.optionset, stream) == 0) continue;
    if (options.isCodecHWSupported(stream)) {
      candidates.push_front({stream, options.getStreamQuality(stream), true});
    } else if (options.isCodecSupported(stream)) {
      candidates.push_back({stream, options.getStreamQuality(stream), false});
    }
  }
  return candidates;
}

}  // namespace

std::string toString(VideoCodec codec) {
  const char* const word = rtcimp::factsOf(codec).word;
  return word ? word : "none";
}

std::string toString(const CameraCapability& capability) {
  char text[49];
  rtcimp::SafeSnprintf(text, sizeof(text), "[ %u * %u, %u,:%.0f,%.0f,%.0f,%.0f]", capability.width, capability.height,
                       capability.maxFPS, capability.catx, capability.caty, capability.catw, capability.cath);
  return text;
}

std::string toString(const PublishVideoOptions& options) {
  const auto describe = [&options](StreamType stream) {
    return toString(options.getStreamCapability(stream)) + toString(options.getStreamCodec(stream));
  };
  std::string names = "main";
  std::string streams = describe(StreamType::main);
  if (options.hasAssist1()) {
    names += ",ass1";
    streams += "," + describe(StreamType::assist1);
  }
  if (options.hasAssist2()) {
    names += ",ass2";
    streams += "," + describe(StreamType::assist2);
  }
  return "Quality:[" + names + "], Stream:[" + streams + "]";
}

bool VideoDeviceOptions::hasQuality(VideoQuality quality) const { return (optionset & qualityBit(quality)) != 0; }

bool VideoDeviceOptions::hasCapability(CameraCapability capability) const {
  const auto row = CapabilityTable::Current().find(capability);
  // Row 3, for example, is bit 8. A size that the table lacks counts as not offered.
  return row && (optionset >> (kFirstRowBit + *row) & 1) != 0;
}

std::vector<CameraCapability> VideoDeviceOptions::getCapabilities() const {
  const CapabilityTable table = CapabilityTable::Current();
  std::vector<CameraCapability> capabilities;
  for (int row = 0; row < 3 * CapabilityTable::kRowsPerQuality; ++row) {
    const bool isOffered = (optionset >> (kFirstRowBit + row) & 1) != 0;
    if (isOffered && !table.rows[row].isEmpty()) capabilities.push_back(table.rows[row]);
  }
  return capabilities;
}

// Adds to what is set already and clears nothing. Sizes missing from the table are passed over,
// and the result is success even then; the log shows which were taken.
int VideoDeviceOptions::setCapabilities(const std::vector<CameraCapability>& capabilities) {
  const CapabilityTable table = CapabilityTable::Current();
  rtc::StringBuilder known;
  for (const CameraCapability& capability : capabilities) {
    const auto row = table.find(capability);
    if (!row) continue;
    const int bit = kFirstRowBit + *row;
    optionset |= 1u << bit | qualityBit(CapabilityTable::qualityOf(*row));
    known << "w:" << capability.width << ",h:" << capability.height << ",idx:" << bit << "\n";
  }
  WYL_LOG_OF(this, INFO) << "caps:" << capabilities.size() << "\n" << known.str();
  return WYL_Success;
}

VideoQuality VideoDeviceOptions::getQualityByCapability(const CameraCapability& capability) {
  return CapabilityTable::qualityOf(CapabilityTable::Current().findNearest(capability));
}

VideoRatio VideoDeviceOptions::getRatioByCapability(const CameraCapability& capability) {
  for (const VideoRatio ratio : {VideoRatio::r16_9, VideoRatio::cif}) {
    if (rtcimp::hasRatio(capability, ratio)) return ratio;
  }
  return VideoRatio::r4_3;
}

CameraCapability VideoDeviceOptions::getDefaultCapability(VideoQuality quality, VideoRatio ratio) {
  const CapabilityTable table = CapabilityTable::Current();
  const auto first = table.rows.begin() + CapabilityTable::firstRowOf(quality);
  // The last row of the quality stays outside the search and is never the default.
  const auto end = first + CapabilityTable::kRowsPerQuality - 1;
  auto row = std::find_if(first, end, [ratio](const auto& size) { return rtcimp::hasRatio(size, ratio); });
  // When no row has the ratio, the first filled one of this quality will do. If there is none
  // either, the result is an empty capability.
  if (row == end) row = std::find_if(first, end, [](const auto& size) { return !size.isEmpty(); });
  return row == end ? CameraCapability() : *row;
}

bool PublishVideoOptions::hasQuality(VideoQuality quality) const { return (optionset & qualityBit(quality)) != 0; }

void PublishVideoOptions::setRatio(VideoRatio ratio) {
  optionset = (optionset & ~kRatioMask) | (static_cast<uint32_t>(ratio) & kRatioMask);
}

VideoRatio PublishVideoOptions::getRatio() const { return static_cast<VideoRatio>(optionset & kRatioMask); }

// Stores quarter turns: 90 becomes 1 and 270 becomes 3. Whatever is not 0, 90, 180 or 270 is
// stored as 0, negative numbers too, since they turn huge as unsigned ones.
void PublishVideoOptions::setRotation(VideoRotation rotation) {
  const auto degrees = static_cast<uint32_t>(rotation);
  const uint32_t quarters = degrees % 90 == 0 && degrees < 360 ? degrees / 90 : 0;
  optionset = (optionset & ~kRotationMask) | quarters << kRotationShift;
}

VideoRotation PublishVideoOptions::getRotation() const {
  return static_cast<VideoRotation>(90 * ((optionset & kRotationMask) >> kRotationShift));
}

int PublishVideoOptions::setStreamOptions(StreamType stream, VideoQuality quality, VideoCodec codec) {
  CameraCapability capability = VideoDeviceOptions::getDefaultCapability(quality, getRatio());
  // `kUpright` is the lower rotation bit, set for 90 (1) and 270 (3) but not for 180 (2), so
  // exactly the sideways turns swap the sides.
  if ((optionset & kUpright) != 0) std::swap(capability.width, capability.height);
  return setStreamOptions(stream, capability, codec);
}

int PublishVideoOptions::setStreamOptions(StreamType stream, const CameraCapability& capability, VideoCodec codec) {
  const int type = static_cast<int>(stream);
  if (!exists(stream)) {
    WYL_LOG_OF(this, ERROR) << "no such stream,type=" << type;
    return WYL_Error_Invalid_Arg;
  }

  const CapabilityTable table = CapabilityTable::Current();
  CameraCapability size = capability;
  table.align(size);
  // An unknown size is logged but still used: the stream's field keeps it, while the word gets the
  // nearest row.
  if (!table.find(size)) {
    WYL_LOG_OF(this, ERROR) << "type=" << type << ",NotSupportResolution cap=" << size.width << "x" << size.height;
  }
  if (size.width == 0) size.width = 640;
  if (size.height == 0) size.height = 480;
  WYL_LOG_OF(this, INFO) << "type=" << type << ",new cap=" << toString(size) << ",acap=" << toString(capability)
                         << ",mainStreamCap=" << toString(mainStreamCap) << ",ass1StreamCap=" << toString(ass1StreamCap)
                         << ",ass2StreamCap=" << toString(ass2StreamCap);
  this->*kStreamSizes[type] = size;

  const int row = table.findNearest(size);
  if (streamByte(optionset, stream) != 0) optionset &= ~kRotationMask;  // It belonged to the earlier size.
  // Codec 0 in row 4 gives (5 + 4) << 2 = 36. Since the bit number is at least 5, the byte is at
  // least 20 and can't be mistaken for the 0 of an absent stream, even with codec 0 in row 0.
  setStreamByte(optionset, stream, codecBits(codec) | (kFirstRowBit + row) << 2);
  // Has to follow the new byte, because the qualities are read from the bytes.
  optionset = (optionset & ~kQualityMask) | qualityBits(*this);
  if (isUpright(size) && table.rows[row].width > table.rows[row].height) optionset |= kUpright;
  return WYL_Success;
}

VideoQuality PublishVideoOptions::getStreamQuality(StreamType stream) const {
  const uint32_t byte = streamByte(optionset, stream);
  if (byte == 0) return VideoQuality::low;
  // Undoes the packing: 36 >> 2 is 9, and 9 - 5 is row 4.
  return CapabilityTable::qualityOf(static_cast<int>(byte >> 2 & 0x1f) - kFirstRowBit);
}

// An absent stream has the byte 0 and so reads as codec 0; test for the stream first where that
// matters.
VideoCodec PublishVideoOptions::getStreamCodec(StreamType stream) const {
  return static_cast<VideoCodec>(streamByte(optionset, stream) & 0x3);
}

int PublishVideoOptions::getStreamPayload(StreamType stream) const {
  const VideoCodec codec = getStreamCodec(stream);
  const int payload = rtcimp::getPayloadType(codec);
  return payload != 0 ? payload : rtcimp::factsOf(codec).usualPayloadType;
}

CameraCapability PublishVideoOptions::getStreamCapability(StreamType stream) const {
  return exists(stream) ? this->*kStreamSizes[static_cast<size_t>(stream)] : CameraCapability();
}

// Replaces sizes that the device does not offer, then drops streams that have become the same. A
// stream keeps its size when `getBestCapability` finds nothing.
void PublishVideoOptions::normalize(unsigned int deviceOptions) {
  const VideoDeviceOptions device(deviceOptions);
  const std::vector<CameraCapability> offered = device.getCapabilities();
  for (const StreamType stream : kStreams) {
    const CameraCapability capability = getStreamCapability(stream);
    WYL_LOG_OF(this, INFO) << ",cap:" << toString(capability);
    if (capability.isEmpty() || device.hasCapability(capability)) continue;
    const CameraCapability best = rtcimp::getBestCapability(offered, capability, getRatio(), false);
    if (!best.isEmpty()) setStreamOptions(stream, best, getStreamCodec(stream));
  }

  // Streams may have become equal.
  const auto byteOf = [this](StreamType stream) { return streamByte(optionset, stream); };
  const auto dropAssist2 = [this] {
    setStreamByte(optionset, StreamType::assist2, 0);
    ass2StreamCap = CameraCapability();
  };
  const uint32_t last = byteOf(StreamType::assist2);
  // Equal bytes mean the same codec and row. The quality bits stay right after a stream is
  // dropped, because its twin still has that quality.
  if (last == byteOf(StreamType::main) || last == byteOf(StreamType::assist1)) dropAssist2();
  if (byteOf(StreamType::assist1) != byteOf(StreamType::main)) return;
  // With bytes 36, 36 and 40, assist2 moves up and leaves 36, 40 and 0. If assist2 was dropped
  // just above, its 0 and its empty size move up, and only main remains. The copy must come before
  // the drop.
  setStreamByte(optionset, StreamType::assist1, byteOf(StreamType::assist2));
  ass1StreamCap = ass2StreamCap;
  dropAssist2();
}

StreamType PublishVideoOptions::getPrioritySubscribeStream(VideoQuality quality, bool must) const {
  const std::deque<Candidate> candidates = receivableStreams(*this);
  if (must) {
    for (const Candidate& candidate : candidates) {
      if (candidate.quality != quality) continue;
      WYL_LOG_OF(this, INFO) << "must stream=" << static_cast<int>(candidate.stream);
      return candidate.stream;
    }
  }
  // Runs from the back, so software streams come first, the last of them leading, and must reach
  // the wanted quality. Hardware streams follow in the order of `kStreams` and are taken at any
  // quality. With main and assist1 in software and only main good enough, assist1 is passed over
  // and main returned.
  for (auto candidate = candidates.rbegin(); candidate != candidates.rend(); ++candidate) {
    if (!candidate->inHardware && candidate->quality < quality) continue;
    WYL_LOG_OF(this, INFO) << (candidate->inHardware ? "hw stream=" : "quality stream=")
                           << static_cast<int>(candidate->stream);
    return candidate->stream;
  }
  WYL_LOG_OF(this, INFO) << "default stream=main";
  // Reached when no stream can be received in hardware and no software stream has the quality. The
  // caller gets main even if its codec is not supported here.
  return StreamType::main;
}

bool PublishVideoOptions::isCodecHWSupported(StreamType stream) const {
  return rtcimp::IsVideoCodecHWSupported(getStreamCodec(stream));
}

bool PublishVideoOptions::isCodecSupported(StreamType stream) const {
  return rtcimp::factsOf(getStreamCodec(stream)).isChosen;
}

}  // namespace qelv::wyl
