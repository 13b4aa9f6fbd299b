#ifndef WYL_IWYLTRACE_H_
#define WYL_IWYLTRACE_H_

#include <string>

#include "wyl/export.h"

namespace qelv::wyl {

class ITraceListener {
 public:
  virtual ~ITraceListener() = default;
  virtual void onTrace(const std::string& /*text*/) {}
};

/// Traces of single calls. The kit has none yet: the listener is kept and not called, the other calls answer
/// `WYL_Error_Not_Implemented`.
class WYL_API IWYLTrace {
 public:
  static IWYLTrace* Instance();

  virtual int startTrace() = 0;
  virtual int stopTrace() = 0;
  virtual int setTraceListener(ITraceListener* listener) = 0;

 protected:
  virtual ~IWYLTrace() = default;
};

}  // namespace qelv::wyl

#endif  // WYL_IWYLTRACE_H_
