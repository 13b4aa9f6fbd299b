#include <cstdio>

#include "wyl/iwylengine.h"
#include "wyl/log/callblogsink.h"
#include "wyl/log/localtime.h"
#include "wyl/log/log.h"
#include "wyl/log/logfile.h"
#include "wyl/resultcode.h"
#include "wyl/wylcommon/rtcoption.h"

namespace qelv::wyl {
namespace {

constexpr char kKitName[] = "jorv wyl sdk";

std::string startTime() { return rtcimp::localTimeWithMillis("%Y%m%d %H:%M:%S"); }

}  // namespace

int IWYLEngine::setLogParams(const std::string& levels, const std::string& fileName) {
  if (!rtcimp::LogFile::SetLogParams(levels, fileName)) {
    std::printf("setLogParams failed!!! %d\n", 0);
    return WYL_Failture;
  }
  const size_t folderLength = fileName.find_last_of("/\\") + 1;
  if (folderLength > 0) rtcimp::RTCOption::Instance()->setTempDir(fileName.substr(0, folderLength));

  // At error level, so that every log file begins with it.
  WYL_LOG(ERROR) << kKitName << ": ver=" << getVersion() << ",tsbeg=" << startTime() << ". LogParams: params=" << levels
                 << ",filename=" << fileName;
  return WYL_Success;
}

int IWYLEngine::uploadLogFile(const std::string& /*fileName*/) { return WYL_Error_Not_Implemented; }

void IWYLEngine::startLogTrace(const std::string& levels, ILogListener* listener) {
  rtcimp::CallbLogSink::Instance().Start(listener, levels, getVersion() + " " + startTime() + "\n");
}

void IWYLEngine::stopLogTrace() { rtcimp::CallbLogSink::Instance().Stop(); }

}  // namespace qelv::wyl
