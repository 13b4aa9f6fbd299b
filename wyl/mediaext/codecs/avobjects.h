#ifndef WYL_MEDIAEXT_CODECS_AVOBJECTS_H_
#define WYL_MEDIAEXT_CODECS_AVOBJECTS_H_

extern "C" {
#include <libavcodec/avcodec.h>
}

#include <memory>

namespace rtcimp {

struct FreeAv {
  void operator()(AVBufferRef* buffer) const { av_buffer_unref(&buffer); }
  void operator()(AVCodecContext* codec) const { avcodec_free_context(&codec); }
  void operator()(AVFrame* frame) const { av_frame_free(&frame); }
  void operator()(AVPacket* packet) const { av_packet_free(&packet); }
};

/// An object of the library of codecs.
template <typename Object>
using Av = std::unique_ptr<Object, FreeAv>;

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CODECS_AVOBJECTS_H_
