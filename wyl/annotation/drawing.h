#ifndef WYL_ANNOTATION_DRAWING_H_
#define WYL_ANNOTATION_DRAWING_H_

#include <string>

#include "wyl/annotation/drawntexts.h"
#include "wyl/annotation/objecthistory.h"

namespace rtcimp {

/// What calls about drawings answer that name none, or cannot be done.
constexpr int kBoardFailure = 1000;

/// What is drawn on one surface, as the tools of the own user see it. What they do is done for everybody, or not at
/// all: each call answers why. On "SDKThread".
class Drawing {
 public:
  using Object = ObjectHistory::Object;

  virtual const Surface& surface() const = 0;
  /// That a stroke has; what has less is a slip of the hand.
  virtual size_t fewestPoints() const = 0;

  /// The object becomes the own user's.
  virtual int add(const Object& object) = 0;
  /// Uploads an image; it is there when that is done.
  virtual int addImage(const std::string& file) = 0;
  /// What is on the way from one point to the other.
  virtual int eraseAt(tagPoint from, tagPoint to) = 0;
  /// The mark of the own user, if there is one.
  virtual void removeHighlight() = 0;

  /// Of everything that is to be seen.
  virtual qelv::wyl::DrawnTexts texts() const = 0;

 protected:
  ~Drawing() = default;
};

/// Not a line without length, nor a stroke with less than `fewestPoints`.
bool isVisible(const AnnotationObject& object, size_t fewestPoints);

/// The texts of everything in `history` that is to be seen on the surface, from below to above, marks last.
qelv::wyl::DrawnTexts textsOf(const ObjectHistory& history, const Surface& surface);

}  // namespace rtcimp

#endif  // WYL_ANNOTATION_DRAWING_H_
