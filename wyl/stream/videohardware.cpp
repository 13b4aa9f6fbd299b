#include "wyl/stream/videohardware.h"

#include "wyl/mediaext/codecs/videodevice.h"

namespace qelv::wyl {

void useVideoHardware() { rtcimp::LookForVideoDevice(); }

}  // namespace qelv::wyl
