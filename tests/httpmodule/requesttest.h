#ifndef TESTS_HTTPMODULE_REQUESTTEST_H_
#define TESTS_HTTPMODULE_REQUESTTEST_H_

#include <gmock/gmock.h>

#include <memory>
#include <string>

#include "tests/httpmodule/scriptedserver.h"
#include "wyl/global/globalmanager.h"
#include "wyl/resultcode.h"
#include "wyl/rthttprequest.h"

namespace rtcbase {

/// For tests that send real requests.
class RequestTest : public testing::Test {
 protected:
  using Request = std::shared_ptr<RtHttpRequest>;

  void TearDown() override { rtcimp::GlobalManager::Destroy(); }

  static Request requestTo(const wyltest::ScriptedServer& server, const std::string& path = "/") {
    Request request = RtHttpRequest::Create("SDK");
    request->set_host("127.0.0.1");
    request->set_port(server.port());
    request->set_path(path);
    return request;
  }

  static Request postTo(const wyltest::ScriptedServer& server, const std::string& content = "once") {
    Request request = requestTo(server);
    request->set_verb(RtHttpRequest::Verb::POST);
    request->set_content("text/plain", content);
    return request;
  }

  /// Runs it to its end.
  static Request finished(Request request) {
    wyltest::Event done;
    EXPECT_EQ(request->start([&](RtHttpRequest*) { done.happened(); }), WYL_Success);
    EXPECT_TRUE(done.waited());
    return request;
  }
};

}  // namespace rtcbase

#endif  // TESTS_HTTPMODULE_REQUESTTEST_H_
