#include "wyl/wylrecord/restfulclient.h"

#include <json/json.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <charconv>
#include <string_view>

#include "absl/strings/ascii.h"
#include "absl/strings/match.h"
#include "wyl/httpmodule/httpclient.h"
#include "wyl/iwylengine.h"
#include "wyl/log/log.h"
#include "wyl/resultcode.h"
#include "wyl/wylcommon/module/inputcheck.h"
#include "wyl/wylcommon/options/rtcoption.h"
#include "wyl/wylcommon/text/format.h"
#include "wyl/wylcommon/text/textcodec.h"

namespace rtcimp {
namespace {

// Milliseconds.
constexpr int kGetTimeout = 5'000;
constexpr int kPostTimeout = 15'000;

/// Read as JSON, the longest reply of HTTP would hold up "SDKThread" for a minute, and take gigabytes.
constexpr size_t kLongestReply = 1024 * 1024;

std::atomic<int> lastCallId{1};

std::string withQuery(std::string path, const RestFulClient::Parameters& parameters) {
  char separator = '?';
  for (const auto& [name, value] : parameters) {
    path.append(1, std::exchange(separator, '&')).append(name).append("=");
    path += rtcbase::s_transform(value.asString(), rtcbase::url_encode);
  }
  return path;
}

std::string asJson(const RestFulClient::Parameters& parameters) {
  Json::Value object(Json::objectValue);
  for (const auto& [name, value] : parameters) {
    if (!object.isMember(name)) object[name] = value;
  }
  return object.toStyledString();
}

/// The service's result, after `read` has taken what it wants; 1014 for anything that is no proper reply.
int readReply(const rtcbase::RtHttpRequest& request, const std::string& path, const RestFulClient::Read& read) {
  const int failure = rtcbase::failureOf(request);
  std::string problem = failure ? qelv::wyl::IWYLEngine::getErrorMessage(failure) : "request failed";
  try {
    Json::Value reply;
    const std::string text = request.isSuccessful() ? request.response() : "";
    if (text.size() <= kLongestReply && Json::Reader(Json::Features::strictMode()).parse(text, reply)) {
      const int result = reply["ret"].asInt();
      if (result == WYL_Success) {
        read(reply);
      } else {
        const Json::Value& message = reply["msg"];
        WYL_LOG(ERROR) << "request.path=" << path
                       << ",errMsg=" << singleLine(message.isString() ? message.asString() : message.toStyledString())
                       << ",ret=" << result;
      }
      return result;
    }
  } catch (const Json::Exception& unexpected) {
    problem = unexpected.what();
  }
  WYL_LOG(ERROR) << "request.path=" << path << "request failed or response parse failed. scode=" << request.getSCode()
                 << ",reason=" << problem;
  return WYL_Error_TimeOut;
}

void start(rtcbase::RtHttpRequest& request, const std::string& path, RestFulClient::Read read,
           RestFulClient::Done done) {
  request.start([path, read = std::move(read), done = std::move(done)](rtcbase::RtHttpRequest* finished) {
    done(readReply(*finished, path, read));
  });
}

/// Whether a path leads to a call, wherever the service has its interface.
bool isCall(const std::string& path) {
  const std::string lower = absl::AsciiStrToLower(path) + "/";
  return std::ranges::any_of(std::array{"/rtc/", "/sdk/", "/sdkapi/", "/uploadfile/"},
                             [&](const char* call) { return lower.find(call) != std::string::npos; });
}

/// Whether everybody reads the path alike: some servers take "/x/../a", "//a", "/%61" and "/a;b" for "/a".
bool isPlain(const std::string& path) {
  const auto has = [&path](const char* text) { return path.find(text) != std::string::npos; };
  if (has(";") || has("\\") || has("//") || has("/./") || has("/../")) return false;
  for (size_t i = path.find('%'); i != std::string::npos; i = path.find('%', i + 1)) {
    const std::string code = path.substr(i + 1, 2);
    unsigned char byte = 0;
    if (code.size() < 2 || std::from_chars(code.data(), code.data() + 2, byte, 16).ptr != code.data() + 2) return false;
    const bool isPart = byte < ' ' || absl::ascii_isalnum(byte) || byte == '.' || byte == '/';
    if (isPart || byte == '%' || byte == ';' || byte == '\\') return false;
  }
  return true;
}

}  // namespace

ServiceAddress ServiceAddress::parse(std::string url) {
  ServiceAddress address;
  if (url.starts_with("https://")) {
    address.secure = true;
    url.erase(0, 8);
  } else if (url.starts_with("http://")) {
    url.erase(0, 7);
  }
  if (url.ends_with("/")) url.pop_back();

  const size_t pathBegin = url.find('/');
  if (pathBegin != std::string::npos) address.path = url.substr(pathBegin);
  const std::string server = url.substr(0, pathBegin);
  const size_t colon = server.find(':');
  address.host = server.substr(0, colon);

  int port = 0;
  if (colon != std::string::npos) std::from_chars(&server[colon + 1], server.data() + server.size(), port);
  address.port = port > 0 ? port : address.secure ? 443 : 80;
  return address;
}

int RestFulClient::initWithParent(const std::string& serverUrl) {
  WYL_LOG_OF(this, INFO) << "severurl=" << serverUrl;
  WYL_RETURN_IF_FAILED(InputStringArgValid(serverUrl));
  const ServiceAddress server = ServiceAddress::parse(serverUrl);
  if (server.host.empty()) {
    WYL_LOG_OF(this, ERROR) << "url is invalid, addr = " << server.host << ",port = " << server.port;
    return WYL_Error_Invalid_Arg;
  }
  server_ = server;
  fileServers_.clear();
  addFileServer(serverUrl);
  return WYL_Success;
}

RestFulClient::Call RestFulClient::call(const std::string& path, const Parameters& parameters, Read read, Done done) {
  const bool isGet = RTCOption::Instance()->get<bool>(qelv::wyl::eo_rest_use_get);
  Call request = isGet ? requestTo(server_, withQuery(server_.path + path, parameters), kGetTimeout)
                       : requestTo(server_, path, kPostTimeout);
  if (!isGet) {
    request->set_verb(rtcbase::RtHttpRequest::Verb::POST);
    request->set_content("application/json", asJson(parameters));
  }
  start(*request, path, std::move(read), std::move(done));
  return request;
}

RestFulClient::Call RestFulClient::postFile(const std::string& path, const std::string& contentType,
                                            const std::string& content, const rtcbase::HttpFile& file, int timeout,
                                            Read read, Done done) {
  Call request = requestTo(server_, path, timeout);
  request->set_verb(rtcbase::RtHttpRequest::Verb::POST);
  request->set_content(contentType, content);
  rtcbase::setFile(*request, file);
  start(*request, path, std::move(read), std::move(done));
  return request;
}

RestFulClient::Call RestFulClient::fetch(const std::string& url, int timeout,
                                         std::function<void(const std::optional<std::string>& bytes)> done) {
  const size_t host = url.find("://") + 3;
  const Call request = requestTo(*fileServerOf(url), url.substr(std::min(url.find('/', host), url.size())), timeout);
  request->start([done = std::move(done)](rtcbase::RtHttpRequest* finished) {
    done(finished->isSuccessful() ? std::optional(finished->response()) : std::nullopt);
  });
  return request;
}

RestFulClient::Call RestFulClient::requestTo(const ServiceAddress& server, const std::string& path, int timeout) {
  Call request = rtcbase::RtHttpRequest::Create("SDK");
  request->set_header("Cache-Control", "no-store");  // Replies may hold tokens.
  request->set_secure(server.secure);
  request->set_host(server.host);
  request->set_port(server.port);
  request->set_path(path);
  request->set_timeout(timeout);
  return request;
}

void RestFulClient::addFileServer(const std::string& url) {
  ServiceAddress server = ServiceAddress::parse(url);
  server.path.clear();
  const bool isKnown = std::ranges::find(fileServers_, server) != fileServers_.end();
  if (!isKnown && !server.host.empty() && (server.secure || !server_.secure)) fileServers_.push_back(server);
}

/// Readers of URLs disagree on what is odd, such as a user's name: the text up to the path has to be plain.
const ServiceAddress* RestFulClient::fileServerOf(const std::string& url) const {
  const size_t scheme = url.find("://");
  if (scheme == std::string::npos) return nullptr;
  const size_t end = std::min(url.find('/', scheme + 3), url.size());
  const std::string path = url.substr(end, url.find_first_of("?#", end) - end);
  if (!isPlain(path) || isCall(path)) return nullptr;
  const std::string origin = absl::AsciiStrToLower(url.substr(0, end));
  const auto isHere = [&origin](const ServiceAddress& server) {
    const std::string host = (server.secure ? "https://" : "http://") + absl::AsciiStrToLower(server.host);
    const bool isUsualPort = server.port == (server.secure ? 443 : 80);
    return origin == host + ":" + std::to_string(server.port) || (isUsualPort && origin == host);
  };
  const auto found = std::ranges::find_if(fileServers_, isHere);
  return found != fileServers_.end() ? &*found : nullptr;
}

std::string RestFulClient::atNamedAddress(const std::string& url) const {
  const std::string host = "://" + absl::AsciiStrToLower(server_.host);
  const size_t begin = url.find("://");
  const bool isWeb = url.starts_with("http://") || url.starts_with("https://");
  if (!isWeb || server_.host.empty() || mayHoldToken(url)) return url;
  const size_t path = std::min(url.find('/', begin + 3), url.size());
  const std::string place = absl::AsciiStrToLower(url.substr(begin, path - begin));
  const bool hasPort =
      place.starts_with(host + ":") && place.find_first_not_of("0123456789", host.size() + 1) == place.npos;
  if (place != host && !hasPort) return url;
  return (server_.secure ? "https" : "http") + host + ":" + std::to_string(server_.port) + url.substr(path);
}

int RestFulClient::nextCallId() { return ++lastCallId; }

}  // namespace rtcimp
