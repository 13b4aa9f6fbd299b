#include "wyl/room/roomreports.h"

#include <cstdlib>
#include <ctime>
#include <utility>

#include "wyl/log/log.h"
#include "wyl/resultcode.h"
#include "wyl/wylcommon/options/rtcoption.h"
#include "wyl/wylcommon/text/addresstext.h"
#include "wyl/wylcommon/values/networkgateway.h"
#include "wyl/wylcommon/values/version.h"

namespace rtcimp {

RoomReports::~RoomReports() {
  tasks_.cancelAll();
  if (logSession_) finish(*logSession_);
  if (statisticSession_ && statisticSession_ != logSession_) finish(*statisticSession_);
}

void RoomReports::addLogLine(std::string text, int level, int64_t time) {
  if (time == 0) time = std::time(nullptr);
  tasks_.post(room_.getWorkThread(), [this, text = std::move(text), level, time] {
    if (logs_) logs_->add(text, level, time);
  });
}

int RoomReports::sendStatistics() {
  if (!statisticSession_) return WYL_Success;
  if (!host_.serverConfig().statistics) return WYL_Error_General;
  statistics_->sendKept();
  return WYL_Success;
}

void RoomReports::onJoined(bool /*isReturn*/) {
  const ServerConfig& config = host_.serverConfig();
  if (config.logs) startLogs(*config.logs);
  if (config.statistics && source_) startStatistics(*config.statistics);
}

void RoomReports::startLogs(const ServerConfig::Report& config) {
  const Reporter reporter = reporterOf(config);
  if (logs_) return logs_->setReporter(reporter);
  logSession_ = sessionWith(config.udpServerAddress);
  const int level = config.logLevel.empty() ? 1 : std::atoi(config.logLevel.c_str());
  logs_ = std::make_unique<LogReports>(LogReports::Settings{config.reportMode == "0", level}, reporter, *logSession_,
                                       RTCOption::Instance()->getTempDir());
}

void RoomReports::startStatistics(const ServerConfig::Report& config) {
  const Reporter reporter = reporterOf(config);
  if (statistics_) return statistics_->setReporter(reporter);
  if (config.reportMode != "0" && config.reportMode != "1") return;  // Nobody would ever send them.
  statisticSession_ = sessionWith(config.udpServerAddress);
  StatisticReports::Settings settings{.mode = config.reportMode};
  const int seconds = std::atoi(config.samplingRate.c_str());
  if (seconds > 0) settings.interval = webrtc::TimeDelta::Seconds(seconds);
  statistics_ = std::make_unique<StatisticReports>(settings, reporter, *statisticSession_,
                                                   RTCOption::Instance()->getTempDir(), source_);
}

Reporter RoomReports::reporterOf(const ServerConfig::Report& config) const {
  const qelv::wyl::User& self = room_.getSelfUser();
  return {
      .user = &self,
      .appId = config.appId,
      .traceId = config.traceId,
      .roomId = room_.getInfo().roomId,
      .userAgent = self.userAgent.empty() ? GetSdkVersionString() : self.userAgent,
  };
}

/// One session serves both when they go to one address.
RoomReports::SessionPtr RoomReports::sessionWith(const std::string& address) {
  if (logSession_ && address == logAddress_) return logSession_;
  logAddress_ = address;
  std::string host, path;
  int port = 80;
  SplitUrl(address, host, path, port);
  NetworkGatewayImp::translate(host, port);
  auto session = std::make_shared<UDPSignalSession>(static_cast<UDPSignalSession::Listener&>(*this));
  if (session->Connect(host, port) != WYL_Success) {
    WYL_LOG_OF(this, WARNING) << "Connect udp signalserver session failed, addr=" << host << ", port=" << port;
  }
  return session;
}

void RoomReports::finish(UDPSignalSession& session) {
  for (const std::string& pdu : session.DisConnect()) {
    const std::string report = pdu.substr(kReportHead);
    pdu[3] == static_cast<char>(ReportKind::logs) ? logs_->keep(report) : statistics_->keep(report);
  }
}

void RoomReports::OnStateChange(SignalState state, int /*err*/) {
  if (state == SignalState::open && logs_) logs_->sendKept();
}

}  // namespace rtcimp
