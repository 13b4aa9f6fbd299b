#ifndef WYL_ROOM_SIGNALSESSIONS_H_
#define WYL_ROOM_SIGNALSESSIONS_H_

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "rtc_base/proxy_info.h"
#include "rtc_base/socket_address.h"
#include "wyl/room/roomhost.h"
#include "wyl/room/roomoptions.h"
#include "wyl/thread/postedtasks.h"
#include "wyl/wylbase/signalsession/signalsession.h"

namespace rtcimp {

/// Opens the sessions of rooms. One is opened ahead, while nobody waits for it: who joins a room soon saves the two
/// round trips that it takes. It ends by itself when nobody comes, and nobody hears of it when it fails. On
/// "SDKThread".
class SignalSessions final : private SignalSession::Listener {
 public:
  /// A room server, as one room wants to reach it.
  struct Server {
    std::string address, accessToken;
    std::optional<std::string> key{};  ///< Enciphers what is sent.
    bool operator==(const Server& other) const = default;
  };

  explicit SignalSessions(RoomHost& host) : host_(host) {}
  ~SignalSessions() { clear(); }

  /// The session that is ready or about to be, if it is with that server, which may have left it since. Or null.
  std::shared_ptr<SignalSession> take(const Server& server, SignalSession::Listener& listener);

  /// Sets `session` before the listener hears of it. False when there is no such address or key.
  [[nodiscard]] bool open(const Server& server, SignalSession::Listener& listener,
                          std::shared_ptr<SignalSession>& session);

  /// Makes another session ready after one was taken that does not answer, and says when it is open.
  void openAnother(const RoomOptions& options, std::function<void()> whenOpen);

  /// Somebody may join a room soon, with such options.
  void prepare(const RoomOptions& options = {});
  void clear();
  /// Whether the service is about to say where its server is.
  bool isAsking() const { return question_ != nullptr; }
  /// The service names another server each time: who goes ahead would have to move.
  void stayBehind() { isBehind_ = true; }

  /// Of the two addresses that the service names, the one for a room with these options. `silent` is a WebSocket
  /// address that does not answer.
  static std::string chooseAddress(RoomHost& host, const RoomOptions& options, const std::string& tcp,
                                   const std::string& webSocket, const std::string& silent = "");

 private:
  /// To an address, as the application has it at the moment.
  struct Way {
    std::string host, path;
    int port = 0;
    bool isWebSocket = false, isSecure = false;
    rtc::ProxyType proxyType = rtc::PROXY_NONE;
    rtc::SocketAddress proxy;
    bool operator==(const Way& other) const = default;
  };
  static Way wayTo(const std::string& address);

  bool isReadyFor(const Server& server) const;
  void askForServer(const RoomOptions& options);
  void openAhead(const RoomOptions& options);
  void keep();

  void OnStateChange(SignalSession* session, SignalState state, int err) override;
  void OnReceive(SignalSession* /*session*/, const room_pdu::Packet& /*pdu*/) override {}

  RoomHost& host_;
  RestFulClient::Call question_;
  std::shared_ptr<SignalSession> ready_;  // Or about to be.
  Server server_;                         // This and the way are its own.
  Way way_;
  int64_t begunAt_ = 0;
  std::function<void()> whenOpen_;
  Server refusing_;  // Has refused such a session, and would again.
  bool isBehind_ = false;
  PostedTasks tasks_;
};

}  // namespace rtcimp

#endif  // WYL_ROOM_SIGNALSESSIONS_H_
