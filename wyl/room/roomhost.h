#ifndef WYL_ROOM_ROOMHOST_H_
#define WYL_ROOM_ROOMHOST_H_

#include <string>

#include "wyl/pdu/room_cmd_2.1.0.pb.h"
#include "wyl/user.h"
#include "wyl/wylbase/peerconnection/description/sdp.h"
#include "wyl/wylrecord/authrestfulclient.h"
#include "wyl/wylrecord/serverconfig.h"

namespace rtcimp {

/// What rooms need of the engine, on "SDKThread".
class RoomHost {
 public:
  struct SystemInfo {
    std::string os, net, endpoint;
  };

  virtual bool isWorking() const = 0;
  virtual AuthRestFulClient& restClient() = 0;

  /// Asks the service how to reach the room server; `serverConfig` has the answer when `done` gets 0. An empty
  /// id stands for any room. Letting the call go drops it.
  [[nodiscard]] virtual RestFulClient::Call getMcuConfigFromServer(const std::string& roomId,
                                                                   RestFulClient::Done done) = 0;
  virtual const ServerConfig& serverConfig() const = 0;

  /// What this client can send and receive. The first call finds it out, which takes a while.
  virtual const AnswerTemplate& answerTemplate() = 0;

  /// Asks a cluster which of its servers holds the room. `read` gets the reply.
  [[nodiscard]] virtual RestFulClient::Call getMcuInCluster(const std::string& roomId, RestFulClient::Read read,
                                                            RestFulClient::Done done) = 0;

  virtual int setUserInfo(const qelv::wyl::User& user) = 0;
  virtual SystemInfo getSystemInfo() const = 0;
  virtual int getDefaultMediaPublishKeepAliveTime() const = 0;
  virtual int getProxyType() const = 0;
  virtual room_pdu::DataCryptoType getDataCryptoType() const = 0;

 protected:
  ~RoomHost() = default;
};

}  // namespace rtcimp

#endif  // WYL_ROOM_ROOMHOST_H_
