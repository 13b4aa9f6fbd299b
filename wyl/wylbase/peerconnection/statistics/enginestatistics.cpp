#include "wyl/wylbase/peerconnection/statistics/enginestatistics.h"

#include <algorithm>

#include "rtc_base/event.h"

namespace rtcimp {
namespace {

using webrtc::StatsReport;

/// The engine never forgets a stream: the reports on those that have ended are as old as their end.
EngineStatistics sorted(const webrtc::StatsReports& reports) {
  EngineStatistics statistics;
  const auto session = std::find_if(reports.begin(), reports.end(), [](const StatsReport* report) {
    return report->type() == StatsReport::kStatsReportTypeSession;
  });
  const double timestamp = session != reports.end() ? (*session)->timestamp() : 0;
  statistics.timestamp = static_cast<int64_t>(timestamp);

  for (const StatsReport* const report : reports) {
    if (report->timestamp() != timestamp) continue;
    if (report->type() == StatsReport::kStatsReportTypeBwe) statistics.bandwidth = report;
    if (report->type() == StatsReport::kStatsReportTypeSsrc) statistics.streams.push_back(report);
    if (report->type() != StatsReport::kStatsReportTypeCandidatePair || statistics.isConnected) continue;
    statistics.pair = report;
    statistics.isConnected = flagOf(*report, StatsReport::kStatsValueNameActiveConnection);
  }
  return statistics;
}

class Reader : public webrtc::StatsObserver {
 public:
  explicit Reader(rtc::FunctionView<void(const EngineStatistics&)> read) : read_(read) {}
  void wait() { done_.Wait(rtc::Event::kForever); }

 private:
  void OnComplete(const webrtc::StatsReports& reports) override {
    read_(sorted(reports));
    done_.Set();
  }

  const rtc::FunctionView<void(const EngineStatistics&)> read_;
  rtc::Event done_;
};

}  // namespace

void readStatistics(webrtc::PeerConnectionInterface& connection,
                    rtc::FunctionView<void(const EngineStatistics& statistics)> read) {
  const auto reader = rtc::make_ref_counted<Reader>(read);
  constexpr auto kLevel = webrtc::PeerConnectionInterface::kStatsOutputLevelStandard;
  if (connection.GetStats(reader.get(), /*track=*/nullptr, kLevel)) reader->wait();
}

bool isSent(const StatsReport& stream) { return stream.FindValue(StatsReport::kStatsValueNameBytesSent) != nullptr; }

int64_t numberOf(const StatsReport& report, StatsReport::StatsValueName name) {
  const StatsReport::Value* const value = report.FindValue(name);
  if (!value) return 0;
  switch (value->type()) {
    case StatsReport::Value::kInt:
      return std::max(0, value->int_val());
    case StatsReport::Value::kInt64:
      return std::max<int64_t>(0, value->int64_val());
    case StatsReport::Value::kFloat:
      return static_cast<int64_t>(std::max(0.F, value->float_val()));
    default:
      return 0;
  }
}

bool flagOf(const StatsReport& report, StatsReport::StatsValueName name) {
  const StatsReport::Value* const value = report.FindValue(name);
  return value && *value == true;
}

std::string textOf(const StatsReport& report, StatsReport::StatsValueName name) {
  const StatsReport::Value* const value = report.FindValue(name);
  return value ? value->ToString() : "";
}

}  // namespace rtcimp
