#ifndef WYL_WYLCOMMON_OPTIONS_ENGINEOPTIONTABLE_H_
#define WYL_WYLCOMMON_OPTIONS_ENGINEOPTIONTABLE_H_

#include <vector>

#include "wyl/engineoption.h"
#include "wyl/wylcommon/options/optiontext.h"

namespace rtcimp {

/// All there is to know of one engine option. A new one is a row in engineoptiontable.cpp.
struct EngineOptionRow {
  enum class Life {
    engine,   ///< Each engine begins with the first value.
    process,  ///< What was set stays set when the engine is released.
  };
  enum class Access { full, writeOnly, none };

  qelv::wyl::EngineOption option;
  OptionForm form;  ///< With the first value, which also says what callers' pointers point to.
  Life life = Life::engine;
  const char* logged = nullptr;  ///< What its log line begins with; without one, the option's number.
  Access access = Access::full;
};

const std::vector<EngineOptionRow>& engineOptionTable();

/// Null for an option without a row: some are no values, or not supported.
const EngineOptionRow* findEngineOption(qelv::wyl::EngineOption option);

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_OPTIONS_ENGINEOPTIONTABLE_H_
