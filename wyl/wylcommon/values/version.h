#ifndef WYL_WYLCOMMON_VALUES_VERSION_H_
#define WYL_WYLCOMMON_VALUES_VERSION_H_

#include <string>

namespace rtcimp {

std::string GetSdkVersion();   ///< "v3.2.0"
std::string GetSdkPlatform();  ///< "linux"
std::string GetBuildTime();    ///< "Jun  4 2026 10:02:03"

/// How the kit names itself to the room server: "linux_v3.2.0.53".
std::string GetSdkVersionString();

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_VALUES_VERSION_H_
