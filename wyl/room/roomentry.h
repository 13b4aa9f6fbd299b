#ifndef WYL_ROOM_ROOMENTRY_H_
#define WYL_ROOM_ROOMENTRY_H_

#include <memory>
#include <string>

#include "wyl/room/roomhost.h"
#include "wyl/room/roomoptions.h"
#include "wyl/roominfo.h"
#include "wyl/thread/postedtasks.h"
#include "wyl/wylbase/signalsession/signalsession.h"

namespace rtcimp {

/// The way into a room, and back into it: asks the service for the room server, opens the signalling session, sends the
/// invitation. Once inside it watches over the session, and joins anew when that has given up and the options allow it.
class RoomEntry final : private SignalSession::Listener {
 public:
  struct Visitor {
    qelv::wyl::User user;
    std::string password;
  };

  class Owner {
   public:
    /// Inside. `isReturn` when that is not for the first time.
    virtual void onEntered(const room_pdu::InviteRoomRep1& reply, bool isReturn) = 0;

    /// The first attempt has failed, and there will be no other.
    virtual void onRefused(int result) = 0;

    /// Of the connection, once inside: lost and being renewed, back, lost for good.
    virtual void onConnection(qelv::wyl::ConnectionStatus status) = 0;

    /// The room is about to be joined, for the first time or anew.
    virtual void onEntering() = 0;

    virtual void onPdu(const room_pdu::Packet& pdu) = 0;

   protected:
    ~Owner() = default;
  };

  /// `visitor` is read for every attempt.
  RoomEntry(RoomHost& host, RoomOptions& options, const Visitor& visitor, Owner& owner)
      : host_(host), options_(options), visitor_(visitor), owner_(owner) {}

  void enter(const std::string& roomId);

  /// Ends everything; the owner hears nothing more. What was sent before still goes out.
  void leave();

  /// Joins anew, as the server asks for. Not after `stayOut`.
  void enterAgain();

  /// The visitor was removed: the room is not joined anew until `enter`.
  void stayOut() { isWelcome_ = false; }

  /// For a change of network: renews the connection.
  int reconnect();
  /// Gives the session the options about reconnecting.
  void applyReconnectOptions();

  int send(std::string pdu);
  /// Null while there is none.
  const std::shared_ptr<SignalSession>& session() const { return session_; }

  bool isEntering() const { return stage_ == Stage::entering || stage_ == Stage::returning; }
  bool isInside() const { return stage_ == Stage::inside; }
  bool isConnected() const;

 private:
  enum class Stage { away, entering, inside, returning };

  // The steps of an attempt.
  void askForServer();
  void onServerConfig(int result);
  void askCluster();
  void onClusterReply(int result);
  void connect(const std::string& address);
  std::shared_ptr<SignalSession> makeSession(SignalSession::Transport transport) const;
  void sendInvitation();
  void HandleInviteResponse(const std::string& body);
  void fail(int result);

  std::string chooseAddress(const std::string& tcp, const std::string& webSocket) const;
  std::string accessToken() const;
  std::string userResources() const;

  void OnStateChange(SignalSession* session, SignalState state, int err) override;
  void OnReceive(SignalSession* session, const room_pdu::Packet& pdu) override;
  void onSessionClosed(int err);
  bool mayEnterAgain() const;
  void dropAttempt();

  RoomHost& host_;
  RoomOptions& options_;
  const Visitor& visitor_;
  Owner& owner_;

  Stage stage_ = Stage::away;
  std::string roomId_;
  bool isWelcome_ = true;

  struct ClusterServer {
    std::string address, webSocketAddress, accessToken;
  };
  ClusterServer clusterServer_;

  RestFulClient::Call request_;
  std::shared_ptr<SignalSession> session_;
  std::string iceUfrag_;  // By which the media server knows this stay.
  int64_t lostAt_ = 0;    // On the clock of `rtc::TimeMillis`; 0 while all is well.
  PostedTasks tasks_;
};

}  // namespace rtcimp

#endif  // WYL_ROOM_ROOMENTRY_H_
