#ifndef WYL_ANNOTATION_ANNOTATIONCAPTURE_H_
#define WYL_ANNOTATION_ANNOTATIONCAPTURE_H_

#include <cstdint>
#include <string>
#include <vector>

#include "wyl/annotation/annotationobject.h"
#include "wyl/annotation/screendrawing.h"
#include "wyl/imannotation.h"
#include "wyl/ivideorender.h"

namespace rtcimp {

class AnnotationInternalImp;

/// Makes objects of what a pointer does. Belongs to the drawings of its room.
class AnnotationCapture final : public qelv::wyl::IMAnnotation, private qelv::wyl::DestroyNotify::IListener {
 public:
  AnnotationCapture(AnnotationInternalImp& drawings, RoomServices& room) : drawings_(drawings), screen_(room) {}
  ~AnnotationCapture() override { AnnotationCapture::setVideoRender(nullptr); }

  AnnotationInternalImp& drawings() const { return drawings_; }

  /// What somebody draws on the own screen that is called `targetId`, if this is the place.
  void HandleAnnotation(const room_pdu::AnnotationMsgInternal& message, const std::string& userId,
                        const DrawnBytes::Share& share);

  void onUserLeft(const std::string& userId) { screen_.history().takeHighlight(userId); }

  /// The tool that is in hand, so that no mark stays.
  void layDown();

  // IModule
  qelv::wyl::IRoom* getRoom() override;
  qelv::wyl::IMUserManager* getUserManager() override;
  bool isSelfUser(const std::string& userId) override;
  bool isSelfDevice(const std::string& deviceId) override;
  std::string getOwnerId(const std::string& deviceId) override;
  std::string getOwnerName(const std::string& deviceId) override;

  // IMAnnotation
  void setBoardId(const std::string& boardId) override;
  std::string getBoardId() override;
  int setApplicationWindow(qelv::wyl::WindowId window) override;
  int setDesktop(qelv::wyl::DesktopId desktop) override;
  void setVideoRender(qelv::wyl::IVideoRender* render) override;
  int setZoomMode(bool isZoomed) override;
  void setTargetUserId(const std::string& userId) override;
  std::string getTargetUserId() override;
  bool isSelfTarget() override;
  void setTargetId(const std::string& targetId) override;
  std::string getTargetId() override;
  void setAnnotationSize(int32_t width, int32_t height) override;
  void setDisplayRect(int32_t left, int32_t top, int32_t right, int32_t bottom) override;
  int start() override;
  int stop() override;
  int setCurrentType(qelv::wyl::AnnotationToolType type) override;
  int setLineWidth(int32_t width) override;
  int setLineArrow(qelv::wyl::LineArrowType arrow) override;
  int setLineColor(uint8_t r, uint8_t g, uint8_t b, uint8_t a) override;
  int setFillColor(uint8_t r, uint8_t g, uint8_t b, uint8_t a) override;
  qelv::wyl::AnnotationToolbar getToolbar() override;
  int TouchDown(int32_t x, int32_t y) override;
  int MoveTo(int32_t x, int32_t y) override;
  int TouchUp(int32_t x, int32_t y) override;
  int undo() override;
  int redo() override;
  int clear(qelv::wyl::ClearType type) override;
  int setNewfile(const std::string& file) override;
  int getAnnotationList(std::vector<std::string>& jsons) override;
  int OnWhiteBoardClosed() override;
  void OnSaveBmpResult(int32_t result, const std::string& message) override;

 private:
  void OnDestroy(qelv::wyl::DestroyNotify* render) override;

  /// The log tells when it is not.
  bool isStarted() const;

  /// The body of a call that needs a place to draw on: `call` gets it, in a joined room.
  template <typename Call>
  int onDrawing(Call&& call);
  template <typename Change>
  int changeStyle(Change&& change);
  Drawing* drawing();

  int erase(Drawing& drawing, tagPoint point);
  int point(Drawing& drawing);
  void follow(tagPoint point);

  AnnotationInternalImp& drawings_;

  // On "SDKThread".
  ScreenDrawing screen_;
  std::string boardId_;
  bool hasPlace_ = false;  // Without a board.
  qelv::wyl::IVideoRender* render_ = nullptr;
  bool isStarted_ = false;
  qelv::wyl::AnnotationToolType tool_ = qelv::wyl::AnnotationToolType::mouse;
  LineStyle style_;
  Drawing::Object stroke_;   // While the pointer is down.
  tagPoint lastErased_;      // The pointer leaves gaps when it is fast.
  int64_t lastPointed_ = 0;  // When a mark was last moved.
};

}  // namespace rtcimp

#endif  // WYL_ANNOTATION_ANNOTATIONCAPTURE_H_
