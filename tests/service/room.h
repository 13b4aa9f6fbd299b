#ifndef TESTS_SERVICE_ROOM_H_
#define TESTS_SERVICE_ROOM_H_

#include <chrono>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "tests/service/boards.h"
#include "tests/service/clientsession.h"
#include "tests/service/net/eventloop.h"
#include "tests/service/publications.h"
#include "tests/service/servicesettings.h"
#include "wyl/pdu/room_cmd_2.1.0.pb.h"

namespace wyltest {

class Login;
class MediaServer;

/// A room: its users, what they tell each other, and the application's data. It is there as soon as somebody names it,
/// and can be joined again after its end. What a test sets here stays until the test changes it.
class Room {
 public:
  /// Who is here, by user id.
  std::map<std::string, room_pdu::UserInfo> users() const;

  /// Joining takes this password; an empty one is none.
  void setPassword(const std::string& password);
  /// Who joins from now on gets no parity, and may send none.
  void refuseParity();
  /// Answers joins with this result, such as 507; 0 lets users in again.
  void refuse(int result);
  /// Joins get through so much later.
  void delayJoins(std::chrono::milliseconds time);
  /// Joins that come meanwhile are never answered.
  void ignoreJoins(bool ignored);

  /// What users publish, in the order of its beginning.
  std::vector<room_pdu::RoomResourceInfo> publications() const;
  /// Answers requests to publish and to subscribe with this result; 0 grants them again.
  void refuseMedia(int result);
  /// Such requests that come meanwhile are never answered, and have no effect.
  void ignoreMedia(bool ignored);
  /// Answers them late, in another order, and twice.
  void confuseMedia(bool confused);

  /// As `RoomServer::send`, to those who are here.
  void send(const room_pdu::Packet& pdu);

  // These throw when the user is not here.

  /// As `RoomServer::send`, to one user.
  void send(const std::string& userId, const room_pdu::Packet& pdu);
  /// Ends the user's session. He has to come back with a new one.
  void wantAnew(const std::string& userId);
  /// Tells everybody: the user that it was the server, and the others that somebody is gone.
  void remove(const std::string& userId, int reason);

  /// Ends it for everybody.
  void close(int reason);

  // For the room server, on the loop's thread.

  Room(std::string id, EventLoop& loop, const ServiceSettings& settings, Login& login, MediaServer& media);

  void onJoinRequest(const std::shared_ptr<ClientSession>& session, const room_pdu::InviteRoomReq1& request);
  void onPdu(const ClientSession& session, room_pdu::Packet pdu);
  void onLost(const ClientSession& session);
  /// Everybody is out, and nobody is told.
  void forget();

 private:
  struct User {
    std::shared_ptr<ClientSession> session;
    room_pdu::UserInfo info;
  };
  using Handler = void (Room::*)(const User& sender, const room_pdu::Packet& pdu);
  static const std::map<int, Handler> kHandlers;  // By command id.

  void answer(const std::shared_ptr<ClientSession>& session, const room_pdu::InviteRoomReq1& request);
  int resultOf(const room_pdu::InviteRoomReq1& request) const;
  std::optional<SrtpKeys> keysFor(const room_pdu::InviteRoomReq1& request) const;
  void letIn(const std::shared_ptr<ClientSession>& session, const room_pdu::InviteRoomReq1& request);
  void welcome(ClientSession& newcomer) const;
  void introduceTo(ClientSession& newcomer) const;

  void onUserMessage(const User& sender, const room_pdu::Packet& pdu);
  void onUserInfo(const User& sender, const room_pdu::Packet& pdu);
  void onUserName(const User& sender, const room_pdu::Packet& pdu);
  void onUserData(const User& sender, const room_pdu::Packet& pdu);
  void onPublicText(const User& sender, const room_pdu::Packet& pdu);
  void onPrivateText(const User& sender, const room_pdu::Packet& pdu);
  void onRoomData(const User& sender, const room_pdu::Packet& pdu);
  void onCloseRequest(const User& sender, const room_pdu::Packet& pdu);
  void onDeviceNotice(const User& sender, const room_pdu::Packet& pdu);
  void onPublish(const User& sender, const room_pdu::Packet& pdu);
  void onUnpublish(const User& sender, const room_pdu::Packet& pdu);
  void onSubscribe(const User& sender, const room_pdu::Packet& pdu);
  void onUnsubscribe(const User& sender, const room_pdu::Packet& pdu);
  void onQualityRequest(const User& sender, const room_pdu::Packet& pdu);
  void onBoard(const User& sender, const room_pdu::Packet& pdu);
  void sendToAll(const room_pdu::Packet& pdu) const;
  void sendToOthers(const User& sender, const room_pdu::Packet& pdu);
  void sendToOne(const User& sender, const room_pdu::Packet& pdu);

  void answerAboutMedia(const User& sender, const room_pdu::Packet& answer);
  /// Tells the owner of a picture which sizes somebody gets: the others need not be sent. Of a single size, tells how
  /// large it should be.
  void tellOwner(const room_pdu::RoomResourceInfo& sameDevice);
  /// To everybody but the publisher.
  void announceEnd(const room_pdu::RoomResourceInfo& publication) const;
  /// Ends what the user publishes and watches, and the media connection.
  void endMedia(int nodeId);
  /// The others hear of it, the user does not.
  void takeOut(int nodeId, room_pdu::UserMsgOpt how, int reason);
  void end(int reason);

  const User* find(const std::string& userId) const;
  const User& get(const std::string& userId) const;
  void tell(std::string event) const;

  const std::string id_;
  EventLoop& loop_;
  const ServiceSettings& settings_;
  Login& login_;
  MediaServer& media_;

  std::string password_;
  int refusal_ = 0;
  std::chrono::milliseconds joinDelay_{0};
  bool ignoresJoins_ = false;
  bool hasParity_ = true;
  int mediaRefusal_ = 0;
  bool ignoresMedia_ = false;
  bool confusesMedia_ = false;
  int lastDelay_ = 0;  // Of a confused answer.

  std::map<int, User> users_;  // By node id.
  struct Datum {
    std::string value, writer;
  };
  std::map<std::string, Datum> data_;
  std::map<std::string, size_t> written_;  // In bytes, by writer.
  Publications publications_;
  Boards boards_;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_ROOM_H_
