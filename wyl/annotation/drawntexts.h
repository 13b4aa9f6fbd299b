#ifndef WYL_ANNOTATION_DRAWNTEXTS_H_
#define WYL_ANNOTATION_DRAWNTEXTS_H_

#include <memory>
#include <string>
#include <vector>

#include "wyl/export.h"

namespace qelv::wyl {

class IMAnnotationInternal;

/// Texts of objects, from below to above. An object that has not changed still has the same one, at the same place in
/// memory: so whoever looks often need not compare thousands of texts.
using DrawnTexts = std::vector<std::shared_ptr<const std::string>>;

/// What `getAnnotationList` tells. For the Objective-C library only.
WYL_API DrawnTexts drawnTexts(IMAnnotationInternal& drawings, const std::string& boardId);

}  // namespace qelv::wyl

#endif  // WYL_ANNOTATION_DRAWNTEXTS_H_
