#include "wyl/report/statisticreports.h"

#include <utility>

namespace rtcimp {
namespace {

constexpr int kWork = 1;            // Timer.
constexpr int kMostWhileAlone = 3;  // Samples that may get lost with the process while there is no connection.

/// The first sample of a connection that is not made yet.
bool isEmptyCandidate(const StatisticReports::Report& report) {
  return report.data_infos_size() == 1 && report.data_infos(0).event_type() == statistic_pdu::candidate &&
         report.data_infos(0).candidate().googlocaladdress().empty();
}

}  // namespace

StatisticReports::StatisticReports(Settings settings, const Reporter& reporter, UDPSignalSession& session,
                                   const std::string& folder, Source source)
    : settings_(std::move(settings)),
      reporter_(reporter),
      session_(session),
      source_(std::move(source)),
      line_(ReportKind::statistics, session, folder, "mediafile") {
  work();
}

void StatisticReports::work() {
  Report report = reportOf<Report>(reporter_);
  source_(report);
  if (report.data_infos_size() > 0 && !isEmptyCandidate(report)) add(std::move(report));
  tasks_.postDelayed(kWork, rtc::Thread::Current(), settings_.interval, [this] { work(); });
}

void StatisticReports::add(Report report) {
  batches_.add(std::move(report));
  if (settings_.mode == "0") {
    for (const Report& batch : batches_.take()) line_.send(batch);
    return;
  }
  const bool isConnected = session_.GetState() == SignalState::open;
  if (batches_.count() >= (isConnected ? ReportBatches<Report>::kMostItems : kMostWhileAlone)) keepBatches();
}

void StatisticReports::sendKept() {
  if (settings_.mode != "1") return;
  keepBatches();
  line_.sendKept();
}

void StatisticReports::keepBatches() {
  for (const Report& batch : batches_.take()) line_.keep(batch);
}

}  // namespace rtcimp
