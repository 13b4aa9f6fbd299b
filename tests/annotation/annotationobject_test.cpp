/*
 * Tests drive annotation objects through their two outside forms, JSON text and the protobuf
 * message, and check how they move with their surface and where they can be hit. Most cases start
 * as text built by text(), which fromText() turns into an object whose class depends on the tool
 * type in that text. sent() then plays the other participant: it writes the object to a message,
 * serializes and parses it, and fills a fresh object from the result. Expected values are written
 * out as literals, and two external programs read the output without using this code's classes.
 */
#include "wyl/annotation/annotationobject.h"

#include <gmock/gmock.h>

#include <limits>

#include "tests/support/loggedlines.h"
#include "tests/support/program.h"
#include "wyl/annotation/toolfacts.h"

namespace rtcimp {
namespace {

using qelv::wyl::AnnotationToolType;
using testing::HasSubstr;

// The ends of the range, for a rectangle whose width does not fit into int32_t.
constexpr int32_t kMost = std::numeric_limits<int32_t>::max(), kLeast = std::numeric_limits<int32_t>::min();

/// As applications write it.
std::string text(AnnotationToolType tool, const std::string& points, const std::string& more = "") {
  // What is passed as more lands inside annotationbase and so must begin with a comma. Neither it
  // nor points is checked or escaped, which lets the tests pass broken values.
  return R"({"annotationbase":{"tool_type_":)" + std::to_string(int(tool)) +
         R"(,"line_width_":3,"line_arrow_":6,"line_color_":{"r":255,"g":1,"b":2,"a":128},)"
         R"("object_id_":"board 1","annotation_id_":"a 1","user_id_":"anna")" +
         more + R"(},"points":)" + points + "}";
}

// The tool type is read first because it decides which class is created; only then is the text
// read in full. Null means that either step refused.
std::shared_ptr<AnnotationObject> fromText(const std::string& json) {
  auto object = AnnotationObject::Create(AnnotationObject::checkToolType(json));
  return object && object->CopyDataFromJson(json) ? object : nullptr;
}

/// What another participant has after it has travelled.
std::shared_ptr<AnnotationObject> sent(const AnnotationObject& object, const Surface& surface = {}) {
  // CopyDataTo does not supply the operation, board, type and user fields, so they are set here
  // before the whole message is serialized. The default surface leaves the copy with the
  // coordinates that travelled.
  room_pdu::UpdateAnnotationMsg message;
  if (!object.CopyDataTo(message)) return nullptr;
  message.set_opertype(1);
  message.set_objectid("board 1");
  message.set_annotationtype(qelv::wyl::factsOf(object.toolType).message);
  message.set_opernodeid(1);
  message.set_operuserid("anna");
  room_pdu::UpdateAnnotationMsg received;
  EXPECT_TRUE(received.ParseFromString(message.SerializeAsString()));  // Nothing that is required is missing.
  auto copy = AnnotationObject::Create(toToolType(int(received.annotationtype())));
  // The surface comes before the data, so that the points read can be converted to the receiver's
  // display.
  copy->setSurface(surface);
  EXPECT_TRUE(copy->CopyDataFrom(received));
  return copy;
}

TEST(AnnotationObjectTest, IsTheSameForEverybody) {
  // Some points lack x or y on purpose: a missing coordinate is read as 0.
  const std::string twoPoints = R"([{"x":1,"y":2},{"x":-30,"y":40}])", threePoints = R"([{"x":1},{"y":-2},{"x":3}])";
  const std::string lines = R"(,"txtinfo":{"font_size":12,"fontColor":{"g":7},"contents":["two words","ä \" \n"]})";
  for (const auto& [tool, points, more] : {
           // The list takes its element type from this entry, which is why only this one names
           // std::tuple and needs a real std::string at its end.
           std::tuple(AnnotationToolType::line, twoPoints, std::string()),
           {AnnotationToolType::hlight_circle, twoPoints, ""},
           {AnnotationToolType::polyline, threePoints, ""},
           {AnnotationToolType::polygon, threePoints, ""},
           {AnnotationToolType::txt, twoPoints, lines},
       }) {
    const auto object = fromText(text(tool, points, more));
    ASSERT_TRUE(object) << int(tool);
    const std::string json = object->CopyDataToJson();
    EXPECT_THAT(json, HasSubstr(R"("annotation_id_":"a 1")"));
    const auto copy = sent(*object);
    ASSERT_TRUE(copy) << int(tool);
    EXPECT_EQ(copy->toolType, tool);
    // Comparing whole texts covers whatever the JSON holds at once. The next check shows that
    // reading and writing it again changes nothing.
    EXPECT_EQ(copy->CopyDataToJson(), json);
    EXPECT_EQ(fromText(json)->CopyDataToJson(), json);
  }
}

TEST(AnnotationObjectTest, MeansTheSameToOtherPrograms) {
  const std::string readText = R"(python3 -c '
import json, sys
for line in sys.stdin:
  drawn = json.loads(line)
  base = drawn["annotationbase"]
  print(base["tool_type_"], base["line_color_"]["a"], base["annotation_id_"],
        [(p["x"], p["y"]) for p in drawn["points"]], base.get("txtinfo", {}).get("contents"))')";
  // Without a schema protoc prints bare field numbers, so this pins the numbers on the wire. tr
  // turns line breaks and indents into single blanks.
  const std::string readMessage = "protoc --decode_raw | tr -s ' \n' ' '";
  // Ends before the value of field 5, the message's own tool number, which each case adds. It can
  // differ from the one in JSON: polyline is 16 there and 5 here.
  const std::string base = R"(1: "board 1" 2: "a 1" 3: 0 4: "anna" 5: )";
  // Colours travel with alpha first: 128, 255, 1, 2 for a, r, g, b.
  const std::string style = " 6: 4 7: 3 8 { 1: 128 2: 255 3: 1 4: 2 } 9 { 1: 0 2: 0 3: 0 4: 0 } ";
  const std::string bounds = "10 { 1: 0 2: 0 3: 0 4: 0 } } ";
  // A negative int32 is sent as a 64-bit varint and shown unsigned, so -30 appears as 2^64 - 30.
  const std::string twoPoints = "2 { 1: 1 2: 2 } 3 { 1: 18446744073709551586 2: 40 } } ";
  const std::string points = R"([{"x":1,"y":2},{"x":-30,"y":40}])";
  const struct {
    AnnotationToolType tool;
    std::string points, more, textSays, messageSays;
  } cases[] = {
      {AnnotationToolType::line, points, "", "2 128 a 1 [(1, 2), (-30, 40)] None\n",
       "7 { 1 { " + base + "2" + style + bounds + twoPoints},
      {AnnotationToolType::polyline, R"([{"x":1},{"y":2},{"x":3}])", "", "16 128 a 1 [(1, 0), (0, 2), (3, 0)] None\n",
       "8 { 1 { " + base + "5" + style + bounds + "2 { 1: 1 2: 0 } 2 { 1: 0 2: 2 } 2 { 1: 3 2: 0 } } "},
      {AnnotationToolType::txt, points, R"(,"txtinfo":{"font_size":12,"contents":["two words","\" \n"]})",
       "65536 128 a 1 [(1, 2), (-30, 40)] ['two words', '\" \\n']\n",
       "11 { 1 { 1 { " + base + "20" + style + bounds + twoPoints +
           R"(2 { 1: 12 2 { 1: 1 2: "two words" } 2 { 1: 2 2: "\" \n" } 3 { 1: 0 2: 0 3: 0 4: 0 } } } )"},
  };
  // Outputs are joined so that each program runs once. This works for the messages because
  // protobuf reads joined messages as one, and the cases use different top-level fields: 7, 8 and
  // 11.
  std::string texts, messages, textsSay, messagesSay;  // Programs take their time to start.
  for (const auto& c : cases) {
    const auto object = fromText(text(c.tool, c.points, c.more));
    ASSERT_TRUE(object);
    room_pdu::UpdateAnnotationMsg message;
    ASSERT_TRUE(object->CopyDataTo(message));
    texts += object->CopyDataToJson() + "\n";
    // Partial, because the fields that sent() adds are not set here.
    messages += message.SerializePartialAsString();
    textsSay += c.textSays;
    messagesSay += c.messageSays;
  }
  EXPECT_EQ(wyltest::outputOf(readText, texts), textsSay);
  EXPECT_EQ(wyltest::outputOf(readMessage, messages), messagesSay);
}

TEST(AnnotationObjectTest, RefusesTextsThatAreNone) {
  const wyltest::LoggedLines errors(rtc::LS_ERROR);
  const auto line = AnnotationToolType::line;
  // Nesting this deep must be refused without exhausting the stack.
  const std::string deep(100000, '[');
  // Besides texts that are no annotation, this covers too few points for a line, numbers given as
  // strings, fields of the wrong kind, a number that is no tool, and a txt without its txtinfo.
  for (const std::string& json : {
           std::string(),
           std::string("{}"),
           std::string("[]"),
           std::string("7"),
           deep,
           text(line, "[]"),
           text(line, "7"),
           text(line, "null"),
           text(line, "[1,2]"),
           text(line, R"([{"x":"1"},{"x":2}])"),
           text(line, R"([{"x":1}])"),
           text(line, R"([{"x":1},{"x":2}])", R"(,"line_color_":7)"),
           text(line, R"([{"x":1},{"x":2}])", R"(,"user_id_":[])"),
           text(AnnotationToolType(3), R"([{"x":1},{"x":2}])"),
           text(AnnotationToolType::txt, R"([{"x":1},{"x":2}])"),
           text(AnnotationToolType::txt, R"([{"x":1},{"x":2}])", R"(,"txtinfo":{"contents":[[]]})"),
       }) {
    // Cut short, or a failure would print all 100000 brackets.
    EXPECT_FALSE(fromText(json)) << json.substr(0, 200);
  }
  EXPECT_FALSE(sent(*AnnotationObject::Create(AnnotationToolType::img)));  // Without an image.
  // Refusing such input is ordinary and must not be logged as an error.
  EXPECT_THAT(errors.with(""), testing::IsEmpty());
}

TEST(AnnotationObjectTest, TravelsInTheCoordinatesThatAllShare) {
  // Halves when sending. 201 becomes 100.5, is rounded to 101 and returns as 202, so a round trip
  // may shift a point by one.
  const Surface large = {.display = {0, 0, 1920, 1080}, .shared = {0, 0, 960, 540}};
  // A display without width cannot be scaled by, so x stays 201 while y is still halved from 300
  // to 150.
  const Surface flat = {.display = {0, 0, 0, 1080}, .shared = {0, 0, 960, 540}};
  const Surface same = {.display = {0, 0, 960, 540}, .shared = {0, 0, 960, 540}};
  // The shared width is 2^32 - 1, and kMost times that must be clamped to kMost instead of
  // overflowing. On the way back it is the right edge, 1.
  const Surface huge = {.display = {0, 0, 1, 1}, .shared = {kLeast, kLeast, kMost, kMost}};
  // The origin is subtracted before scaling: (100, 200) is the display's corner and so becomes (0,
  // 0).
  const Surface aside = {.display = {100, 200, 600, 700}, .shared = {0, 0, 1000, 1000}};
  const struct {
    Surface surface;
    tagPoint point, shared, back;
  } cases[] = {
      {large, {100, 100}, {50, 50}, {100, 100}},     {large, {201, 301}, {101, 151}, {202, 302}},
      {same, {-201, 301}, {-201, 301}, {-201, 301}}, {flat, {201, 300}, {201, 150}, {201, 300}},
      {huge, {kMost, 0}, {kMost, kLeast}, {1, 0}},   {aside, {100, 200}, {0, 0}, {100, 200}},
  };
  for (const auto& c : cases) {
    Annotation2Point object;
    object.toolType = AnnotationToolType::line;
    object.setSurface(c.surface);
    object.end = c.point;
    EXPECT_EQ(std::dynamic_pointer_cast<Annotation2Point>(sent(object))->end, Spot(c.shared));
    EXPECT_EQ(rounded(std::dynamic_pointer_cast<Annotation2Point>(sent(object, c.surface))->end), c.back);
  }
}

TEST(AnnotationObjectTest, SendsATurnedImageAsItWouldBeUnturned) {
  AnnotationImg image;
  image.toolType = AnnotationToolType::img;
  image.start = {10, 20};
  image.end = {110, 70};
  image.image.emplace();
  image.image->set_rotate(90);
  image.image->set_id("cat");
  image.image->set_file_url("https://example.org/cat");
  room_pdu::UpdateAnnotationMsg message;
  ASSERT_TRUE(image.CopyDataTo(message));
  const room_pdu::ImgInfo& place = message.img().im();
  // The box is 100 by 50 around (60, 45). Undoing the quarter turn swaps the sides but keeps the
  // centre: x = 60 - 25 = 35 and y = 45 - 50 = -5. The receiver turns it back, so start and end
  // must match again.
  EXPECT_THAT((std::vector{place.x(), place.y(), place.w(), place.h()}), testing::ElementsAre(35, -5, 50, 100));
  const auto received = std::dynamic_pointer_cast<AnnotationImg>(sent(image));
  EXPECT_EQ(received->start, image.start);
  EXPECT_EQ(received->end, image.end);
  EXPECT_THAT(received->CopyDataToJson(), HasSubstr(R"("url":"https://example.org/cat")"));
}

TEST(AnnotationObjectTest, FollowsItsSurface) {
  AnnotationMultiPoint stroke;
  stroke.points = {{10, 10}, {20, 30}};
  stroke.setDisplayRect({100, 100, 200, 200});  // The first one moves nothing.
  // The origin moves by (10, 0) and the size doubles, but without isZoomed only the move reaches
  // the points.
  stroke.setDisplayRect({110, 100, 310, 300});
  EXPECT_THAT(stroke.points, testing::ElementsAre(Spot(20, 10), Spot(30, 30)));
  stroke.setDisplayRect({0, 0, 0, 100});  // No surface.
  EXPECT_EQ(stroke.surface().display.left, 110);

  // Same rectangle, so no point moves; this only switches on zooming. The next one doubles the
  // width and triples the height around the corner (110, 100): x = 110 + (20 - 110) * 2 = -70, y =
  // 100 + (10 - 100) * 3 = -170.
  stroke.moveTo({.display = {110, 100, 310, 300}, .isZoomed = true});
  stroke.setDisplayRect({110, 100, 510, 700});
  EXPECT_THAT(stroke.points, testing::ElementsAre(Spot(-70, -170), Spot(-50, -110)));
}

TEST(AnnotationObjectTest, IsTouchedWhereItIsPainted) {
  using enum AnnotationToolType;
  // The fill makes the inside count as painted. Without it only the outline can be hit, as the
  // paired rectangle, ellipse and polygon cases show.
  const std::string box = R"([{"x":100,"y":100},{"x":300,"y":300}])", filled = R"(,"fill_color_":{"a":255})";
  const std::string words = R"(,"txtinfo":{"contents":["two words"]})";
  const std::string stroke = R"([{"x":100,"y":100},{"x":300,"y":100},{"x":300,"y":300}])";
  const struct {
    AnnotationToolType tool;
    std::string points, more;
    // Points slightly off still count: (95, 95) is about 7 from the line's end and hits, (310,
    // 310) is about 14 away and misses. The polygon differs from the polyline by its closing edge,
    // which runs through (200, 200).
    std::vector<tagPoint> touched, missed;
  } cases[] = {
      {line, box, "", {{200, 200}, {95, 95}}, {{100, 300}, {220, 200}, {310, 310}}},
      {rectangle, box, "", {{100, 200}, {305, 200}}, {{200, 200}, {320, 200}}},
      {rectangle, box, filled, {{100, 200}, {200, 200}}, {{320, 200}}},
      {ellipse, box, "", {{200, 100}, {271, 271}}, {{200, 200}, {110, 110}}},
      {ellipse, box, filled, {{200, 200}}, {{110, 110}}},
      {rhomb, box, "", {{100, 200}, {250, 250}}, {{200, 200}, {110, 110}}},
      {arrow, box, "", {{100, 200}, {300, 200}, {250, 120}}, {{200, 200}, {100, 100}, {290, 120}}},
      {success, box, "", {{160, 300}, {300, 100}}, {{100, 100}, {200, 200}}},
      {failure, box, "", {{200, 200}, {300, 100}, {100, 300}}, {{100, 200}, {300, 200}}},
      {txt, box, words, {{200, 200}}, {{320, 200}}},
      {polyline, stroke, "", {{200, 105}, {300, 200}}, {{200, 200}, {100, 300}}},
      {polygon, stroke, "", {{200, 105}, {200, 200}}, {{250, 150}, {100, 300}}},
      {polygon, stroke, filled, {{250, 150}}, {{100, 300}}},
  };
  for (const auto& c : cases) {
    const auto object = fromText(text(c.tool, c.points, c.more));
    ASSERT_TRUE(object);
    // hitTest takes a stretch of movement; the same point twice is a pointer at rest.
    for (const tagPoint point : c.touched) EXPECT_TRUE(object->hitTest(point, point)) << int(c.tool) << " " << point.x;
    for (const tagPoint point : c.missed) EXPECT_FALSE(object->hitTest(point, point)) << int(c.tool) << " " << point.x;
    // Both ends lie 50 outside the box, so testing the ends alone would miss the shape.
    EXPECT_TRUE(object->hitTest({100, 50}, {300, 350})) << int(c.tool);  // Across it, without a stop.
    // Runs the full height of the box but 50 to its left.
    EXPECT_FALSE(object->hitTest({50, 50}, {50, 350})) << int(c.tool);
  }
}

}  // namespace
}  // namespace rtcimp
