#include "wyl/iwylengine.h"

#include "absl/strings/match.h"
#include "wyl/log/callblogsink.h"
#include "wyl/log/localtime.h"
#include "wyl/log/log.h"
#include "wyl/log/logfile.h"
#include "wyl/resultcode.h"
#include "wyl/wylcommon/options/rtcoption.h"
#include "wyl/wylengine/wylengineimp.h"

namespace qelv::wyl {
namespace {

constexpr char kKitName[] = "jorv wyl sdk";

/// One of the words asks for statistics.
void logStats(const std::string& levels) {
  if (absl::StrContains(levels, "stats")) rtcimp::WYLEngineImp::logStats();
}

std::string startTime() { return rtcimp::localTimeWithMillis("%Y%m%d %H:%M:%S"); }

}  // namespace

int IWYLEngine::setLogParams(const std::string& levels, const std::string& fileName) {
  if (!rtcimp::LogFile::SetLogParams(levels, fileName)) return WYL_Failture;
  const size_t folderLength = fileName.find_last_of("/\\") + 1;
  if (folderLength > 0) rtcimp::RTCOption::Instance()->setTempDir(fileName.substr(0, folderLength));

  logStats(levels);

  // At error level, so that every log file begins with it.
  WYL_LOG(ERROR) << kKitName << ": ver=" << getVersion() << ",tsbeg=" << startTime() << ". LogParams: params=" << levels
                 << ",filename=" << fileName;
  return WYL_Success;
}

int IWYLEngine::uploadLogFile(const std::string& /*fileName*/) { return WYL_Error_Not_Implemented; }

void IWYLEngine::startLogTrace(const std::string& levels, ILogListener* listener) {
  rtcimp::CallbLogSink::Instance().Start(listener, levels, getVersion() + " " + startTime() + "\n");
  logStats(levels);
}

void IWYLEngine::stopLogTrace() { rtcimp::CallbLogSink::Instance().Stop(); }

}  // namespace qelv::wyl
