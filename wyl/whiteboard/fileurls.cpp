#include "wyl/whiteboard/fileurls.h"

#include <set>

#include "wyl/wylcommon/text/textcodec.h"

namespace rtcimp {
namespace {

/// "token=...&", as they were put into URLs. Those of all rooms: applications copy boards from one to the other.
std::set<std::string>& parameters() {
  static auto& parameters = *new std::set<std::string>;
  return parameters;
}

}  // namespace

std::string FileUrls::withToken(const std::string& url, const std::string& token) const {
  std::string place = service_.atNamedAddress(url);
  const size_t query = place.find('?');
  if (query == std::string::npos || token.empty() || !service_.mayHoldToken(place)) return url;
  const std::string parameter = "token=" + rtcbase::s_transform(token, rtcbase::url_encode) + "&";
  parameters().insert(parameter);
  place.insert(query + 1, parameter);
  return place;
}

std::string FileUrls::withoutToken(std::string url) {
  for (const std::string& parameter : parameters()) {
    const size_t found = url.find(parameter);
    if (found != std::string::npos) url.erase(found, parameter.size());
  }
  return url;
}

}  // namespace rtcimp
