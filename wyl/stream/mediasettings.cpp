#include "wyl/stream/mediasettings.h"

namespace rtcimp {

MediaSettings mediaSettings;

}  // namespace rtcimp
