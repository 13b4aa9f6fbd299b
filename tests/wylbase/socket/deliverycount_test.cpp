#include "wyl/wylbase/socket/deliverycount.h"

#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <sys/socket.h>

#include <string>

#include "tests/service/net/descriptor.h"

namespace rtcbase {
namespace {

using wyltest::Descriptor;

/// Two ends of a connection, of which the second reads only when it is told to.
struct Ends {
  Ends() {
    const Descriptor listening(socket(AF_INET, SOCK_STREAM, 0));
    const int small = 4096;
    setsockopt(listening.get(), SOL_SOCKET, SO_RCVBUF, &small, sizeof(small));
    listen(listening.get(), 1);  // At a port that the system chooses.
    sockaddr_in address = {};
    socklen_t size = sizeof(address);
    getsockname(listening.get(), reinterpret_cast<sockaddr*>(&address), &size);
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    EXPECT_EQ(connect(first.get(), reinterpret_cast<const sockaddr*>(&address), size), 0);
    second = Descriptor(accept(listening.get(), nullptr, nullptr));
  }
  Descriptor first{socket(AF_INET, SOCK_STREAM, 0)};
  Descriptor second;
};

TEST(DeliveryCountTest, KnowsWhatTheOtherEndHasReceived) {
  constexpr size_t kMessages = 100;
  const std::string message(2000, 'x');
  Ends ends;
  DeliveryCount count;
  for (size_t i = 0; i < kMessages; ++i) {
    ASSERT_EQ(send(ends.first.get(), message.data(), message.size(), 0), 2000);
    count.add(ends.first.get(), DeliveryCount::bytesGiven(ends.first.get()));
  }
  EXPECT_LT(count.delivered(ends.first.get()), kMessages) << "nobody reads";

  std::string read(kMessages * message.size(), ' ');
  ASSERT_EQ(recv(ends.second.get(), read.data(), read.size(), MSG_WAITALL), static_cast<ssize_t>(read.size()));
  while (count.delivered(ends.first.get()) < kMessages) {
  }
  ends.second.close();
  while (count.delivered(ends.first.get()) > 0) {
  }
}

TEST(DeliveryCountTest, NothingArrivesAfterAReset) {
  Ends ends;
  const std::string message(200000, 'x');
  ASSERT_GT(send(ends.first.get(), message.data(), message.size(), MSG_DONTWAIT), 0);
  resetConnection(ends.first.get());
  std::string read(message.size(), ' ');
  size_t received = 0;
  for (ssize_t size = 1; size > 0; received += size > 0 ? size : 0) {
    size = recv(ends.second.get(), read.data(), read.size(), 0);
  }
  EXPECT_LT(received, message.size());
}

}  // namespace
}  // namespace rtcbase
