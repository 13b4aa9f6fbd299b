#ifndef EXAMPLES_CONSOLE_ROOMCALLS_H_
#define EXAMPLES_CONSOLE_ROOMCALLS_H_

#include "console.h"
#include "roomcallbacks.h"
#include "wyl/iroom.h"

/// The calls of a room, its user manager and its chat as commands.
class RoomCalls {
 public:
  RoomCalls(Console& console, qelv::wyl::User self);
  ~RoomCalls();

 private:
  /// `usage` begins with the name of `call`, which gets the module and the arguments.
  template <typename Module, typename Call>
  void add(const std::string& usage, const std::string& help, Module* (*moduleOf)(qelv::wyl::IRoom*), Call call);

  void addRoomCalls();
  void addUserCalls();
  void addChatCalls();

  qelv::wyl::IRoom* obtain(const std::string& roomId);
  void release();
  qelv::wyl::IRoom* room() const;  ///< Null also after the engine was shut down.

  Console& console_;
  const qelv::wyl::User self_;
  RoomCallbacks callbacks_;
  std::string roomId_;
};

#endif  // EXAMPLES_CONSOLE_ROOMCALLS_H_
