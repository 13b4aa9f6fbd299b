#ifndef WYL_ANNOTATION_ANNOTATIONOBJECT_H_
#define WYL_ANNOTATION_ANNOTATIONOBJECT_H_

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "wyl/annotation/drawnbytes.h"
#include "wyl/annotation/geometry.h"
#include "wyl/annotation/outline.h"
#include "wyl/annotationtool.h"
#include "wyl/imannotation.h"
#include "wyl/pdu/room_cmd_2.1.0.pb.h"

namespace Json {
class Value;
}

namespace rtcimp {

/// What is drawn on whiteboards and screens. Nothing here draws: applications do, from the text of an object.
///
/// An object has three forms: this one, with the coordinates of the local surface; a room message, with those that all
/// participants share; and a JSON text, which applications read and write. Everything belongs to "SDKThread".

struct Color {
  uint8_t r = 0, g = 0, b = 0, a = 0;

  bool operator==(const Color&) const = default;
};

using LineArrow = qelv::wyl::LineArrowType;

struct LineStyle {
  int32_t width = 1;
  LineArrow arrow = LineArrow::none;
  Color line, fill;  ///< Without an alpha value the shape is not filled.
};

/// The surface on which objects are shown, and the one whose coordinates they travel in.
struct Surface {
  tagRect display, shared;
  bool isZoomed = false;  ///< Objects grow and shrink with `display`.

  bool operator==(const Surface&) const = default;
};

class AnnotationObject {
 public:
  using ToolType = qelv::wyl::AnnotationToolType;

  /// Null for what draws nothing.
  static std::shared_ptr<AnnotationObject> Create(ToolType type);

  /// The tool that a text was drawn with; the mouse when there is none in it.
  static ToolType checkToolType(const std::string& json);

  virtual ~AnnotationObject() = default;

  virtual std::shared_ptr<AnnotationObject> copy() const = 0;

  void moveTo(const Surface& surface);
  /// The first one moves nothing.
  void setDisplayRect(const tagRect& display);
  /// For a new object, which has no place yet.
  void setSurface(const Surface& surface) {
    forgetText();
    surface_ = surface;
  }
  const Surface& surface() const { return surface_; }

  /// Whether an eraser that moves from one point to the other touches it: its lines, or anywhere when it is filled.
  bool hitTest(tagPoint from, tagPoint to) const;

  /// For who has not said in which box the shape is.
  void fillInRect();

  /// Takes the form, not the style, of an object of the same kind; of any other nothing.
  void CopyShapeFrom(const AnnotationObject& other);
  /// Looks like the other one from now on.
  void update(const AnnotationObject& other);

  /// The application knows objects by nothing else.
  const std::string& name() const { return otherName.empty() ? annotationId : otherName; }

  /// A message about a board has a field for each kind of object. False when there is nothing that could be sent.
  virtual bool CopyDataTo(room_pdu::UpdateAnnotationMsg& message) const = 0;
  /// False when there is no object of this kind in it.
  [[nodiscard]] virtual bool CopyDataFrom(const room_pdu::UpdateAnnotationMsg& message) = 0;

  /// Is written once, and once more after a change: only the methods above change what it tells.
  const std::shared_ptr<const std::string>& text() const;
  const std::string& CopyDataToJson() const { return *text(); }
  /// False when the text is no object of this kind; this one is of no use then.
  [[nodiscard]] bool CopyDataFromJson(const std::string& json);

  ToolType toolType = ToolType::mouse;  ///< As it was created: no text or message changes it.
  LineStyle style;
  tagRect objectRect;  ///< Around the shape.
  bool isShown = true;

  std::string objectId;      ///< The board; on a screen the object itself.
  std::string annotationId;  ///< The object; on a screen the sender's module.
  std::string otherName;     ///< For the application, when somebody else has an object of that id.
  std::string userId;        ///< Who drew it.
  uint64_t sequence = 0;     ///< It lies over all with a lower one.
  DrawnBytes::Share share;   ///< Of what its user may draw.
  bool isEarlier = false;    ///< By the own user before this stay. He has not touched it since the service told it.

 protected:
  /// What the text tells has changed.
  void forgetText() { text_ = nullptr; }

  virtual void copyShape(const AnnotationObject& other) = 0;
  virtual Outline outline() const = 0;
  /// Around the shape.
  virtual tagRect bounds() const { return {}; }
  /// Moves and scales the shape from the present surface to that one.
  virtual void follow(const tagRect& display) = 0;

  tagPoint toShared(Spot spot) const { return rounded(scaled(spot, surface_.display, surface_.shared)); }
  Spot toDisplay(Spot spot) const { return scaled(spot, surface_.shared, surface_.display); }
  Spot followed(Spot spot, const tagRect& display) const;

  // What all objects have.
  void CopyDataToPdu(room_pdu::AnnotationObject& message) const;
  void CopyDataFromPdu(const room_pdu::AnnotationObject& message);

  // `base` holds what all objects have, in the text `root`.
  virtual std::string textWith(Json::Value base) const = 0;
  virtual bool read(const Json::Value& root, const Json::Value& base) = 0;

 private:
  Surface surface_;
  mutable std::shared_ptr<const std::string> text_;  // Null until somebody wants it.
};

/// Two points: the ends of a line, or opposite corners of a shape.
class Annotation2Point : public AnnotationObject {
 public:
  std::shared_ptr<AnnotationObject> copy() const override { return std::make_shared<Annotation2Point>(*this); }
  bool CopyDataTo(room_pdu::UpdateAnnotationMsg& message) const override;
  bool CopyDataFrom(const room_pdu::UpdateAnnotationMsg& message) override;

  Spot start, end;

 protected:
  void copyShape(const AnnotationObject& other) override;
  Outline outline() const override;
  tagRect bounds() const override;
  void follow(const tagRect& display) override;
  std::string textWith(Json::Value base) const override;
  bool read(const Json::Value& root, const Json::Value& base) override;

  void CopyDataTo(room_pdu::Annotation2Point& message) const;
  void CopyDataFrom(const room_pdu::Annotation2Point& message);
};

/// A text in a box.
class AnnotationTxt final : public Annotation2Point {
 public:
  std::shared_ptr<AnnotationObject> copy() const override { return std::make_shared<AnnotationTxt>(*this); }
  bool CopyDataTo(room_pdu::UpdateAnnotationMsg& message) const override;
  bool CopyDataFrom(const room_pdu::UpdateAnnotationMsg& message) override;

  room_pdu::TextInfo text;

 protected:
  void copyShape(const AnnotationObject& other) override;
  std::string textWith(Json::Value base) const override;
  bool read(const Json::Value& root, const Json::Value& base) override;
};

/// An image, as the room knows it, and its file, as soon as that is here.
class AnnotationImg final : public Annotation2Point {
 public:
  std::shared_ptr<AnnotationObject> copy() const override { return std::make_shared<AnnotationImg>(*this); }
  /// False without an image.
  bool CopyDataTo(room_pdu::UpdateAnnotationMsg& message) const override;
  bool CopyDataFrom(const room_pdu::UpdateAnnotationMsg& message) override;

  /// Where others can fetch it.
  void setUrl(const std::string& url);
  void SetLocalFile(const std::string& file);
  const std::string& localFile() const { return localFile_; }

  std::optional<room_pdu::ImgInfo> image;  ///< The place in it does not count: that of the object does.

 protected:
  void copyShape(const AnnotationObject& other) override;
  std::string textWith(Json::Value base) const override;

 private:
  std::string localFile_;
};

/// A pen stroke or a polygon.
class AnnotationMultiPoint final : public AnnotationObject {
 public:
  std::shared_ptr<AnnotationObject> copy() const override { return std::make_shared<AnnotationMultiPoint>(*this); }
  bool CopyDataTo(room_pdu::UpdateAnnotationMsg& message) const override;
  bool CopyDataFrom(const room_pdu::UpdateAnnotationMsg& message) override;

  std::vector<Spot> points;

 protected:
  void copyShape(const AnnotationObject& other) override;
  Outline outline() const override;
  tagRect bounds() const override;
  void follow(const tagRect& display) override;
  std::string textWith(Json::Value base) const override;
  bool read(const Json::Value& root, const Json::Value& base) override;
};

/// The stroke of an eraser: what it has hidden is shown again when it is undone.
class AnnotationEraser final : public AnnotationObject {
 public:
  using Objects = std::vector<std::shared_ptr<AnnotationObject>>;

  AnnotationEraser() { isShown = false; }
  /// What an own stroke has hit.
  explicit AnnotationEraser(Objects erased);
  std::shared_ptr<AnnotationObject> copy() const override { return std::make_shared<AnnotationEraser>(*this); }

  void setErasedObjects(Objects objects);
  const Objects& getErasedObjects() const { return erased_; }
  const std::vector<std::string>& getErasedIds() const { return erasedIds_; }
  void showErased() const { show(true); }
  void hideErased() const { show(false); }

  bool CopyDataTo(room_pdu::UpdateAnnotationMsg& message) const override;
  bool CopyDataFrom(const room_pdu::UpdateAnnotationMsg& message) override;

 protected:
  void copyShape(const AnnotationObject& /*other*/) override {}
  Outline outline() const override { return {}; }
  void follow(const tagRect& /*display*/) override {}
  std::string textWith(Json::Value base) const override;
  bool read(const Json::Value& root, const Json::Value& base) override;

 private:
  void show(bool isShown) const;

  Objects erased_;
  std::vector<std::string> erasedIds_;  // `objectId` of each, as far as it is known.
};

}  // namespace rtcimp

#endif  // WYL_ANNOTATION_ANNOTATIONOBJECT_H_
