#ifndef WYL_ROOM_ROOMREPORTS_H_
#define WYL_ROOM_ROOMREPORTS_H_

#include <cstdint>
#include <memory>
#include <string>

#include "wyl/report/logreports.h"
#include "wyl/report/statisticreports.h"
#include "wyl/room/roomhost.h"
#include "wyl/wylcommon/module/roompart.h"

namespace rtcimp {

/// What a room reports to the service, if that wants it: log lines, and statistics of its media. It begins with the
/// first stay and ends with the room; what has not arrived by then waits in a file.
class RoomReports final : public RoomPartLife, private UDPSignalSession::Listener {
 public:
  RoomReports(RoomServices& room, RoomHost& host) : RoomPartLife(room), host_(host) {}
  ~RoomReports();

  /// Where the samples come from; without it there are no statistics. Before the room is joined.
  void setStatisticSource(StatisticReports::Source source) { source_ = std::move(source); }

  /// `IRoom::createLogPduMsg`. From any thread, and waits for none.
  void addLogLine(std::string text, int level, int64_t time);

  /// `IRoom::SendMeiaDataOnce`.
  int sendStatistics();

 private:
  using SessionPtr = std::shared_ptr<UDPSignalSession>;

  void onJoined(bool isReturn) override;
  void UnInit() override {}
  void close() override {}

  void startLogs(const ServerConfig::Report& config);
  void startStatistics(const ServerConfig::Report& config);
  Reporter reporterOf(const ServerConfig::Report& config) const;
  SessionPtr sessionWith(const std::string& address);
  void finish(UDPSignalSession& session);

  void OnStateChange(SignalState state, int err) override;
  void OnReceive(std::string_view /*pdu*/) override {}

  RoomHost& host_;
  StatisticReports::Source source_;
  SessionPtr logSession_;
  std::string logAddress_;
  SessionPtr statisticSession_;
  std::unique_ptr<LogReports> logs_;
  std::unique_ptr<StatisticReports> statistics_;
  PostedTasks tasks_;
};

}  // namespace rtcimp

#endif  // WYL_ROOM_ROOMREPORTS_H_
