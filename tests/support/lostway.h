#ifndef TESTS_SUPPORT_LOSTWAY_H_
#define TESTS_SUPPORT_LOSTWAY_H_

#include <linux/filter.h>
#include <sys/socket.h>

namespace wyltest {

/// From now on nothing arrives at this socket, as when a router has forgotten its connection. Its system does not
/// answer either.
inline void loseWayTo(int socket) {
  sock_filter nothing = BPF_STMT(BPF_RET | BPF_K, 0);
  const sock_fprog program = {.len = 1, .filter = &nothing};
  setsockopt(socket, SOL_SOCKET, SO_ATTACH_FILTER, &program, sizeof(program));
}

}  // namespace wyltest

#endif  // TESTS_SUPPORT_LOSTWAY_H_
