#ifndef WYL_ANNOTATION_OBJECTHISTORY_H_
#define WYL_ANNOTATION_OBJECTHISTORY_H_

#include <cstdint>
#include <map>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "wyl/annotation/annotationobject.h"
#include "wyl/annotation/objectlist.h"

namespace rtcimp {

/// Everything that is drawn on one surface, by user, with what each has undone. Belongs to "SDKThread".
///
/// An id names one object of its user for ever: whoever adds it again changes that one and shows it. What lies over
/// what is the same for everybody: an object keeps its `sequence`, whatever becomes of it, and that is higher than
/// those of all that its user saw when he drew it.
///
/// Objects stay on the surface on which they were added: whoever looks at one moves it to the present one. So it costs
/// nothing to change that thousands of times.
///
/// Highlights are apart: each user has one at a time, which nobody can undo, until he draws something else.
class ObjectHistory {
 public:
  using Object = ObjectList::Object;
  using Objects = std::vector<Object>;

  /// Lays a new object over all others, unless it has a place already.
  void takePlace(AnnotationObject& object);

  void addMyAnnotation(const Object& object);

  // What the own user has drawn in an earlier stay arrives when he may be drawing already, and lies before all that.
  void addEarlier(const Object& object);
  /// Answers what is gone.
  Objects clearEarlier();

  /// On screens, only the shape of a known object can change: `withStyle` is false.
  void addOtherAnnotation(const Object& object, bool withStyle);

  // For the own user, `userId` is empty.

  /// Also one that is erased or undone; null for any other.
  Object findObject(const std::string& userId, const std::string& annotationId) const;

  /// Whether it is on the surface now, neither erased nor undone.
  bool isSeen(const std::string& userId, const AnnotationObject& object) const;

  /// Whether somebody else has an object of that id.
  bool isOthers(const std::string& userId, const std::string& annotationId) const;

  /// Whether that user has drawn this object, or anything, be it still there or not.
  bool knows(const std::string& userId, const std::string& annotationId) const;
  bool hasDrawn(const std::string& userId) const;

  // What was taken back or brought back; null when there is nothing. Drawing something new in between changes nothing.
  Object undolast() { return undo(mine_); }
  Object redolast() { return redo(mine_); }
  Object otherUndo(const std::string& userId);
  Object otherRedo(const std::string& userId);

  /// Hides an own object, as an eraser does: an undo brings it back. False when there is none.
  bool removeAnnotation(const std::string& annotationId);
  /// With `takeOut`, nothing of it stays but what an eraser remembers. Null when there is none.
  Object removeOtherAnnotation(const std::string& userId, const std::string& annotationId, bool takeOut);

  void clearAll();
  void clearMyAll() { clear(mine_); }
  void clearOthers();
  void clearOtherUser(const std::string& userId);

  /// Null when there is none.
  Object takeHighlight(const std::string& userId);

  Objects getMyAnnotation() const;
  const Object& getMyHighlight() const { return mine_.highlight; }
  Objects getOtherAnnotation() const;
  /// Those of everybody, from below to above.
  Objects getAllInOrder() const;
  Objects getHighlights() const;

  /// Hides the own objects on the way from one point of the surface to the other, and answers them in the order in
  /// which they were drawn.
  Objects eraseAt(const Surface& surface, tagPoint from, tagPoint to);

 private:
  struct Drawing {
    ObjectList shown, undone;         // The last one first.
    std::unordered_set<size_t> gone;  // Hashes of the ids of what was once in them.
    Object highlight;
  };

  Drawing* find(const std::string& userId);
  const Drawing* find(const std::string& userId) const { return const_cast<ObjectHistory*>(this)->find(userId); }
  static Object undo(Drawing& drawing);
  static Object redo(Drawing& drawing);
  void add(Drawing& drawing, const Object& object);
  void clear(Drawing& drawing);
  /// Answers the former one.
  Object setHighlight(Drawing& drawing, const Object& object);
  void noteGone(Drawing& drawing, const std::string& annotationId);
  void noteDrawer(const std::string& annotationId);
  void forgetDrawer(const std::string& annotationId);
  void resolve(AnnotationEraser& eraser) const;
  Object findAnybodys(const std::string& annotationId) const;

  Drawing mine_;
  std::map<std::string, Drawing> others_;         // By user.
  std::unordered_map<std::string, int> drawers_;  // How many have an object of that id.
  uint64_t lastSequence_ = 0;
};

}  // namespace rtcimp

#endif  // WYL_ANNOTATION_OBJECTHISTORY_H_
