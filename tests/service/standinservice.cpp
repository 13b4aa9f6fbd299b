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
  RoomServer room{loop, settings, login};
  RestServer rest{loop, settings, login, room};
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

ServicePorts StandInService::ports() const {
  ServicePorts ports = parts_->room.ports();
  ports.http = parts_->rest.ports().http;
  ports.https = parts_->rest.ports().https;
  return ports;
}

std::string StandInService::rootCertificateFile() { return wyltest::rootCertificateFile(); }

RestServer& StandInService::rest() { return parts_->rest; }
RoomServer& StandInService::room() { return parts_->room; }
Room& StandInService::room(const std::string& id) { return parts_->room.room(id); }

void StandInService::staySilent(bool silent) {
  rest().staySilent(silent);
  room().staySilent(silent);
}

void StandInService::cutConnections() {
  rest().cutConnections();
  room().cutConnections();
}

void StandInService::disappear() {
  rest().disappear();
  room().disappear();
}

void StandInService::comeBack() {
  rest().comeBack();
  room().comeBack();
}

void StandInService::restart() {
  disappear();
  comeBack();
}

}  // namespace wyltest
