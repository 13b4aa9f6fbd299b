#include "wyl/wylrecord/restfulclient.h"

#include <json/json.h>

#include <atomic>
#include <charconv>

#include "wyl/log/log.h"
#include "wyl/resultcode.h"
#include "wyl/wylcommon/inputcheck.h"
#include "wyl/wylcommon/textcodec.h"

namespace rtcimp {
namespace {

std::atomic<int> lastCallId{1};
std::atomic<bool> useGet{true};

std::string withQuery(std::string path, const RestFulClient::Parameters& parameters) {
  char separator = '?';
  for (const auto& [name, value] : parameters) {
    path.append(1, std::exchange(separator, '&')).append(name).append("=");
    path += rtcbase::s_transform(value, rtcbase::url_encode);
  }
  return path;
}

std::string asJson(const RestFulClient::Parameters& parameters) {
  Json::Value object(Json::objectValue);
  for (const auto& [name, value] : parameters) object[name] = value;
  return object.toStyledString();
}

/// The service's result, after `read` has taken what it wants; 1014 for anything that is no proper reply.
int readReply(const rtcbase::RtHttpRequest& request, const std::string& path, const RestFulClient::Read& read) {
  std::string problem = "request failed";
  try {
    Json::Value reply;
    if (request.isSuccessful() && Json::Reader(Json::Features::strictMode()).parse(request.response(), reply)) {
      const int result = reply["ret"].asInt();
      if (result == WYL_Success) {
        read(reply);
      } else {
        WYL_LOG(ERROR) << "request.path=" << path << "errMsg=" << reply["msg"].asString() << ",ret=" << result;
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
  if (int result = InputStringArgValid(serverUrl)) return result;
  const ServiceAddress server = ServiceAddress::parse(serverUrl);
  if (server.host.empty()) {
    WYL_LOG_OF(this, ERROR) << "url is invalid, addr = " << server.host << ",port = " << server.port;
    return WYL_Error_Invalid_Arg;
  }
  server_ = server;
  return WYL_Success;
}

RestFulClient::Call RestFulClient::call(const std::string& path, const Parameters& parameters, Read read, Done done) {
  Call request = rtcbase::RtHttpRequest::Create("SDK");
  request->set_secure(server_.secure);
  request->set_host(server_.host);
  request->set_port(server_.port);
  if (useGet) {
    request->set_timeout(5000);
    request->set_path(withQuery(server_.path + path, parameters));
  } else {
    request->set_timeout(15000);
    request->set_verb(rtcbase::RtHttpRequest::Verb::POST);
    request->set_path(path);
    request->set_content("application/json", asJson(parameters));
  }
  request->start([path, read = std::move(read), done = std::move(done)](rtcbase::RtHttpRequest* finished) {
    done(readReply(*finished, path, read));
  });
  return request;
}

int RestFulClient::nextCallId() { return ++lastCallId; }

void RestFulClient::setUseGet(bool get) { useGet = get; }

}  // namespace rtcimp
