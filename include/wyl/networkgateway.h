#ifndef WYL_NETWORKGATEWAY_H_
#define WYL_NETWORKGATEWAY_H_

#include <string>

#include "wyl/export.h"

namespace qelv::wyl {

/// Lets an application lead the kit's connections through gateways of its own.
class WYL_API NetworkGateway {
 public:
  class IListener {
   public:
    virtual ~IListener() = default;

    /// Gives the address ("host:port") to connect to in place of `ip` and `port`; an empty text keeps them. Called on
    /// the thread that connects: it must answer without waiting for the kit.
    virtual std::string onGetProxy(std::string ip, int port) = 0;
  };

  /// The process's one gateway. It lives until the engine shuts down: ask again after each `IWYLEngine::init`.
  static NetworkGateway* Instance();

  /// Replaces the listener; nullptr removes it. The listener stays the application's.
  virtual void setListener(IListener* listener) = 0;

  virtual ~NetworkGateway() = default;
};

}  // namespace qelv::wyl

#endif  // WYL_NETWORKGATEWAY_H_
