#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "rtc_base/thread.h"
#include "tests/support/event.h"
#include "wyl/wylbase/socket/namelookup.h"

namespace rtc {
int ResolveHostname(absl::string_view host, int family, std::vector<IPAddress>* addresses);  // In none of its headers.
}

namespace rtcbase {
namespace {

using testing::ElementsAre;

/// As text; the error when there is none.
std::vector<std::string> addressesOf(const std::string& host) {
  const auto thread = rtc::Thread::CreateWithSocketServer();
  thread->Start();
  std::vector<std::string> answer;
  wyltest::Event done;
  NameLookUp lookUp;
  thread->BlockingCall([&] {
    lookUp.start(rtc::SocketAddress(host, 80), [&](const std::vector<rtc::IPAddress>& addresses, int error) {
      for (const rtc::IPAddress& address : addresses) answer.push_back(address.ToString());
      if (error != 0) answer.push_back("error " + std::to_string(error));
      done.happened();
    });
  });
  EXPECT_TRUE(done.waited());
  thread->BlockingCall([&] { lookUp.cancel(); });
  return answer;
}

/// What the names stand for is in tests/support/deadaddress.h.
TEST(HostNamesTest, AHostHasItsAddressThoughTheSystemKnowsNotAllOfThem) {
  EXPECT_THAT(addressesOf("six.only"), ElementsAre("::1"));
  EXPECT_THAT(addressesOf("four.only"), ElementsAre("127.0.0.1"));
  EXPECT_THAT(addressesOf("127.0.0.2"), ElementsAre("127.0.0.2"));
  EXPECT_THAT(addressesOf("nobody.invalid"), ElementsAre(testing::StartsWith("error ")));
}

TEST(HostNamesTest, WhoAsksForTheWrongKindGetsWhatThereIs) {
  std::vector<rtc::IPAddress> addresses;
  EXPECT_EQ(rtc::ResolveHostname("four.only", AF_INET6, &addresses), 0);
  EXPECT_THAT(addresses, ElementsAre(rtc::IPAddress(INADDR_LOOPBACK)));
}

}  // namespace
}  // namespace rtcbase
