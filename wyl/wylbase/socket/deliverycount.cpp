#include "wyl/wylbase/socket/deliverycount.h"

#include <linux/sockios.h>
#include <linux/tcp.h>
#include <netinet/in.h>
#include <sys/ioctl.h>
#include <sys/socket.h>

namespace rtcbase {
namespace {

constexpr size_t kMostUnchecked = 256;

tcp_info infoOf(int descriptor) {
  tcp_info info{};
  socklen_t size = sizeof(info);
  getsockopt(descriptor, IPPROTO_TCP, TCP_INFO, &info, &size);
  return info;
}

}  // namespace

uint64_t DeliveryCount::bytesGiven(int descriptor) {
  int waiting = 0;
  ioctl(descriptor, SIOCOUTQ, &waiting);
  return infoOf(descriptor).tcpi_bytes_acked + waiting;  // In this order, it is never too few.
}

void DeliveryCount::add(int descriptor, uint64_t end) {
  ends_.push_back(end);
  if (ends_.size() % kMostUnchecked == 0) delivered(descriptor);
}

size_t DeliveryCount::delivered(int descriptor) {
  const tcp_info info = infoOf(descriptor);
  while (!ends_.empty() && ends_.front() <= info.tcpi_bytes_acked) {
    ends_.pop_front();
    ++count_;
  }
  constexpr int kEstablished = 1;  // Of <netinet/tcp.h>, which cannot be included beside <linux/tcp.h>.
  return info.tcpi_state == kEstablished ? count_ : 0;
}

void resetConnection(int descriptor) {
  const sockaddr nobody = {.sa_family = AF_UNSPEC, .sa_data = {}};
  static_cast<void>(connect(descriptor, &nobody, sizeof(nobody)));
}

void resetWithProcess(int descriptor, bool isReset) {
  const linger atOnce = {.l_onoff = isReset, .l_linger = 0};
  setsockopt(descriptor, SOL_SOCKET, SO_LINGER, &atOnce, sizeof(atOnce));
}

void endWhenUnheard(int descriptor, webrtc::TimeDelta time) {
  const struct {
    int level, option, value;
  } settings[] = {{SOL_SOCKET, SO_KEEPALIVE, 1},
                  {IPPROTO_TCP, TCP_KEEPIDLE, 1},  // Seconds.
                  {IPPROTO_TCP, TCP_KEEPINTVL, 1},
                  {IPPROTO_TCP, TCP_USER_TIMEOUT, time.ms<int>()}};
  for (const auto& [level, option, value] : settings) setsockopt(descriptor, level, option, &value, sizeof(value));
}

}  // namespace rtcbase
