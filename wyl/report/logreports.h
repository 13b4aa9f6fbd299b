#ifndef WYL_REPORT_LOGREPORTS_H_
#define WYL_REPORT_LOGREPORTS_H_

#include <cstdint>
#include <string>

#include "wyl/report/reportline.h"

namespace rtcimp {

/// Log lines on their way to the service. Nothing here logs: what is written may come back as the next line.
class LogReports {
 public:
  struct Settings {
    bool isAtOnce = false;  ///< Otherwise the lines are only kept.
    int lowestLevel = 1;
  };

  LogReports(const Settings& settings, const Reporter& reporter, UDPSignalSession& session, const std::string& folder)
      : settings_(settings), reporter_(reporter), line_(ReportKind::logs, session, folder, "uploadlogfile") {}

  void setReporter(const Reporter& reporter) { reporter_ = reporter; }

  /// `time` in seconds since 1970.
  void add(const std::string& text, int level, int64_t time);

  /// The session is open again.
  void sendKept() {
    if (settings_.isAtOnce) line_.sendKept();
  }
  void keep(const std::string& report) { line_.keep(report); }

 private:
  const Settings settings_;
  Reporter reporter_;
  ReportLine<statistic_log_pdu::StatisticLogDataInfo> line_;
};

}  // namespace rtcimp

#endif  // WYL_REPORT_LOGREPORTS_H_
