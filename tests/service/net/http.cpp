/*
 * Takes HTTP requests apart and puts replies together. `readHttpRequest` remembers nothing between
 * calls: while the head or the body is incomplete it returns 0, and the next call starts again at
 * the first byte. It cuts views off the front, first the request line and then header by header,
 * and measures the body by its announced length. Parameters come from a body if there is one,
 * otherwise from the query.
 */
#include "tests/service/net/http.h"

#include <json/json.h>

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cstdlib>
#include <memory>

namespace wyltest {
namespace {

/// Cuts off what stands before `mark`, or everything.
std::string_view cut(std::string_view* text, std::string_view mark) {
  // Without the mark both minimums stop at the end, which leaves `text` empty. Cutting "a=1&b=2"
  // at "&" returns "a=1" and leaves "b=2".
  const size_t end = std::min(text->find(mark), text->size());
  const std::string_view front = text->substr(0, end);
  text->remove_prefix(std::min(end + mark.size(), text->size()));
  return front;
}

std::string lowerCase(std::string_view text) {
  std::string lower(text);
  // `std::tolower` is undefined for negative values, which a plain `char` above 127 may have.
  for (char& letter : lower) letter = static_cast<char>(std::tolower(static_cast<unsigned char>(letter)));
  return lower;
}

/// "%20" and the like; "+" stands for itself.
std::string percentDecoded(std::string_view text) {
  std::string decoded;
  while (!text.empty()) {
    const char* const code = text.data() + 1;
    unsigned char byte;
    // Both characters must be hexadecimal: "%2F" becomes "/", while "%2" and "%2g" stay as they
    // are.
    const bool encoded = text[0] == '%' && text.size() > 2 && std::from_chars(code, code + 2, byte, 16).ptr == code + 2;
    decoded += encoded ? static_cast<char>(byte) : text[0];
    text.remove_prefix(encoded ? 3 : 1);
  }
  return decoded;
}

std::map<std::string, std::string> queryParameters(std::string_view query) {
  std::map<std::string, std::string> parameters;
  while (!query.empty()) {
    std::string_view value = cut(&query, "&");
    // Decoded only after the cuts, so that "%26" in a value does not end it. Without "=" the value
    // is empty.
    const std::string name = percentDecoded(cut(&value, "="));
    parameters.emplace(name, percentDecoded(value));  // Of two with one name, the first counts.
  }
  return parameters;
}

std::map<std::string, std::string> jsonParameters(const std::string& body) {
  std::map<std::string, std::string> parameters;
  Json::Value json;
  const std::unique_ptr<Json::CharReader> reader(Json::CharReaderBuilder().newCharReader());
  if (!reader->parse(body.data(), body.data() + body.size(), &json, nullptr) || !json.isObject()) return parameters;
  for (const std::string& name : json.getMemberNames()) {
    const Json::Value& value = json[name];
    // Numbers and booleans become their text and null an empty one; arrays and objects stay JSON.
    parameters[name] = value.isConvertibleTo(Json::stringValue) ? value.asString() : value.toStyledString();
  }
  return parameters;
}

}  // namespace

size_t readHttpRequest(std::string_view bytes, HttpRequest* request) {
  const size_t headEnd = bytes.find("\r\n\r\n");
  if (headEnd == std::string_view::npos) return 0;
  std::string_view head = bytes.substr(0, headEnd);

  std::string_view target = cut(&head, "\r\n");
  const std::string_view method = cut(&target, " ");
  // Uses up everything and leaves `request` untouched, so that the method of a fresh one stays
  // empty.
  if (!target.ends_with(" HTTP/1.1") && !target.ends_with(" HTTP/1.0")) return bytes.size();
  std::string_view query = cut(&target, " ");

  while (!head.empty()) {
    std::string_view value = cut(&head, "\r\n");
    // Cuts at the first colon only: "Host: a:80" gives "host" and, without the blank, "a:80".
    const std::string name = lowerCase(cut(&value, ":"));
    value.remove_prefix(std::min(value.find_first_not_of(' '), value.size()));
    request->headers[name] = value;
  }

  const size_t bodyStart = headEnd + 4;
  // A missing header reads as an empty string here and so as length 0.
  const size_t length = std::strtoul(request->headers["content-length"].c_str(), nullptr, 10);
  // Subtracts, because `bodyStart` plus a huge length could overflow.
  if (bytes.size() - bodyStart < length) return 0;

  request->last = lowerCase(request->headers["connection"]) == "close";
  request->method = method;
  // Until here `query` is the whole target: "/a?b=1" is split into "/a" and "b=1".
  request->path = cut(&query, "?");
  request->body = bytes.substr(bodyStart, length);
  request->parameters = request->body.empty() ? queryParameters(query) : jsonParameters(request->body);
  return bodyStart + length;
}

std::string httpReply(int status, std::string_view headers, std::string_view body) {
  std::string reply = "HTTP/1.1 " + std::to_string(status) + (status < 400 ? " OK\r\n" : " Refused\r\n");
  reply += headers;
  reply += "\r\n";
  reply += body;
  return reply;
}

}  // namespace wyltest
