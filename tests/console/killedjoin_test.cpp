#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>

#include <array>
#include <cerrno>
#include <string>

#include "tests/console/consoleprocess.h"
#include "tests/service/net/descriptor.h"
#include "tests/service/standinservice.h"

namespace wyltest {
namespace {

/// The next process of the same user may be in the room by then.
TEST(KilledJoinTest, TheServerGetsNoInvitationOfAProcessThatIsGone) {
  const Descriptor listening(socket(AF_INET, SOCK_STREAM, 0));
  const int small = 4096;  // The system of a server that does not read takes no more.
  setsockopt(listening.get(), SOL_SOCKET, SO_RCVBUF, &small, sizeof(small));
  listen(listening.get(), 1);  // At a port that the system chooses.
  sockaddr_in address = {};
  socklen_t size = sizeof(address);
  getsockname(listening.get(), reinterpret_cast<sockaddr*>(&address), &size);

  StandInService service;
  const std::string room = "127.0.0.1:" + std::to_string(ntohs(address.sin_port));
  service.rest().answer("/sdk/config/serverinfo", 200,
                        R"({"ret":0,"room_server":{"quick_join":true,"uri":")" + room + "\"}}");
  const std::string user(20'000, 'a');  // Whose name is as long.
  ConsoleProcess anna(service.url(), user);
  anna.type("init");
  anna.sees({"onInitResult", "\"result\":0"});
  anna.type("join lobby");
  const Descriptor connection(accept(listening.get(), nullptr, nullptr));
  std::array<char, 1000> bytes;
  size_t received = recv(connection.get(), bytes.data(), bytes.size(), MSG_WAITALL);
  ASSERT_EQ(received, bytes.size());
  anna.kill();

  ssize_t count = 0;
  while ((count = recv(connection.get(), bytes.data(), bytes.size(), 0)) > 0) received += count;
  EXPECT_LT(received, 2 * user.size());
}

}  // namespace
}  // namespace wyltest
