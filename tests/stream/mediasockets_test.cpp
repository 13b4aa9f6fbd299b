#include "wyl/stream/mediasockets.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "tests/service/net/port.h"
#include "tests/support/event.h"
#include "wyl/thread/threadmanager.h"

namespace rtcimp {
namespace {

/// The media engine takes an answer of 0 for a fault of its own, and ends the process.
TEST(MediaSocketsTest, LosesWhatTheSystemDoesNotTake) {
  wyltest::Port server(0);
  server.open();  // Nobody reads there.
  rtc::Thread* const thread = ThreadManagerImp::Instance()->getNetworkThread();
  std::unique_ptr<rtc::AsyncPacketSocket> socket;
  wyltest::Event connected;
  struct : sigslot::has_slots<> {
    void onConnected(rtc::AsyncPacketSocket* /*socket*/) { event->happened(); }
    wyltest::Event* event;
  } listener;
  listener.event = &connected;
  thread->BlockingCall([&] {
    MediaSockets sockets(thread->socketserver());
    rtc::PacketSocketFactory& factory = sockets;
    socket.reset(factory.CreateClientTcpSocket({"127.0.0.1", 0}, {"127.0.0.1", server.number()}, {}, "", {}));
    socket->SignalConnect.connect(&listener, &decltype(listener)::onConnected);
  });
  ASSERT_TRUE(connected.waited());
  thread->BlockingCall([&] {
    const std::string packet(1000, 'x');
    for (int i = 0; i < 20'000; ++i) ASSERT_EQ(socket->Send(packet.data(), packet.size(), {}), packet.size());
    socket.reset();
  });
}

}  // namespace
}  // namespace rtcimp
