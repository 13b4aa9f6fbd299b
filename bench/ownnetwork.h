#ifndef BENCH_OWNNETWORK_H_
#define BENCH_OWNNETWORK_H_

#include <memory>
#include <optional>
#include <string>

#include "tests/service/net/badlink.h"
#include "tests/service/net/eventloop.h"

namespace wylbench {

/// A network of this program alone, which can have another address, and a way through which everything takes its time:
/// whole IP packets, of signalling, of questions to the service and of media. Only for root: its functions throw for
/// others. It has to be made before there are other threads, which would stay in the former network.
class OwnNetwork {
 public:
  OwnNetwork();

  /// Connections from the former address end.
  void change();

  /// Whoever connects to this address reaches 127.0.0.1 over the way.
  static constexpr char kFarEnd[] = "126.0.0.1";
  void setWay(const wyltest::LinkQuality& there, const wyltest::LinkQuality& back);

 private:
  void moveTo(int number);
  void mustBeThere() const;
  void openWay();
  void carry();

  const bool isThere_;
  int moves_ = 1;
  std::string address_;

  struct Way {
    wyltest::EventLoop loop;
    wyltest::Descriptor device;
    wyltest::BadLink there{loop, {}}, back{loop, {}};
  };
  std::unique_ptr<Way> way_;
};

}  // namespace wylbench

#endif  // BENCH_OWNNETWORK_H_
