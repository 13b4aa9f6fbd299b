#include "tests/service/restserver.h"

#include <json/writer.h>

#include "tests/service/login.h"
#include "tests/service/net/certificate.h"
#include "tests/service/net/httpconnection.h"
#include "tests/service/roomserver.h"

namespace wyltest {
namespace {

Json::Value result(int code, const std::string& message) {
  Json::Value reply;
  reply["ret"] = code;
  reply["msg"] = message;
  return reply;
}

Json::Value success() { return result(0, "ok"); }
Json::Value unknownToken() { return result(401, "unknown token"); }

std::string parameter(const HttpRequest& request, const std::string& name) {
  const auto found = request.parameters.find(name);
  return found == request.parameters.end() ? "" : found->second;
}

}  // namespace

const RestServer::Reply RestServer::kUnknown = {404, "", "unknown path"};

const std::map<std::string, RestServer::Call> RestServer::kCalls = {
    {"/rtc/auth/valid", &RestServer::logIn},
    {"/sdk/config/serverinfo", &RestServer::serverInfo},
    {"/sdk/get_mcu", &RestServer::findRoomServer},
};

HttpRequest RestServer::nextRequest(const std::string& path) {
  return requests_.next([&](const HttpRequest& request) { return request.path == path; }, "request for " + path);
}

std::vector<HttpRequest> RestServer::requests(const std::string& path) const {
  return requests_.all([&](const HttpRequest& request) { return request.path == path; });
}

void RestServer::answer(const std::string& path, int status, const std::string& body) {
  loop_.run([&] { manners_[path].reply = Reply{status, body, "as told"}; });
}

void RestServer::delay(const std::string& path, std::chrono::milliseconds time) {
  loop_.run([&] { manners_[path].delay = time; });
}

void RestServer::answerTruly() {
  loop_.run([this] { manners_.clear(); });
}

RestServer::RestServer(EventLoop& loop, const ServiceSettings& settings, Login& login, const RoomServer& room)
    : Server(loop, settings.restLatency, settings.tell), settings_(settings), login_(login), room_(room) {
  const auto connection = [this](bool secure) {
    return [this, secure] {
      return std::make_shared<HttpConnection>(
          secure, [this](const auto& connection, const HttpRequest& request) { onRequest(connection, request); });
    };
  };
  ports_.http = serve(settings.ports.http, nullptr, connection(false));
  ports_.https = serve(settings.ports.https, serverTls(), connection(true));
}

std::string RestServer::url(bool secure) const {
  return (secure ? "https://localhost:" + std::to_string(ports_.https)
                 : "http://127.0.0.1:" + std::to_string(ports_.http)) +
         settings_.basePath;
}

void RestServer::onRequest(const std::shared_ptr<HttpConnection>& connection, HttpRequest request) {
  const bool below = removeBasePath(&request);
  requests_.add(request);

  const auto found = manners_.find(request.path);
  const Manner manner = found == manners_.end() ? Manner() : found->second;
  const Reply reply = manner.reply ? *manner.reply : below ? replyTo(request) : kUnknown;
  tell(request.method + " " + request.path + ": " + reply.meaning);
  if (manner.delay.count() == 0) return connection->reply(reply.status, reply.body);
  loop_.after(manner.delay, [connection, reply] { connection->reply(reply.status, reply.body); });
}

bool RestServer::removeBasePath(HttpRequest* request) const {
  if (!request->path.starts_with(settings_.basePath)) return request->method == "POST";
  request->path.erase(0, settings_.basePath.size());
  return true;
}

RestServer::Reply RestServer::replyTo(const HttpRequest& request) {
  const auto call = kCalls.find(request.path);
  if (call == kCalls.end()) return kUnknown;
  const Json::Value reply = (this->*call->second)(request);
  Json::StreamWriterBuilder writer;
  if (settings_.compactJson) writer["indentation"] = "";
  return {200, Json::writeString(writer, reply), reply["msg"].asString()};
}

Json::Value RestServer::logIn(const HttpRequest& request) {
  if (!login_.accepts(parameter(request, "access_key"), parameter(request, "digest"))) {
    return result(401, "wrong access key or digest");
  }
  const Login::Grant grant = login_.grant();
  Json::Value reply = success();
  reply["random"] = grant.random;
  reply["key"] = grant.key;
  return reply;
}

Json::Value RestServer::serverInfo(const HttpRequest& request) {
  if (!login_.knows(parameter(request, "token"))) return unknownToken();
  Json::Value reply = success();
  reply["room_server"]["uri"] = room_.address();
  reply["room_server"]["websocket_addr"] = room_.webSocketAddress(request.secure);
  reply["room_server"]["protocol"] = "tcp";
  reply["rest_uri"] = url(request.secure);
  reply["is_cluster"] = settings_.cluster;
  if (!settings_.signalKey.empty()) reply["signal_data"] = settings_.signalKey;
  reply["ice_servers"] = Json::arrayValue;
  reply["open_statistic"] = 0;
  reply["open_logger"] = 0;
  return reply;
}

Json::Value RestServer::findRoomServer(const HttpRequest& request) {
  const std::string token = parameter(request, "access_token");
  if (!login_.knows(token)) return unknownToken();
  if (parameter(request, "room_id").empty()) return result(404, "no such room");
  Json::Value reply = success();
  reply["addr"] = room_.address();
  reply["websocket_addr"] = (request.secure ? "wss://" : "ws://") + room_.webSocketAddress(request.secure);
  reply["access_token"] = token;
  return reply;
}

}  // namespace wyltest
