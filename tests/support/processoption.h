#ifndef TESTS_SUPPORT_PROCESSOPTION_H_
#define TESTS_SUPPORT_PROCESSOPTION_H_

#include "wyl/wylcommon/options/rtcoption.h"

namespace wyltest {

/// An engine option that has another value than usual for as long as this lives.
template <typename Value>
class ProcessOption {
 public:
  ProcessOption(qelv::wyl::EngineOption option, Value value)
      : option_(option), usual_(rtcimp::RTCOption::Instance()->get<Value>(option)) {
    rtcimp::RTCOption::Instance()->setOption(option, &value);
  }
  ~ProcessOption() { rtcimp::RTCOption::Instance()->setOption(option_, &usual_); }

 private:
  const qelv::wyl::EngineOption option_;
  const Value usual_;
};

}  // namespace wyltest

#endif  // TESTS_SUPPORT_PROCESSOPTION_H_
