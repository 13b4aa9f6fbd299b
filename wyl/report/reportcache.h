#ifndef WYL_REPORT_REPORTCACHE_H_
#define WYL_REPORT_REPORTCACHE_H_

#include <string>
#include <vector>

namespace rtcimp {

/// Reports that wait in a file until the service takes them; they survive the process. Belongs to one thread.
///
/// Each cache has a file to itself: the first of "name.dat", "name-2.dat" and so on that no other cache uses, be it in
/// this process or another. What is left there from before is taken over.
class ReportCache {
 public:
  /// An empty folder is the current one.
  ReportCache(const std::string& folder, const std::string& name);
  ~ReportCache();

  ReportCache(const ReportCache&) = delete;
  ReportCache& operator=(const ReportCache&) = delete;

  /// The report is lost when there is no file or it has 16 MB.
  void add(const std::string& report);
  std::vector<std::string> read();

  /// In place of all that were read. Without any, the file goes.
  void replace(const std::vector<std::string>& reports);

 private:
  bool open();
  void close();
  /// Once: applications may report each line of the log, and this would never end.
  void warn(const std::string& fault);

  const std::string stem_;  // Of the file's name.
  std::string path_;
  int file_ = -1;  // Locked while open.
  bool hasWarned_ = false;
};

}  // namespace rtcimp

#endif  // WYL_REPORT_REPORTCACHE_H_
