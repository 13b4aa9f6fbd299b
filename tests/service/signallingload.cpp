// How many clients one service carries, run by hand: build/release/tests/service/signalling_load [CLIENTS [PDUS]]

#include <sys/resource.h>

#include <chrono>
#include <cstdlib>
#include <iostream>
#include <memory>
#include <vector>

#include "tests/service/rawclient.h"
#include "tests/service/standinservice.h"

namespace {

using Clock = std::chrono::steady_clock;

int64_t millisecondsSince(Clock::time_point start) {
  return std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - start).count();
}

/// Every client takes two sockets, one at each end.
void allowManySockets() {
  rlimit limit;
  getrlimit(RLIMIT_NOFILE, &limit);
  limit.rlim_cur = limit.rlim_max;
  setrlimit(RLIMIT_NOFILE, &limit);
}

room_pdu::Packet chatMessage() {
  room_pdu::TextMsg text;
  text.set_content(std::string(200, 'x'));
  room_pdu::Packet pdu;
  pdu.set_type(room_pdu::PUBLIC_TEXT_MSG);
  pdu.set_src(1);
  pdu.set_dst(0);
  pdu.set_body(text.SerializePartialAsString());
  return pdu;
}

}  // namespace

int main(int count, char** arguments) {
  const int clientCount = count > 1 ? std::atoi(arguments[1]) : 1000;
  const int pduCount = count > 2 ? std::atoi(arguments[2]) : 100;
  allowManySockets();

  wyltest::StandInService service;
  const std::string accessToken = service.accessToken();

  auto start = Clock::now();
  std::vector<std::unique_ptr<wyltest::RawSignalClient>> clients;
  for (int i = 0; i < clientCount; ++i) {
    clients.push_back(std::make_unique<wyltest::RawSignalClient>(service.ports().room));
    clients.back()->askToOpen(accessToken);
  }
  for (const auto& client : clients) {
    if (client->openReply().result() != 0) return std::cerr << "a client was refused\n", 1;
  }
  std::cout << clientCount << " clients open after " << millisecondsSince(start) << " ms\n";

  start = Clock::now();
  const room_pdu::Packet message = chatMessage();
  for (int i = 0; i < pduCount; ++i) service.room().send(message);
  for (const auto& client : clients) {
    for (int expected = 1; expected <= pduCount; ++expected) {
      const int number = client->receive().priority();
      if (number != expected) return std::cerr << "PDU " << number << " came for " << expected << '\n', 1;
    }
  }
  std::cout << pduCount << " PDUs at each client, in order, after " << millisecondsSince(start) << " ms\n";
  return 0;
}
