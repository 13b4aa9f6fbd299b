#ifndef WYL_IVIDEORENDER_H_
#define WYL_IVIDEORENDER_H_

#include <string>

#include "wyl/destroynotify.h"
#include "wyl/export.h"
#include "wyl/ivideoframe.h"
#include "wyl/resultcode.h"

// See destroynotify.h.
#pragma push_macro("DestroyNotify")
#undef DestroyNotify

namespace qelv::wyl {

class IMAnnotation;

/// Where a video is shown: a window, a file, a texture. The application writes it and gives it to a module.
///
///   class View : public qelv::wyl::IVideoRender {
///    public:
///     ~View() override { notifyDestroy(); }
///     int SetSize(int width, int height) override { return 0; }
///     int RenderFrame(const qelv::wyl::IVideoFrame* frame) override { return paint(frame); }
///   };
///
/// Pictures come on threads of the kit, one at a time, which carry those of everybody: do not block them, nor wait for
/// a thread that may be calling the kit. From there, call only `detachRender`, which takes effect right after.
///
/// What it returns does not matter. It may be deleted at any time: its destructor begins with `notifyDestroy()`, after
/// which no picture comes.
class WYL_API IVideoRender : public DestroyNotify {
 public:
  /// Before the first picture, and before the first one of another size.
  virtual int SetSize(int width, int height) = 0;

  /// `frame` is valid during the call; `Clone` keeps it. When the video ends, or is taken away from this render, a last
  /// picture is black: `IVideoFrame::getBlackFrame()`, which comes with a size of its own and without `SetSize`.
  virtual int RenderFrame(const IVideoFrame* frame) = 0;

  virtual int Reserved1(bool /*value*/) { return WYL_Error_Not_Implemented; }
  virtual int Reserved2(void* /*data*/, int /*value*/) { return WYL_Error_Not_Implemented; }

  // For renders on which participants draw.

  /// The window that shows the video.
  virtual int GetWindowId(int* /*windowId*/) { return WYL_Error_Not_Implemented; }
  virtual int GetWindowSize(int* /*width*/, int* /*height*/) { return WYL_Error_Not_Implemented; }
  virtual int SetAnnotation(IMAnnotation* /*annotation*/) { return WYL_Error_Not_Implemented; }

  virtual int Reserved3(void* /*data*/) { return WYL_Error_Not_Implemented; }
  virtual int Reserved4(void* /*data*/) { return WYL_Error_Not_Implemented; }
  virtual int Reserved5(void* /*data*/) { return WYL_Error_Not_Implemented; }
  virtual int Reserved6() { return WYL_Error_Not_Implemented; }
  virtual bool Reserved7() { return false; }

  /// Writes a picture to a file, from within `RenderFrame` or later: a bitmap when the name ends in ".bmp", else a JPEG
  /// whose `quality` is from 1 to 100. `WYL_Error_Invalid_Arg` when the file cannot be written.
  static int Save2Image(const IVideoFrame* frame, const std::string& file, int quality);
};

}  // namespace qelv::wyl

#pragma pop_macro("DestroyNotify")

#endif  // WYL_IVIDEORENDER_H_
