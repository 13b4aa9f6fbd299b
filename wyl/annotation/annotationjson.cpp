#include <json/json.h>

#include <algorithm>
#include <limits>

#include "wyl/annotation/annotationobject.h"
#include "wyl/log/log.h"

/// Annotations as JSON texts. Texts come from applications and, through them, from anywhere: readers throw a
/// `Json::Exception` at what they do not expect, and the two public functions catch it.
namespace rtcimp {
namespace {

constexpr char kBase[] = "annotationbase";

Json::Value parse(const std::string& text) {
  const std::unique_ptr<Json::CharReader> reader(Json::CharReaderBuilder().newCharReader());
  Json::Value root;
  std::string errors;
  if (!reader->parse(text.data(), text.data() + text.size(), &root, &errors)) throw Json::RuntimeError(errors);
  return root;
}

/// What is missing is 0, and what does not fit is the nearest that does.
int32_t toInt(const Json::Value& value) {
  using Limits = std::numeric_limits<int32_t>;
  if (!value.isDouble() && !value.isIntegral()) return value.asInt();
  return static_cast<int32_t>(std::clamp<double>(value.asDouble(), Limits::min(), Limits::max()));
}

Json::Value toJson(Color color) {
  Json::Value json;
  json["r"] = color.r;
  json["g"] = color.g;
  json["b"] = color.b;
  json["a"] = color.a;
  return json;
}

Color toColor(const Json::Value& json) {
  const auto component = [&json](const char* name) { return static_cast<uint8_t>(toInt(json[name])); };
  return {component("r"), component("g"), component("b"), component("a")};
}

Json::Value toJson(const tagRect& rect) {
  Json::Value json;
  json["left"] = rect.left;
  json["top"] = rect.top;
  json["right"] = rect.right;
  json["bottom"] = rect.bottom;
  return json;
}

tagRect toRect(const Json::Value& json) {
  return {toInt(json["left"]), toInt(json["top"]), toInt(json["right"]), toInt(json["bottom"])};
}

std::string write(const Json::Value& json) {
  static const Json::StreamWriterBuilder compact = [] {
    Json::StreamWriterBuilder builder;
    builder["indentation"] = "";
    return builder;
  }();
  return Json::writeString(compact, json);
}

std::string inBase(const Json::Value& base) { return std::string("{\"") + kBase + "\":" + write(base); }

/// Strokes have thousands of points: as `Json::Value` they would take ten times as long, and a hundred times the
/// memory.
std::string textOf(const Json::Value& base, const std::vector<Spot>& points) {
  std::string text = inBase(base) + R"(,"points":)";
  for (const Spot& spot : points) {
    const tagPoint point = rounded(spot);
    text += &spot == &points.front() ? '[' : ',';
    text.append(R"({"x":)").append(std::to_string(point.x)).append(R"(,"y":)").append(std::to_string(point.y)) += '}';
  }
  return text + (points.empty() ? "null}" : "]}");
}

tagPoint toPoint(const Json::Value& json) { return {toInt(json["x"]), toInt(json["y"])}; }

/// A text may come without arrows, and messages know no other ones than these.
LineArrow toArrow(const Json::Value& json) {
  const auto arrow = static_cast<LineArrow>(toInt(json));
  switch (arrow) {
    case LineArrow::begin:
    case LineArrow::end:
    case LineArrow::both:
      return arrow;
    default:
      return LineArrow::none;
  }
}

Color fromPdu(const room_pdu::color& color) {
  return {static_cast<uint8_t>(color.r()), static_cast<uint8_t>(color.g()), static_cast<uint8_t>(color.b()),
          static_cast<uint8_t>(color.a())};
}

}  // namespace

AnnotationObject::ToolType AnnotationObject::checkToolType(const std::string& json) {
  try {
    return static_cast<ToolType>(toInt(parse(json)[kBase]["tool_type_"]));
  } catch (const Json::Exception& /*noText*/) {
    return ToolType::mouse;
  }
}

const std::shared_ptr<const std::string>& AnnotationObject::text() const {
  if (text_) return text_;
  Json::Value base;
  base["tool_type_"] = static_cast<int32_t>(toolType);
  base["line_width_"] = style.width;
  base["line_arrow_"] = static_cast<int32_t>(style.arrow);
  base["line_color_"] = toJson(style.line);
  base["fill_color_"] = toJson(style.fill);
  base["display_rect_"] = toJson(surface_.display);
  base["object_rect_"] = toJson(objectRect);
  base["annotation_rect_"] = toJson(surface_.shared);
  base["object_id_"] = objectId;
  base["annotation_id_"] = name();
  base["user_id_"] = userId;
  return text_ = std::make_shared<const std::string>(textWith(std::move(base)));
}

bool AnnotationObject::CopyDataFromJson(const std::string& json) {
  try {
    const Json::Value root = parse(json);
    const Json::Value& base = root.isMember(kBase) ? root[kBase] : root;
    style = {toInt(base["line_width_"]), toArrow(base["line_arrow_"]), toColor(base["line_color_"]),
             toColor(base["fill_color_"])};
    surface_.display = toRect(base["display_rect_"]);
    surface_.shared = toRect(base["annotation_rect_"]);
    objectRect = toRect(base["object_rect_"]);
    objectId = base["object_id_"].asString();
    annotationId = base["annotation_id_"].asString();
    userId = base["user_id_"].asString();
    return read(root, base);
  } catch (const Json::Exception& unexpected) {
    WYL_LOG_OF(this, WARNING) << unexpected.what();
    return false;
  }
}

std::string Annotation2Point::textWith(Json::Value base) const { return textOf(base, {start, end}); }

bool Annotation2Point::read(const Json::Value& root, const Json::Value& /*base*/) {
  const Json::Value& points = root["points"];
  if (points.size() < 2) return false;
  start = toPoint(points[0]);
  end = toPoint(points[points.size() - 1]);
  return true;
}

std::string AnnotationTxt::textWith(Json::Value base) const {
  Json::Value& info = base["txtinfo"];
  info["font_size"] = text.fontsize();
  info["fontColor"] = toJson(fromPdu(text.fontcolor()));
  for (const room_pdu::Txt& line : text.txs()) info["contents"].append(line.content());
  return Annotation2Point::textWith(std::move(base));
}

bool AnnotationTxt::read(const Json::Value& root, const Json::Value& base) {
  const Json::Value& info = base["txtinfo"];
  const Color color = toColor(info["fontColor"]);
  text.set_fontsize(std::max(0, toInt(info["font_size"])));
  text.mutable_fontcolor()->set_a(color.a);
  text.mutable_fontcolor()->set_r(color.r);
  text.mutable_fontcolor()->set_g(color.g);
  text.mutable_fontcolor()->set_b(color.b);
  text.clear_txs();
  for (const Json::Value& line : info["contents"]) text.add_txs()->set_content(line.asString());
  return text.txs_size() > 0 && Annotation2Point::read(root, base);
}

std::string AnnotationImg::textWith(Json::Value base) const {
  if (image) {
    const tagPoint corner = rounded(start), opposite = rounded(end);
    Json::Value& info = base["imginfo"];
    info["imgid"] = image->id();
    info["layer"] = image->layer();
    info["has_select"] = image->has_select();
    info["ox"] = static_cast<double>(corner.x);
    info["oy"] = static_cast<double>(corner.y);
    info["w"] = static_cast<double>(opposite.x) - corner.x;
    info["h"] = static_cast<double>(opposite.y) - corner.y;
    info["rotate"] = image->rotate();
    info["url"] = image->file_url();
    info["file"] = localFile_;
  }
  return inBase(base) + "}";
}

std::string AnnotationMultiPoint::textWith(Json::Value base) const { return textOf(base, points); }

bool AnnotationMultiPoint::read(const Json::Value& root, const Json::Value& /*base*/) {
  points.clear();
  for (const Json::Value& point : root["points"]) points.push_back(toPoint(point));
  return true;
}

std::string AnnotationEraser::textWith(Json::Value base) const { return write(base); }

bool AnnotationEraser::read(const Json::Value& /*root*/, const Json::Value& /*base*/) { return true; }

}  // namespace rtcimp
