#ifndef WYL_IMANNOTATION_H_
#define WYL_IMANNOTATION_H_

#include <cstdint>
#include <string>
#include <vector>

#include "wyl/annotationtool.h"
#include "wyl/export.h"
#include "wyl/imodule.h"
#include "wyl/imwhiteboard.h"
#include "wyl/resultcode.h"
#include "wyl/windowid.h"

namespace qelv::wyl {

class IMAnnotationInternal;
class IVideoRender;

enum class LineArrowType : int32_t { none = 1, begin = 2, end = 4, both = 6 };

/// Whose objects.
enum class ClearType : int32_t { all = 256, mine = 512, others = 1024 };

/// What a hand draws with, for a tool bar to show.
struct WYL_API AnnotationToolbar {
  AnnotationToolType tool = AnnotationToolType::mouse;
  int32_t lineWidth = 1;
  LineArrowType lineArrow = LineArrowType::none;
  tagColor lineColor = {}, fillColor = {};

#ifdef __cpp_impl_three_way_comparison  // Applications may be built as C++17.
  bool operator==(const AnnotationToolbar&) const = default;
#endif
};

/// A hand with tools, for applications that have a pointer and no canvas that makes objects of its own. It draws on a
/// whiteboard, or over the screen or window that somebody shares.
///
///   IMAnnotation* hand = IMAnnotation::create(false, false, true, IMAnnotationInternal::getAnnotationInternal(room));
///   hand->setBoardId("plan");
///   hand->start();
///   hand->setCurrentType(AnnotationToolType::line);
///   hand->TouchDown(10, 10);
///   hand->TouchUp(200, 80);
///
/// Over the screen `id` that somebody else shares, and that is shown here with 640x360:
///
///   hand->setTargetUserId(screen->getOwnerId(id));
///   hand->setTargetId("slides");
///   hand->setAnnotationSize(1280, 720);
///   hand->setDisplayRect(0, 0, 640, 360);
///   hand->setDesktop(0);
///   hand->start();
///
/// Who shares it has a hand with the same target id and size, and no target user. He alone gets what others draw, and
/// paints it on his screen: so everybody sees it in the picture. No listener hears of it.
///
/// The kit paints nothing: `getAnnotationList` tells what is to be seen. Calls answer `WYL_Error_Wrong_Status` before
/// `start` and without a joined room, and `WYL_Error_General` for a whiteboard that is not there.
class WYL_API IMAnnotation : public IModule {
 public:
  /// Null without `drawings`. It lives until `destoryAnnotaion`, at most as long as the room. The flags are for kits
  /// with windows of their own: they change nothing.
  static IMAnnotation* create(bool toolbar, bool usetoolimg, bool own, IMAnnotationInternal* drawings);
  static void destoryAnnotaion(IMAnnotation* annotation);

  static bool isSupported(AnnotationToolType type);

  // Where it draws. Without a board it is a screen or a window, here or at somebody else's.

  virtual void setBoardId(const std::string& boardId) = 0;
  virtual std::string getBoardId() = 0;

  // `WYL_Error_Invalid_Arg` for none. Any other will do for what somebody else shares.

  virtual int setApplicationWindow(WindowId window) = 0;
  virtual int setDesktop(DesktopId desktop) = 0;

  /// Takes the window and its size from a render, which learns of this hand by `IVideoRender::SetAnnotation`, and of
  /// its end by a null one. Null lets the render go.
  virtual void setVideoRender(IVideoRender* render) = 0;

  /// Whether what is drawn on a screen grows and shrinks with its place here, as it does on whiteboards.
  virtual int setZoomMode(bool isZoomed) = 0;

  /// Who shares it; nobody, at first, is the own user. What he draws on his own screen stays with him, and what others
  /// draw there comes to him.
  virtual void setTargetUserId(const std::string& userId) = 0;
  virtual std::string getTargetUserId() = 0;
  virtual bool isSelfTarget() = 0;
  /// A name for what is shared, the same for all who draw on it. An own screen without one takes whatever others draw
  /// here.
  virtual void setTargetId(const std::string& targetId) = 0;
  virtual std::string getTargetId() = 0;
  /// How large it is for all who draw on it.
  virtual void setAnnotationSize(int32_t width, int32_t height) = 0;
  /// Where it is shown here: the pointer has the coordinates of this place.
  virtual void setDisplayRect(int32_t left, int32_t top, int32_t right, int32_t bottom) = 0;

  /// Begins with the mouse, which draws nothing, and a red line of width 2. `WYL_Error_Wrong_Status` before there is a
  /// place to draw on.
  virtual int start() = 0;
  /// What is drawn stays.
  virtual int stop() = 0;

  /// `WYL_Error_Invalid_Arg` for what is no single tool, `WYL_Error_Null_Pointer` for images. A mark goes when its tool
  /// is laid down, with the hand, and when its user draws something else, clears the surface or leaves.
  virtual int setCurrentType(AnnotationToolType type) = 0;
  /// From 1 to 1000, whatever the size in which it is shown.
  virtual int setLineWidth(int32_t width) = 0;
  virtual int setLineArrow(LineArrowType arrow) = 0;
  virtual int setLineColor(uint8_t r, uint8_t g, uint8_t b, uint8_t a) = 0;
  virtual int setFillColor(uint8_t r, uint8_t g, uint8_t b, uint8_t a) = 0;
  virtual AnnotationToolbar getToolbar() = 0;

  // The pointer. An object is there for everybody when it is let go; marks and erasers work while it moves. An eraser
  // takes away what it touches of the own objects, until that is undone. `WYL_Failture` for one beside the surface.

  virtual int TouchDown(int32_t x, int32_t y) = 0;
  virtual int MoveTo(int32_t x, int32_t y) = 0;
  virtual int TouchUp(int32_t x, int32_t y) = 0;

  // On whiteboards only: `WYL_Error_General` elsewhere. Also for a hand that is not started.

  virtual int undo() = 0;
  virtual int redo() = 0;

  /// On whiteboards, always that of the own user, for everybody; elsewhere only here.
  virtual int clear(ClearType type) = 0;

  /// Puts an image onto a whiteboard: a PNG or JPEG file of at most 64 MB, which has to stay where it is. The listener
  /// of the drawings hears of it as if somebody else had drawn it: it is added at once and changes when it has been
  /// uploaded, so that the others can see it. That is tried for half a minute, not counting the time without a
  /// connection; then the image is deleted again. This hand may go before. `WYL_Error_Invalid_Arg` without a name,
  /// `WYL_Error_General` for a file that is no such image, and elsewhere than on whiteboards.
  virtual int setNewfile(const std::string& file) = 0;

  /// As `IMAnnotationInternal::getAnnotationList`.
  virtual int getAnnotationList(std::vector<std::string>& jsons) = 0;

  // What a window in which the application shows a whiteboard has to tell. The listener of `IMWhiteboard` hears it.

  /// The user has closed it: `onCloseBoardNotify`, if the board is an own one. The others go on seeing it until
  /// `closeBoard`.
  virtual int OnWhiteBoardClosed() = 0;
  /// The board was saved as an image, or could not be: `onSaveResultNotify`.
  virtual void OnSaveBmpResult(int32_t result, const std::string& message) = 0;

  // For kits that paint boards and images in windows of their own. This one leaves that to the application: none of
  // these has an effect.

  /// The new window, which is none: 0.
  virtual WindowId createBoardWindow(uint32_t /*x*/, uint32_t /*y*/, uint32_t /*width*/, uint32_t /*height*/,
                                     WindowId /*parent*/) {
    return 0;
  }
  virtual void setBackgroundColor(uint32_t /*color*/) {}
  virtual void setBackgroundImage(const std::string& /*file*/, bool /*flag*/) {}
  virtual int save() { return WYL_Error_Not_Implemented; }
  virtual int uploadImgfile(const std::string& /*file*/, const std::string& /*imageId*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual int downloadImgfile(const std::string& /*imageId*/, const std::string& /*url*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual int resetImgStatus() { return WYL_Success; }
  virtual int reservedCall1() { return WYL_Success; }
  virtual int reservedCall2() { return WYL_Success; }

  // No image can be in hand.

  virtual int selectImg() { return WYL_Error_Null_Pointer; }
  virtual int rotateImg() { return WYL_Failture; }
  virtual int zoomin() { return WYL_Failture; }
  virtual int zoomout() { return WYL_Failture; }
};

}  // namespace qelv::wyl

#endif  // WYL_IMANNOTATION_H_
