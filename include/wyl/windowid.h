#ifndef WYL_WINDOWID_H_
#define WYL_WINDOWID_H_

#include <cstdint>

namespace qelv::wyl {

/// A window of the system, as on X11; 0 is none.
using WindowId = uint32_t;

/// A whole screen, by its number from 0; -1 is none.
using DesktopId = int32_t;

}  // namespace qelv::wyl

#endif  // WYL_WINDOWID_H_
