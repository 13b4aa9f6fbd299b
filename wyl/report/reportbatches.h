#ifndef WYL_REPORT_REPORTBATCHES_H_
#define WYL_REPORT_REPORTBATCHES_H_

#include <string>
#include <utility>
#include <vector>

#include "wyl/pdu/statistic.pb.h"
#include "wyl/pdu/statistic_log.pb.h"
#include "wyl/wylbase/signalsession/udpsignalsession.h"

namespace rtcimp {

/// What a report lists.
inline auto& itemsOf(statistic_pdu::StatisticDataInfo& report) { return *report.mutable_data_infos(); }
inline auto& itemsOf(statistic_log_pdu::StatisticLogDataInfo& report) { return *report.mutable_log_infos(); }

/// Puts reports together, as many items in one as the service takes. Each has one sender; what does not fit begins the
/// next.
template <typename Report>
class ReportBatches {
 public:
  static constexpr int kMostItems = 200;
  static constexpr size_t kMostBytes = UDPSignalSession::kLongestPdu - 16;  // And the head of the datagram.

  void add(Report report) {
    auto items = std::exchange(itemsOf(report), {});
    const std::string sender = report.SerializePartialAsString();
    for (auto& item : items) {
      const size_t size = item.ByteSizeLong() + 5;  // With what stands before it.
      if (sender.size() + size > kMostBytes) continue;
      if (batches_.empty() || sender != sender_ || bytes_ + size > kMostBytes || count() >= kMostItems) {
        batches_.push_back(report);
        sender_ = sender;
        bytes_ = sender.size();
      }
      bytes_ += size;
      *itemsOf(batches_.back()).Add() = std::move(item);
    }
  }

  /// In the last one.
  int count() { return batches_.empty() ? 0 : itemsOf(batches_.back()).size(); }
  bool isEmpty() const { return batches_.empty(); }

  std::vector<Report> take() { return std::exchange(batches_, {}); }

 private:
  std::vector<Report> batches_;
  std::string sender_;  // Of the last one, like the next.
  size_t bytes_ = 0;
};

}  // namespace rtcimp

#endif  // WYL_REPORT_REPORTBATCHES_H_
