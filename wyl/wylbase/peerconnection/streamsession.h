#ifndef WYL_WYLBASE_PEERCONNECTION_STREAMSESSION_H_
#define WYL_WYLBASE_PEERCONNECTION_STREAMSESSION_H_

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "wyl/wylbase/peerconnection/comingoperations.h"
#include "wyl/wylbase/peerconnection/connectionsinks.h"
#include "wyl/wylbase/signalsession/signalsession.h"

namespace rtcimp {

/// All media of a room: one connection to its media server, over which everything is published and subscribed. Belongs
/// to "SDKThread".
class StreamSession : public ComingOperations {
 public:
  /// A helper in finding a way to the media server.
  struct IceServer {
    std::string uri, username, password;
  };

  /// Who joined, and the media server's end of the connection as the join reply describes it.
  struct Params {
    std::string userId;
    int32_t nodeId = 0;
    std::string roomid;
    std::string setup;  ///< The server's part in the DTLS handshake: "active" or "passive".
    std::string iceUfrag, icePwd;
    std::string finger_print;
    std::string icePriorityProtocol = "udp";
    std::string audiocodec = "opus";
    std::vector<IceServer> iceServers;
  };

  virtual ~StreamSession() = default;

  // What these set counts for the next connection.
  virtual int setParams(const Params& params) = 0;
  virtual int setVideoCodec(const std::string& codec) = 0;
  virtual int setAutoSubscribeAudio(bool enable) = 0;

  /// Begins to connect; the sink hears how it goes on. `WYL_Error_Already_Initialized` until `uninitlize`.
  virtual int initlize(ConnectionSink* sink, bool dropRecvMedia) = 0;
  /// Connects anew, to a server that may have forgotten this client.
  virtual int reconnect(ConnectionSink* sink, bool dropRecvMedia) = 0;
  /// For a change of network: looks for another way to the same server.
  virtual int refreshNetwork() = 0;
  /// Ends all media, until `reconnect`.
  virtual int closeConnect() = 0;
  /// Ends all media, and tells the sink nothing more.
  virtual int uninitlize() = 0;
  virtual StreamState getState() const = 0;

  /// The way to the room server; null when there is none.
  virtual int setSignalSession(std::shared_ptr<SignalSession> session) = 0;
  virtual int sendPdu(int type, int priority, int src, int dst, const std::string& body) = 0;

  /// The room server's address as this client reaches it, and whether a proxy there lets no UDP through.
  virtual int setRemoteICEaddr(const std::string& addr, bool udpBlocked) = 0;
  /// Where the media server can be reached. May come before there is a connection.
  virtual int setRemoteICECandidate(const std::string& sdpMid, int sdpMLineIndex, const std::string& candidate) = 0;

  // Who hears of which media; the last one counts.
  virtual int setAudioSink(ConnectionAudioSink* sink) = 0;
  virtual int setVideoSink(ConnectionVideoSink* sink) = 0;
  virtual int setScreenSink(ConnectionScreenSink* sink) = 0;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_STREAMSESSION_H_
