#ifndef WYL_IMUSERMANAGER_H_
#define WYL_IMUSERMANAGER_H_

#include <cstdint>
#include <string>
#include <vector>

#include "wyl/export.h"
#include "wyl/user.h"

namespace qelv::wyl {

class IRoom;

/// Who is in a room: the application's own user and the other participants. Belongs to the room. Its methods may be
/// called from any thread and from within callbacks; those that tell the room something answer `WYL_Error_Wrong_Status`
/// unless it is joined.
class WYL_API IMUserManager {
 public:
  /// Called on "SignalThread", one call at a time. May call the kit; must not block.
  class IListener {
   public:
    virtual ~IListener() = default;

    /// Those who were there before are announced, too, right after the join.
    virtual void onUserJoinNotify(const User& /*user*/) {}

    /// Both are called for everyone who leaves; the second says why (812: did not come back after the room had lost its
    /// connection). Whoever overrides one of them adds `using IListener::onUserLeaveNotify;`.
    virtual void onUserLeaveNotify(const User& /*user*/) {}
    virtual void onUserLeaveNotify(int32_t /*reason*/, const User& /*user*/) {}

    virtual void onUserUpdateNotify(const User& /*user*/) {}
    virtual void onUserStatusNotify(const UserStatus& /*status*/, const std::string& /*fromUserId*/) {}
    virtual void onUserDataNotify(const std::string& /*userData*/, const std::string& /*fromUserId*/) {}
  };

  static IMUserManager* getUserManager(IRoom* room);

  /// Replaces the listener; nullptr removes it. Waits for a callback that is running, unless called from within one:
  /// the old listener is not called after this returns.
  virtual int setListener(IListener* listener) = 0;

  /// Gives a user, the own or another, the name in `user`. `WYL_Error_Not_Found` when nobody has that id.
  virtual int updateUser(const User& user) = 0;
  virtual int updateUserName(const std::string& userId, const std::string& newUserName) = 0;

  virtual bool hasUser(const std::string& userId) = 0;

  /// An empty user when there is none of that id.
  virtual User getUser(const std::string& userId) = 0;

  /// Rooms have no host yet: always an empty user.
  virtual User getHost() = 0;

  virtual User getSelfUser() = 0;
  virtual std::string getSelfUserId() = 0;
  virtual std::string getSelfUserData() = 0;

  /// Tells everybody the application's own data about its user. `WYL_Error_Operation_Completed` when nothing changed.
  virtual int updateSelfUserData(const std::string& userData) = 0;
  /// Not supported: `WYL_Error_Not_Implemented`, or `WYL_Error_Operation_Completed` for a status without flags. The kit
  /// itself tells which devices are on.
  virtual int updateSelfUserStatus(const UserStatus& status) = 0;

  /// The participants beside the own user.
  virtual uint32_t getParticipantsCount() = 0;

  /// Appends a page of them, in the order of their ids. `count` is the most that is wanted and becomes what was found.
  virtual int getParticipants(uint32_t begin, uint32_t& count, std::vector<User>& users) = 0;

 protected:
  virtual ~IMUserManager() = default;
};

}  // namespace qelv::wyl

#endif  // WYL_IMUSERMANAGER_H_
