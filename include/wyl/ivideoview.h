#ifndef WYL_IVIDEOVIEW_H_
#define WYL_IVIDEOVIEW_H_

#include "wyl/export.h"
#include "wyl/ivideorender.h"

namespace qelv::wyl {

/// Views that show a video inside a window of the application, of whatever toolkit it is. They are in a library of
/// their own: link `wylsdk::objc`.
///
/// The main thread must run the loop of GLib, as Qt and GTK do, or that of `NSRunLoop`.
class WYL_API IVideoView {
 public:
  static IVideoView* instance();

  /// Fills `parent` with a view and follows its size: what the video leaves of it is blue. `parent` is the X window of
  /// a widget, as a pointer: with Qt, `reinterpret_cast<void*>(widget->winId())`. Null when there is no display, or no
  /// such window.
  ///
  /// The render is the caller's. Its view lives as long: delete it on the main thread before the window goes.
  ///
  /// For the main thread.
  virtual IVideoRender* createRender(void* parent) = 0;

 protected:
  ~IVideoView() = default;
};

}  // namespace qelv::wyl

#endif  // WYL_IVIDEOVIEW_H_
