#ifndef WYL_ROOM_ROOMMEDIA_H_
#define WYL_ROOM_ROOMMEDIA_H_

#include <memory>

#include "wyl/room/roomhost.h"
#include "wyl/room/roomoptions.h"
#include "wyl/roominfo.h"
#include "wyl/wylbase/peerconnection/streamsessionmanager.h"

namespace rtcimp {

/// The room's connection to its media server, from one join to the end of the stay.
class RoomMedia final : private ConnectionSink {
 public:
  class Owner {
   public:
    /// `dataconnecting`, `dataconnected`, or `connectFailed` when the first attempt has failed.
    virtual void onConnection(qelv::wyl::ConnectionStatus status) = 0;

   protected:
    ~Owner() = default;
  };

  RoomMedia(RoomHost& host, const RoomOptions& options, Owner& owner) : host_(host), options_(options), owner_(owner) {}

  /// The user was let in, for the first time or, with `isReturn`, anew. Without a media server's keys in the reply
  /// there is nothing to connect to.
  void connect(const room_pdu::InviteRoomRep1& reply, const std::string& userId,
               const std::shared_ptr<SignalSession>& signalling, bool isReturn);
  void leave();

  void HandleCandidateMsg(const room_pdu::CandidateMsg& body);

  int refreshNetwork();

 private:
  StreamSession::Params paramsFrom(const room_pdu::InviteRoomRep1& reply, const std::string& userId) const;
  void onStateChange(const std::string& userId, StreamState state) override;

  RoomHost& host_;
  const RoomOptions& options_;
  Owner& owner_;

  StreamSessionManager sessions_;
  bool isFirstConnection_ = true;
};

}  // namespace rtcimp

#endif  // WYL_ROOM_ROOMMEDIA_H_
