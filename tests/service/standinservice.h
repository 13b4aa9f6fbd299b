#ifndef TESTS_SERVICE_STANDINSERVICE_H_
#define TESTS_SERVICE_STANDINSERVICE_H_

#include <memory>
#include <string>

#include "tests/service/mediaserver.h"
#include "tests/service/reportserver.h"
#include "tests/service/restserver.h"
#include "tests/service/roomserver.h"
#include "tests/service/servicesettings.h"

namespace wyltest {

/// The conferencing service that the kit talks to, in the process of a test. It serves from its construction to its
/// destruction on a thread of its own; several can live side by side.
///
///     StandInService service({.accessKey = "key", .secretKey = "secret"});
///     engine->init(&listener, service.url(), "key", "secret");
///     EXPECT_EQ(service.rest().nextRequest("/rtc/auth/valid").parameters["access_key"], "key");
///
/// Its methods may be called from any thread and have taken effect when they return. Those named `next...` wait for
/// what they return, and throw after `kPatience`, which fails the test.
class StandInService {
 public:
  explicit StandInService(ServiceSettings settings = {});
  ~StandInService();

  /// For the engine.
  std::string url() const;        ///< http://127.0.0.1:PORT and the base path.
  std::string secureUrl() const;  ///< https://localhost:PORT and the base path.

  /// For a signalling session. An access token is good for any number of them.
  std::string roomAddress() const;         ///< 127.0.0.1:PORT
  std::string webSocketUrl() const;        ///< ws://127.0.0.1:PORT/signal
  std::string secureWebSocketUrl() const;  ///< wss://localhost:PORT/signal
  std::string accessToken();
  /// No token is good any more, as after a restart.
  void forgetLogins();

  ServicePorts ports() const;

  /// Who trusts this certificate trusts every service of this process: SSL_CERT_FILE takes the name.
  static std::string rootCertificateFile();

  RestServer& rest();
  RoomServer& room();
  MediaServer& media();
  ReportServer& reports();
  /// The room with this id, which lives as long as the service.
  Room& room(const std::string& id);

  /// These do to all servers but that of the reports what `Server` says; `service.room().disappear()` leaves the others
  /// alone.
  void staySilent(bool silent);
  void cutConnections();
  void disappear();
  void comeBack();
  void restart();

 private:
  struct Parts;
  const std::unique_ptr<Parts> parts_;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_STANDINSERVICE_H_
