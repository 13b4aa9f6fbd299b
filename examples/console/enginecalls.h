/*
 * Declares one object that is both the source of the engine commands and the listener that the
 * engine calls back. Constructing it fills the console with commands that point back to it, so it
 * has to outlast their use.
 */
#ifndef EXAMPLES_CONSOLE_ENGINECALLS_H_
#define EXAMPLES_CONSOLE_ENGINECALLS_H_

#include <string>

#include "console.h"
#include "wyl/iwylengine.h"

/// The engine's calls as commands, and its callbacks as lines.
class EngineCalls : public qelv::wyl::IWYLEngine::IListener {
 public:
  struct Service {
    std::string url, accessKey, secretKey;
  };

  EngineCalls(Console& console, Service service);
  ~EngineCalls() override;

  void onInitResult(int result) override;
  void onGetRoomResult(uint32_t callId, int result, const qelv::wyl::RoomInfo& room) override;
  void onScheduleRoomResult(uint32_t callId, int result, const std::string& roomId) override;
  void onCancelRoomResult(uint32_t callId, int result, const std::string& roomId) override;
  void onGetUsersCountResult(uint32_t callId, int result, uint32_t count, const std::string& roomId) override;
  void onCallOutgoingDevice(uint32_t callId, int result, const std::string& userId) override;
  void onStartMixRecord(uint32_t callId, int result) override;
  void onStopMixRecord(uint32_t callId, int result) override;

 private:
  void addRoomCalls(Console& console);

  // Constant, so that logging in again after `uninit` uses the same address and keys as before.
  const Service service_;
};

#endif  // EXAMPLES_CONSOLE_ENGINECALLS_H_
