#ifndef WYL_ANNOTATION_SCREENDRAWING_H_
#define WYL_ANNOTATION_SCREENDRAWING_H_

#include <string>
#include <vector>

#include "wyl/annotation/drawing.h"
#include "wyl/wylcommon/module/roomservices.h"

namespace rtcimp {

/// What is drawn over a screen or window that somebody shares. Only he gets it: the others see it in his picture.
class ScreenDrawing final : public Drawing {
 public:
  explicit ScreenDrawing(RoomServices& room) : room_(room) {}

  void setAnnotationSize(int32_t width, int32_t height);
  void setDisplayRect(const tagRect& display);
  void setZoomMode(bool isZoomed);
  bool isSelfTarget() const;

  const Surface& surface() const override { return surface_; }
  size_t fewestPoints() const override { return 1; }
  int add(const Object& object) override;
  int addImage(const std::string& /*file*/) override { return kBoardFailure; }
  int eraseAt(tagPoint from, tagPoint to) override;
  void removeHighlight() override;
  qelv::wyl::DrawnTexts texts() const override { return textsOf(history_, surface_); }

  ObjectHistory& history() { return history_; }

  /// What somebody draws on the own screen.
  void HandleAnnotation(const room_pdu::AnnotationMsgInternal& message, const std::string& userId,
                        const DrawnBytes::Share& share);

  std::string targetId;      ///< The same for all who draw on it.
  std::string targetUserId;  ///< Whose it is; empty for the own user.

 private:
  int send(const AnnotationObject& object) const;

  RoomServices& room_;
  Surface surface_;
  ObjectHistory history_;
};

}  // namespace rtcimp

#endif  // WYL_ANNOTATION_SCREENDRAWING_H_
