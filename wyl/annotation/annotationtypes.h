#ifndef WYL_ANNOTATION_ANNOTATIONTYPES_H_
#define WYL_ANNOTATION_ANNOTATIONTYPES_H_

#include "wyl/annotationtool.h"
#include "wyl/pdu/room_cmd_2.1.0.pb.h"

namespace rtcimp {

/// Tools as messages number them. What is no tool, in either numbering, is the mouse in the other.
room_pdu::AnnotationType toAnnotationType(qelv::wyl::AnnotationToolType tool);
qelv::wyl::AnnotationToolType toToolType(int annotationType);

/// Marks that a user has one of at a time, and that no history keeps.
bool isHighlight(qelv::wyl::AnnotationToolType tool);
bool isEraser(qelv::wyl::AnnotationToolType tool);

}  // namespace rtcimp

#endif  // WYL_ANNOTATION_ANNOTATIONTYPES_H_
