// How many users one room carries, run by hand: build/release/tests/service/signalling_load [USERS [MESSAGES]]

#include <sys/resource.h>

#include <chrono>
#include <cstdlib>
#include <iostream>
#include <memory>
#include <set>
#include <stdexcept>
#include <string>
#include <vector>

#include "tests/service/standinservice.h"
#include "tests/service/tests/rawclient.h"

namespace {

using Clock = std::chrono::steady_clock;

int64_t millisecondsSince(Clock::time_point start) {
  return std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - start).count();
}

/// Every client takes two sockets, one at each end.
void allowManySockets() {
  // Raises the soft limit to the hard one, which a process may do without privileges. The 200
  // users of the default need 400 sockets.
  rlimit limit;
  getrlimit(RLIMIT_NOFILE, &limit);
  limit.rlim_cur = limit.rlim_max;
  setrlimit(RLIMIT_NOFILE, &limit);
}

using Clients = std::vector<std::unique_ptr<wyltest::RawSignalClient>>;

/// Everybody joins at once, and knows everybody else when this returns.
Clients joined(wyltest::StandInService& service, int count) {
  const std::string accessToken = service.accessToken();
  Clients clients;
  // Only asks here and reads no reply, so that the joins overlap; waiting for each reply in this
  // loop would let the users in one by one.
  for (int i = 0; i < count; ++i) {
    clients.push_back(std::make_unique<wyltest::RawSignalClient>(service.ports().room));
    clients.back()->askToOpen(accessToken);
    // All use the same access token; the number is what tells the users apart.
    clients.back()->askToJoin(accessToken, "load", std::to_string(i));
  }
  for (const auto& client : clients) {
    if (client->openReply().result() != 0) throw std::runtime_error("a client was refused");
    if (client->joinReply().result() != 0) throw std::runtime_error("a user was refused");
    // A message can name several users, and a user can be named more than once, so distinct ids
    // are counted. With a single client there is nobody to wait for.
    std::set<std::string> others;
    while (std::ssize(others) < count - 1) {
      const auto list = client->receive<room_pdu::UserInfoMsg>(room_pdu::USER_INFO_MSG);
      for (const room_pdu::UserInfo& user : list.user()) others.insert(user.user_id());
    }
  }
  return clients;
}

/// One talks, and all others hear every message once and in order.
void talk(const Clients& clients, int messageCount) {
  // Everything is sent before the first listener reads, so the messages have to wait on their way
  // to the listeners.
  for (int i = 0; i < messageCount; ++i) {
    room_pdu::TextMsg text;
    text.set_content(std::to_string(i));
    clients.front()->send(wyltest::makePdu(room_pdu::PUBLIC_TEXT_MSG, text));
  }
  for (size_t listener = 1; listener < clients.size(); ++listener) {
    for (int i = 0; i < messageCount; ++i) {
      const std::string text = clients[listener]->receive<room_pdu::TextMsg>(room_pdu::PUBLIC_TEXT_MSG).content();
      // The content is the message's position, so a gap, a repetition or a swap shows at once:
      // when 5 is missing, 6 comes for 5.
      if (text != std::to_string(i)) throw std::runtime_error(text + " came for " + std::to_string(i));
    }
  }
  // The loop above stops at the last expected message and would not notice a second copy of it.
  // This also covers the talker, who must not get back what it said.
  for (const auto& client : clients) {
    if (client->hasMore()) throw std::runtime_error("somebody got more than that");
  }
}

}  // namespace

int main(int count, char** arguments) {
  const int clientCount = count > 1 ? std::atoi(arguments[1]) : 200;
  const int messageCount = count > 2 ? std::atoi(arguments[2]) : 10000;
  // Has to come before the service and the clients open their sockets.
  allowManySockets();
  try {
    wyltest::StandInService service;
    // Started once the service exists, so its own start is not in the measured time; connecting,
    // opening and joining are.
    auto start = Clock::now();
    const Clients clients = joined(service, clientCount);
    std::cout << clientCount << " users are in the room and know each other after " << millisecondsSince(start)
              << " ms\n";

    start = Clock::now();
    talk(clients, messageCount);
    std::cout << "Each has got " << messageCount << " messages of one of them, in order, after "
              << millisecondsSince(start) << " ms\n";
  } catch (const std::exception& error) {
    // A refused user or a wrong message ends up here as an exception, so the exit code tells
    // whether the run held.
    std::cerr << error.what() << '\n';
    return 1;
  }
  return 0;
}
