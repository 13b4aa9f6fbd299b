#include "bench/ownnetwork.h"

#include <fcntl.h>
#include <linux/if.h>
#include <linux/if_tun.h>
#include <sched.h>
#include <sys/ioctl.h>

#include <cstdlib>
#include <cstring>
#include <stdexcept>

namespace wylbench {
namespace {

void run(const std::string& command) {
  if (std::system(command.c_str()) != 0) throw std::runtime_error("failed: " + command);
}

// Of IPv4.
constexpr size_t kSource = 12, kDestination = 16, kHeader = 20;
constexpr char kServer = 127;

}  // namespace

OwnNetwork::OwnNetwork() : isThere_(unshare(CLONE_NEWNET) == 0) {
  if (!isThere_) return;
  run("ip link set lo up");
  run("ip link add near type veth peer name far && ip link set near up && ip link set far up");
  moveTo(1);
}

void OwnNetwork::change() {
  mustBeThere();
  const std::string former = address_;
  moveTo(++moves_);
  run("ip address del " + former + " dev near");
}

void OwnNetwork::moveTo(int number) {
  address_ = "10.0.0." + std::to_string(number) + "/32";
  run("ip address add " + address_ + " dev near");
  run("ip route replace local 127.0.0.1 dev lo table local src 10.0.0." + std::to_string(number));
}

void OwnNetwork::mustBeThere() const {
  if (!isThere_) throw std::runtime_error("only for root");
}

void OwnNetwork::setWay(const wyltest::LinkQuality& there, const wyltest::LinkQuality& back) {
  mustBeThere();
  if (!way_) openWay();
  way_->loop.run([&] {
    way_->there.change(there);
    way_->back.change(back);
  });
}

/// The system hands over what leaves through a device of this program, and takes what comes back through it.
void OwnNetwork::openWay() {
  way_ = std::make_unique<Way>();
  way_->device = wyltest::Descriptor(open("/dev/net/tun", O_RDWR | O_NONBLOCK | O_CLOEXEC));
  ifreq request = {};
  request.ifr_flags = IFF_TUN | IFF_NO_PI;
  std::strcpy(request.ifr_name, "way");
  if (ioctl(way_->device.get(), TUNSETIFF, &request) != 0) throw std::runtime_error("no device of its own");
  run("ip link set way up && ip address add 10.1.0.1 peer " + std::string(kFarEnd) + " dev way");
  run("ip route add 9.0.0.0/8 dev way");
  run("echo 1 > /proc/sys/net/ipv4/conf/way/route_localnet");
  way_->loop.start();
  way_->loop.run([this] { way_->loop.watch(way_->device, [this] { carry(); }); });
}

/// The server at 127.0.0.1 sees a client at 10.x as one at 9.x, and the client sees the server at 126.x: so all packets
/// leave the system. What one address gains the other loses, and checksums stay right.
void OwnNetwork::carry() {
  char packet[2048];
  while (true) {
    const ssize_t length = read(way_->device.get(), packet, sizeof(packet));
    if (length < 0) return;
    if (static_cast<size_t>(length) < kHeader || packet[0] >> 4 != 4) continue;
    const bool isBack = packet[kSource] == kServer;
    --packet[kSource];
    ++packet[kDestination];
    (isBack ? way_->back : way_->there)
        .carry({packet, static_cast<size_t>(length)}, [device = way_->device.get()](std::string_view arrived) {
          if (write(device, arrived.data(), arrived.size()) < 0) return;  // As lost as any other.
        });
  }
}

}  // namespace wylbench
