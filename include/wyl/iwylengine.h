#ifndef WYL_IWYLENGINE_H_
#define WYL_IWYLENGINE_H_

#include <string>

#include "wyl/export.h"

namespace qelv::wyl {

/// The kit's entry: one object per process.
class WYL_API IWYLEngine {
 public:
  class ILogListener {
   public:
    virtual ~ILogListener() = default;

    /// One log line, newline included. Called on a thread of its own, one call at a time.
    virtual void onCallBackLog(std::string line) = 0;
  };
};

}  // namespace qelv::wyl

#endif  // WYL_IWYLENGINE_H_
