#include "tests/service/standinservice.h"

#include <gmock/gmock.h>
#include <json/reader.h>

#include <sstream>

#include "tests/service/digest.h"
#include "tests/service/payloadcipher.h"
#include "tests/service/tests/rawclient.h"

namespace wyltest {
namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

std::string httpGet(const StandInService& service, const std::string& target) {
  RawClient client(service.ports().http);
  client.send("GET " + target + " HTTP/1.1\r\nHost: 127.0.0.1\r\nConnection: close\r\n\r\n");
  return client.readAll();
}

Json::Value bodyOf(const std::string& reply) {
  Json::Value json;
  std::istringstream(reply.substr(reply.find("\r\n\r\n"))) >> json;
  return json;
}

// What the command line of OpenSSL gives for the same input.
TEST(StandInCryptoTest, AgreesWithOpenSsl) {
  EXPECT_EQ(signedWith("secret", "access"), "Y2Y0YTBmMTE1NTY1OWQ2ZDllYzMzZjBjNWJlZjA3ZWM0MTQzYTIzMw==");

  const PayloadCipher cipher("0123456789abcdef0123456789abcdef", "fedcba9876543210");
  const std::string plain = "a signalling payload, longer than two blocks";
  EXPECT_EQ(hexadecimal(cipher.encipher(plain)),
            "1dcedacfa213020e8c1691f897f2e5b5fba5bb491bd7d32804eaceff1a0e17f55b4bba19615e2dd7b076cf1c8b51b117");
  EXPECT_EQ(cipher.decipher(cipher.encipher(plain)), plain);
  EXPECT_EQ(cipher.decipher("not a whole block"), std::nullopt);
}

TEST(StandInRestTest, TheLoginLeadsToTheRoomServer) {
  StandInService service({.basePath = "/api", .accessKey = "access", .secretKey = "secret", .cluster = true});
  const std::string login = "/api/rtc/auth/valid?access_key=access&digest=";
  EXPECT_EQ(bodyOf(httpGet(service, login + "wrong"))["ret"], 401);

  const Json::Value key = bodyOf(httpGet(service, login + "Y2Y0YTBmMTE1NTY1OWQ2ZDllYzMzZjBjNWJlZjA3ZWM0MTQzYTIzMw=="));
  ASSERT_EQ(key["ret"], 0);
  const std::string token = signedWith("secret", key["random"].asString() + ":" + key["key"].asString());

  const Json::Value info = bodyOf(httpGet(service, "/api/sdk/config/serverinfo?room_id=1&token=" + token));
  EXPECT_EQ(info["room_server"]["uri"], service.roomAddress());
  EXPECT_EQ("ws://" + info["room_server"]["websocket_addr"].asString(), service.webSocketUrl());
  EXPECT_EQ(info["is_cluster"], true);
  EXPECT_EQ(bodyOf(httpGet(service, "/api/sdk/get_mcu?room_id=1&access_token=" + token))["addr"],
            service.roomAddress());

  EXPECT_EQ(bodyOf(httpGet(service, "/api/sdk/config/serverinfo?token=wrong"))["ret"], 401);
  EXPECT_THAT(httpGet(service, "/sdk/config/serverinfo?token=" + token), StartsWith("HTTP/1.1 404"));
}

TEST(StandInRestTest, AnswersAsItIsToldAndWhenItIsTold) {
  StandInService service;
  service.rest().answer("/sdk/get_mcu", 503, "nonsense");
  service.rest().delay("/sdk/get_mcu", std::chrono::milliseconds(50));
  const auto start = std::chrono::steady_clock::now();
  const std::string reply = httpGet(service, "/sdk/get_mcu?room_id=a%20b");
  EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(50));
  EXPECT_THAT(reply, StartsWith("HTTP/1.1 503"));
  EXPECT_THAT(reply, EndsWith("\r\n\r\nnonsense"));
  EXPECT_EQ(service.rest().nextRequest("/sdk/get_mcu").parameters.at("room_id"), "a b");

  service.rest().answerTruly();
  EXPECT_THAT(httpGet(service, "/sdk/get_mcu"), HasSubstr("unknown token"));
}

TEST(StandInRestTest, ANewRoomTakesNoOthersPlace) {
  StandInService service;
  const auto call = [&](const std::string& path) {
    return bodyOf(httpGet(service, path + "token=" + service.accessToken()))["room_id"].asString();
  };
  const std::string first = call("/sdkapi/v2/room/create?"), second = call("/sdkapi/v2/room/create?");
  EXPECT_EQ(call("/rtc/room/del?room_id=" + first + "&"), first);
  EXPECT_NE(call("/sdkapi/v2/room/create?"), second);
}

TEST(StandInRestTest, KeepsFilesForThoseWhoHaveAToken) {
  StandInService service;
  const auto upload = [&](const std::string& token) {
    const std::string form = "--X\r\nContent-Disposition: form-data; name=\"token\"\r\n\r\n" + token +
                             "\r\n--X\r\nContent-Disposition: form-data; name=\"file\"; filename=\"a b.png\"\r\n" +
                             "Content-Type: image/png\r\n\r\n\r\n--Y\r\n\r\n--X--\r\n";
    RawClient client(service.ports().http);
    client.send("POST /uploadfile HTTP/1.1\r\nContent-Type: multipart/form-data; boundary=X\r\nConnection: close\r\n" +
                ("Content-Length: " + std::to_string(form.size()) + "\r\n\r\n" + form));
    return bodyOf(client.readAll());
  };
  EXPECT_EQ(upload("wrong")["ret"], 401);

  const std::string token = service.accessToken();
  const std::string url = upload(token)["download_url"].asString();
  ASSERT_THAT(url, StartsWith(service.url() + "/files/1/a_b.png?"));
  const std::string target = url.substr(service.url().size());
  EXPECT_THAT(httpGet(service, target), StartsWith("HTTP/1.1 401"));
  EXPECT_THAT(httpGet(service, target + "&token=" + token), EndsWith("\r\n\r\n\r\n--Y\r\n"));
}

TEST(StandInRoomTest, SendsAgainWhatTheClientMissedAndOnlyThat) {
  StandInService service({.pingInterval = std::chrono::milliseconds(20)});
  RawSignalClient first(service.ports().room);
  first.askToOpen(service.accessToken());
  const room_pdu::OpenRep opened = first.openReply();
  EXPECT_EQ(opened.result(), 0);
  EXPECT_EQ(opened.ping_interval(), 20);

  for (const int number : {1, 2, 3}) {
    service.room().send(makePdu(room_pdu::PUBLIC_DATA));
    EXPECT_EQ(first.receive().priority(), number);
  }
  first.ping(/*lastReceived=*/1);
  EXPECT_EQ(first.receive().type(), room_pdu::PONG);

  service.restart();
  service.room().send(makePdu(room_pdu::PUBLIC_DATA));
  RawSignalClient second(service.ports().room);
  second.askToOpen(service.accessToken(), opened.signal_tocken(), /*lastReceived=*/2);
  EXPECT_EQ(service.room().nextOpenRequest().priority, 2);
  EXPECT_EQ(second.openReply().signal_tocken(), opened.signal_tocken());
  service.room().send(makePdu(room_pdu::PUBLIC_DATA));
  for (const int number : {3, 4, 5}) EXPECT_EQ(second.receive().priority(), number);

  // A service without memory goes on above the client's number, or the client would take nothing from it.
  service.room().forget();
  RawSignalClient third(service.ports().room);
  third.askToOpen(service.accessToken(), opened.signal_tocken(), /*lastReceived=*/4);
  EXPECT_NE(third.openReply().signal_tocken(), opened.signal_tocken());
  const room_pdu::Packet next = third.receive();
  EXPECT_EQ(next.type(), room_pdu::REJOIN_ROOM_MSG);
  EXPECT_EQ(next.priority(), 5);
}

TEST(StandInRoomTest, LetsInWhoHasAToken) {
  StandInService service;
  const auto resultFor = [&](const std::string& accessToken) {
    RawSignalClient client(service.ports().room);
    client.askToOpen(accessToken);
    return client.openReply().result();
  };
  EXPECT_EQ(resultFor("wrong"), 401);
  EXPECT_EQ(resultFor(service.accessToken()), 0);
  service.room().refuse(503);
  EXPECT_EQ(resultFor(service.accessToken()), 503);
}

TEST(StandInServiceTest, FallsSilentDisappearsAndComesBack) {
  StandInService service;
  RawSignalClient client(service.ports().room);
  client.askToOpen(service.accessToken());
  client.openReply();

  service.staySilent(true);
  client.ping();
  service.room().next(room_pdu::PING);
  service.staySilent(true);  // Once this returns, the answer would be here.
  EXPECT_FALSE(client.hasMore());
  service.staySilent(false);
  EXPECT_EQ(client.receive().type(), room_pdu::PONG);

  const ServicePorts ports = service.ports();
  service.disappear();
  EXPECT_ANY_THROW(client.receive());
  for (const int port : {ports.http, ports.https, ports.room, ports.webSocket, ports.secureWebSocket}) {
    EXPECT_ANY_THROW(RawClient{port});
  }
  service.comeBack();
  EXPECT_THAT(httpGet(service, "/"), StartsWith("HTTP/1.1 404"));
}

}  // namespace
}  // namespace wyltest
