#include "wyl/annotation/objecthistory.h"

#include <gmock/gmock.h>

namespace rtcimp {
namespace {

using qelv::wyl::AnnotationToolType;
using testing::ElementsAre;
using testing::IsEmpty;

class ObjectHistoryTest : public testing::Test {
 protected:
  using Object = ObjectHistory::Object;

  static Object object(const std::string& id, const std::string& userId = "anna",
                       AnnotationToolType tool = AnnotationToolType::line) {
    Object object = AnnotationObject::Create(tool);
    object->annotationId = id;
    object->userId = userId;
    return object;
  }

  /// The ids of what is shown.
  static std::vector<std::string> shown(const ObjectHistory::Objects& objects) {
    std::vector<std::string> ids;
    for (const Object& object : objects) {
      if (object->isShown) ids.push_back(object->annotationId);
    }
    return ids;
  }
  std::vector<std::string> mine() const { return shown(history_.getMyAnnotation()); }
  std::vector<std::string> others() const { return shown(history_.getOtherAnnotation()); }

  ObjectHistory history_;
};

TEST_F(ObjectHistoryTest, TakesBackAndBringsBack) {
  EXPECT_FALSE(history_.undolast());
  EXPECT_FALSE(history_.redolast());
  for (const char* id : {"1", "2"}) history_.addMyAnnotation(object(id));
  EXPECT_EQ(history_.undolast()->annotationId, "2");
  history_.addMyAnnotation(object("3"));
  EXPECT_EQ(history_.redolast()->annotationId, "2");
  EXPECT_THAT(mine(), ElementsAre("1", "3", "2"));
  const auto erased = history_.eraseAt({}, {}, {});  // In the order in which they were drawn.
  EXPECT_THAT((std::vector{erased[0]->annotationId, erased[1]->annotationId, erased[2]->annotationId}),
              ElementsAre("1", "2", "3"));

  history_.addOtherAnnotation(object("4", "ben"), true);
  EXPECT_FALSE(history_.otherUndo("cleo"));
  EXPECT_EQ(history_.otherUndo("ben")->annotationId, "4");
  EXPECT_THAT(others(), IsEmpty());
  EXPECT_EQ(history_.otherRedo("ben")->annotationId, "4");
  EXPECT_THAT(others(), ElementsAre("4"));
}

TEST_F(ObjectHistoryTest, ErasesUntilThatIsUndone) {
  for (const char* id : {"1", "2"}) history_.addMyAnnotation(object(id));
  EXPECT_FALSE(history_.removeAnnotation("3"));
  EXPECT_TRUE(history_.removeAnnotation("1"));
  EXPECT_THAT(mine(), ElementsAre("2"));
  history_.undolast();
  EXPECT_THAT(mine(), ElementsAre("1", "2"));
  history_.redolast();
  EXPECT_THAT(mine(), ElementsAre("2"));

  const auto eraser = std::make_shared<AnnotationEraser>();
  eraser->toolType = AnnotationToolType::eraser_line;
  eraser->userId = "ben";
  room_pdu::UpdateAnnotationMsg message;
  message.mutable_annlist()->mutable_objectbase()->set_owneruserid("ben");
  for (const char* id : {"2", "5"}) message.mutable_annlist()->add_eraserids(id);
  ASSERT_TRUE(eraser->CopyDataFrom(message));
  history_.addOtherAnnotation(eraser, false);
  EXPECT_THAT(mine(), IsEmpty());

  // What an eraser remembers outlives the rest.
  history_.clearMyAll();
  history_.otherUndo("ben");
  EXPECT_THAT(mine(), IsEmpty());
  history_.otherRedo("ben");
}

TEST_F(ObjectHistoryTest, KnowsTheObjectsOfOthers) {
  history_.addOtherAnnotation(object("1", "ben"), true);
  const auto longer = std::dynamic_pointer_cast<Annotation2Point>(object("1", "ben"));
  longer->end = {5, 6};
  EXPECT_TRUE(history_.removeOtherAnnotation("ben", "1", /*takeOut=*/false));
  EXPECT_THAT(others(), IsEmpty());
  history_.addOtherAnnotation(longer, true);
  EXPECT_THAT(others(), ElementsAre("1"));
  EXPECT_EQ(std::dynamic_pointer_cast<Annotation2Point>(history_.getOtherAnnotation()[0])->end, longer->end);

  const Object next = object("1", "ben");
  next->share = DrawnBytes().take("ben", DrawnBytes::By::drawer, 60'000);
  history_.addOtherAnnotation(next, /*withStyle=*/false);
  EXPECT_EQ(history_.getOtherAnnotation()[0]->share, next->share) << "It counts as large as it is now.";

  EXPECT_FALSE(history_.removeOtherAnnotation("cleo", "1", true));
  EXPECT_TRUE(history_.removeOtherAnnotation("ben", "1", true));
  EXPECT_FALSE(history_.otherUndo("ben"));
}

TEST_F(ObjectHistoryTest, HasOneHighlightForEachUser) {
  const auto point = AnnotationToolType::hlight_point;
  for (const char* id : {"1", "2"}) {
    history_.addMyAnnotation(object(id, "anna", point));
    history_.addOtherAnnotation(object(id, "ben", point), true);
  }
  EXPECT_THAT(shown(history_.getHighlights()), ElementsAre("2", "2"));
  EXPECT_FALSE(history_.undolast());
  EXPECT_TRUE(history_.removeAnnotation("2"));
  EXPECT_THAT(shown(history_.getHighlights()), ElementsAre("2"));
  EXPECT_TRUE(history_.removeOtherAnnotation("ben", "2", true));
  EXPECT_THAT(history_.getHighlights(), IsEmpty());

  const auto point_ = [&](const char* userId) { return object("3", userId, point); };
  for (const auto end : {+[](ObjectHistory& history) { history.clearAll(); },
                         +[](ObjectHistory& history) {
                           history.addMyAnnotation(object("line"));
                           history.addOtherAnnotation(object("line", "ben"), true);
                         }}) {
    history_.addMyAnnotation(point_("anna"));
    history_.addOtherAnnotation(point_("ben"), true);
    end(history_);
    EXPECT_THAT(history_.getHighlights(), IsEmpty());
  }
}

TEST_F(ObjectHistoryTest, LaysObjectsOverEachOtherAsTheirUsersDo) {
  const auto add = [this](const char* id, const std::string& userId, uint64_t sequence) {
    const Object added = object(id, userId);
    added->sequence = sequence;
    history_.addOtherAnnotation(added, true);
  };
  const auto inOrder = [this] { return shown(history_.getAllInOrder()); };
  add("3", "cleo", 7);
  add("1", "ben", 5);
  history_.addMyAnnotation(object("4"));
  add("2", "ben", 7);
  EXPECT_THAT(inOrder(), ElementsAre("1", "2", "3", "4"));
  history_.undolast();
  add("5", "ben", 0);  // Does not say.
  history_.redolast();
  EXPECT_THAT(inOrder(), ElementsAre("1", "2", "3", "4", "5"));

  add("6", "mallory", UINT64_MAX);  // Wants to be above everybody for ever.
  add("7", "ben", 10);
  add("0", "ben", 10);  // He had joined anew, and everybody heard of the two in another order.
  history_.addMyAnnotation(object("8"));
  EXPECT_THAT(inOrder(), ElementsAre("1", "2", "3", "4", "5", "0", "7", "6", "8"));
}

}  // namespace
}  // namespace rtcimp
