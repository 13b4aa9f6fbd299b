#ifndef WYL_ANNOTATION_IMAGESIZE_H_
#define WYL_ANNOTATION_IMAGESIZE_H_

#include <string>

#include "wyl/annotation/geometry.h"

namespace rtcimp {

/// Width and height of a PNG or JPEG file, as its first bytes say; 0 for any other.
tagPoint sizeOfImage(const std::string& file);

}  // namespace rtcimp

#endif  // WYL_ANNOTATION_IMAGESIZE_H_
