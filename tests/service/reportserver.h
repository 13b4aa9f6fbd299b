#ifndef TESTS_SERVICE_REPORTSERVER_H_
#define TESTS_SERVICE_REPORTSERVER_H_

#include <ikcp.h>

#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "tests/service/net/eventloop.h"
#include "tests/service/net/port.h"
#include "tests/support/arrivals.h"

namespace wyltest {

/// Takes the reports of clients, which come over UDP with KCP. Who comes from another port is a new client.
class ReportServer {
 public:
  /// The next that is no PING, as it came.
  std::string next();
  std::vector<std::string> received() const;
  /// How many clients there were.
  size_t clients() const;

  /// To all that are there.
  void send(const std::string& bytes);

  /// Neither reads nor answers, as if the network had gone.
  void disappear(bool gone);
  /// Of the packets in both directions, one in so many gets lost; 0 for none.
  void loseEvery(int interval);

  // For the service.

  explicit ReportServer(EventLoop& loop);
  ~ReportServer();
  std::string address() const { return "127.0.0.1:" + std::to_string(port_.number()); }
  int port() const { return port_.number(); }

 private:
  struct Client;

  void onReadable();
  void onFrame(Client& client, const std::string& frame);
  void work(Client& client);
  bool isLost();

  EventLoop& loop_;
  const UdpPort port_{0};
  Arrivals<std::string> reports_;

  // What follows belongs to the loop's thread.
  std::map<int, std::shared_ptr<Client>> clients_;  // By port.
  bool isGone_ = false;
  int lossInterval_ = 0;
  int packets_ = 0;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_REPORTSERVER_H_
