#ifndef WYL_ROOM_ROOMMEDIA_H_
#define WYL_ROOM_ROOMMEDIA_H_

#include <memory>

#include "wyl/room/roomhost.h"
#include "wyl/room/roomoptions.h"
#include "wyl/roominfo.h"
#include "wyl/thread/postedtasks.h"
#include "wyl/wylbase/peerconnection/session/mcustreamsession.h"
#include "wyl/wylbase/signalsession/signalsession.h"
#include "wyl/wylcommon/values/returntimes.h"

namespace rtcimp {

/// The room's connection to its media server, from one join to the end of the stay.
class RoomMedia final : private ConnectionSink {
 public:
  class Owner {
   public:
    /// `dataconnecting`, also when the connection is lost and the way is looked for, `dataconnected`, or
    /// `connectFailed` when the first attempt has failed.
    virtual void onConnection(qelv::wyl::ConnectionStatus status) = 0;

    /// The media server has been silent since `ms`, and may have forgotten this client: only `connect` with another
    /// reply would help. Returns whether one was asked for.
    virtual bool onMediaLost(int64_t ms) = 0;

   protected:
    ~Owner() = default;
  };

  RoomMedia(RoomServices& room, RoomHost& host, const RoomOptions& options, Owner& owner)
      : host_(host), options_(options), owner_(owner), session_(room) {}

  /// The user was let in, for the first time or, with `isReturn`, anew. Without a media server's keys in the reply
  /// there is nothing to connect to.
  void connect(const room_pdu::InviteRoomRep1& reply, const SignalSession& signalling, bool isReturn);
  void close();
  /// The same, and the application hears that its own media have ended: nothing brings them back.
  void giveUp();

  void HandleCandidateMsg(const room_pdu::CandidateMsg& body);

  void setAudioCodec(const std::string& codec) { session_.setAudioCodec(codec); }
  int refreshNetwork() { return session_.refreshNetwork(); }

  Streams& streams() { return session_; }
  StreamSessionStats& stats() { return session_.stats(); }

 private:
  McuStreamSession::Params paramsFrom(const room_pdu::InviteRoomRep1& reply) const;
  void onStateChange(const std::string& userId, StreamState state) override;
  void awaitReturn();

  RoomHost& host_;
  const RoomOptions& options_;
  Owner& owner_;

  McuStreamSession session_;
  bool isFirstConnection_ = true;
  int64_t lostAt_ = 0;  // Or when new keys were asked for since. `rtc::TimeMillis`; 0 while all is well.
  webrtc::TimeDelta patience_ = returning::kBeforeNewKeysForJoin;  // It doubles each time that new keys did not help.
  PostedTasks tasks_;
};

}  // namespace rtcimp

#endif  // WYL_ROOM_ROOMMEDIA_H_
