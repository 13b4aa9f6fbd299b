#include "tests/service/standinservice.h"

#include "tests/service/login.h"
#include "tests/service/net/certificate.h"

namespace wyltest {

struct StandInService::Parts {
  explicit Parts(ServiceSettings given) : settings(std::move(given)) { loop.start(); }
  ~Parts() { loop.stop(); }

  const ServiceSettings settings;
  EventLoop loop;
  Login login{settings.accessKey, settings.secretKey};
  MediaServer media{loop, settings};
  RoomServer room{loop, settings, login, media};
  ReportServer reports{loop};
  RestServer rest{loop, settings, login, room, reports};
};

StandInService::StandInService(ServiceSettings settings) : parts_(std::make_unique<Parts>(std::move(settings))) {}

StandInService::~StandInService() = default;

std::string StandInService::url() const { return parts_->rest.url(false); }
std::string StandInService::secureUrl() const { return parts_->rest.url(true); }
std::string StandInService::roomAddress() const { return parts_->room.address(); }
std::string StandInService::webSocketUrl() const { return "ws://" + parts_->room.webSocketAddress(false); }
std::string StandInService::secureWebSocketUrl() const { return "wss://" + parts_->room.webSocketAddress(true); }

std::string StandInService::accessToken() {
  std::string token;
  parts_->loop.run([&] { token = parts_->login.grant().token; });
  return token;
}

void StandInService::forgetLogins() {
  parts_->loop.run([this] { parts_->login.forget(); });
}

ServicePorts StandInService::ports() const {
  ServicePorts ports = parts_->room.ports();
  ports.http = parts_->rest.ports().http;
  ports.https = parts_->rest.ports().https;
  ports.media = parts_->media.port();
  return ports;
}

std::string StandInService::rootCertificateFile() { return wyltest::rootCertificateFile(); }

RestServer& StandInService::rest() { return parts_->rest; }
RoomServer& StandInService::room() { return parts_->room; }
ReportServer& StandInService::reports() { return parts_->reports; }
MediaServer& StandInService::media() { return parts_->media; }
Room& StandInService::room(const std::string& id) { return parts_->room.room(id); }

void StandInService::staySilent(bool silent) {
  rest().staySilent(silent);
  room().staySilent(silent);
  media().staySilent(silent);
}

void StandInService::cutConnections() {
  rest().cutConnections();
  room().cutConnections();
  media().cutConnections();
}

void StandInService::disappear() {
  rest().disappear();
  room().disappear();
  media().disappear();
}

void StandInService::comeBack() {
  rest().comeBack();
  room().comeBack();
  media().comeBack();
}

void StandInService::restart() {
  disappear();
  comeBack();
}

}  // namespace wyltest
