#include "objc/values/copier.h"

namespace values {

const Copier Copier::toObject(true), Copier::toRecord(false);

void Copier::operator()(NSString*& variable, std::string& field) const {
  if (isToObject_) {
    [variable release];
    variable = [toObjC(field) retain];
  } else if (variable) {
    field = toCpp(variable);
  }
}

}  // namespace values
