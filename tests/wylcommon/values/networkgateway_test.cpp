#include "wyl/wylcommon/values/networkgateway.h"

#include <gmock/gmock.h>

#include "wyl/global/globalmanager.h"

namespace rtcimp {
namespace {

class Gateway : public qelv::wyl::NetworkGateway::IListener {
 public:
  std::string onGetProxy(std::string ip, int port) override {
    asked = ip + ":" + std::to_string(port);
    return answer;
  }
  std::string answer, asked;
};

TEST(NetworkGatewayTest, ReplacesAnAddressOnlyByAUsableOne) {
  const struct {
    const char* answer;
    const char* translated;
  } cases[] = {
      {"g:9000", "g:9000"}, {"g", "g:80"}, {"", "1.2.3.4:7000"}, {"g:0", "1.2.3.4:7000"}, {":99", "1.2.3.4:7000"}};

  Gateway gateway;
  const auto translated = [] {
    std::string host = "1.2.3.4";
    int port = 7000;
    NetworkGatewayImp::translate(host, port);
    return host + ":" + std::to_string(port);
  };
  EXPECT_EQ(translated(), "1.2.3.4:7000") << "There is no gateway yet.";

  qelv::wyl::NetworkGateway::Instance()->setListener(&gateway);
  for (const auto& c : cases) {
    gateway.answer = c.answer;
    EXPECT_EQ(translated(), c.translated) << c.answer;
    EXPECT_EQ(gateway.asked, "1.2.3.4:7000");
  }
  qelv::wyl::NetworkGateway::Instance()->setListener(nullptr);
  gateway.answer = "g:1";
  EXPECT_EQ(translated(), "1.2.3.4:7000");
  GlobalManager::Destroy();
}

}  // namespace
}  // namespace rtcimp
