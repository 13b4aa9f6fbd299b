#ifndef WYL_REPORT_STATISTICREPORTS_H_
#define WYL_REPORT_STATISTICREPORTS_H_

#include <functional>
#include <string>

#include "api/units/time_delta.h"
#include "wyl/report/reportline.h"
#include "wyl/thread/postedtasks.h"

namespace rtcimp {

/// Asks for samples of a room's media again and again, and reports them: at once, or kept until the application wants
/// them sent. Belongs to the thread that creates it.
class StatisticReports {
 public:
  using Report = statistic_pdu::StatisticDataInfo;

  /// Adds the samples that are new.
  using Source = std::function<void(Report& report)>;

  struct Settings {
    std::string mode = "0";  ///< "0" at once, and lost while there is no connection; "1" kept.
    webrtc::TimeDelta interval = webrtc::TimeDelta::Seconds(3);
  };

  StatisticReports(Settings settings, const Reporter& reporter, UDPSignalSession& session, const std::string& folder,
                   Source source);
  ~StatisticReports() { keepBatches(); }

  void setReporter(const Reporter& reporter) { reporter_ = reporter; }

  /// For `IRoom::SendMeiaDataOnce`.
  void sendKept();
  void keep(const std::string& report) { line_.keep(report); }

 private:
  void work();
  void add(Report report);
  void keepBatches();

  const Settings settings_;
  Reporter reporter_;
  UDPSignalSession& session_;
  const Source source_;
  ReportLine<Report> line_;
  ReportBatches<Report> batches_;
  PostedTasks tasks_;
};

}  // namespace rtcimp

#endif  // WYL_REPORT_STATISTICREPORTS_H_
