#ifndef OBJC_VALUES_COPIER_H_
#define OBJC_VALUES_COPIER_H_

#import <Foundation/Foundation.h>

#include <string>
#include <type_traits>
#include <vector>

#include "objc/values/text.h"

namespace values {

/// The object that stands for a C++ record: `toObjC<WYLUser>(user)`.
template <typename Object, typename Record>
Object* toObjC(const Record& record) {
  return [[[Object alloc] initWithNative:&record] autorelease];
}

template <typename Object, typename Record>
NSMutableArray* toObjC(const std::vector<Record>& records) {
  NSMutableArray* const objects = [NSMutableArray arrayWithCapacity:records.size()];
  for (const Record& record : records) [objects addObject:toObjC<Object>(record)];
  return objects;
}

/// Copies between the instance variables of an object and the fields of a C++ record. A class lists its pairs once:
///
///   - (void)copy:(values::Copier)copy record:(User&)record {
///     copy(userId_, record.userId);
///     copy(nodeId_, record.nodeId);
///   }
///
/// A field stays as it is when the variable is nil.
class Copier {
 public:
  static const Copier toObject, toRecord;

  void operator()(NSString*& variable, std::string& field) const;

  /// Numbers and enums.
  template <typename Variable, typename Field>
  std::enable_if_t<std::is_arithmetic_v<Variable>> operator()(Variable& variable, Field& field) const {
    if (isToObject_) {
      variable = static_cast<Variable>(field);
    } else {
      field = static_cast<Field>(variable);
    }
  }

  /// Objects that stand for a record of their own.
  template <typename Object, typename Record>
  void operator()(Object*& variable, Record& field) const {
    if (isToObject_) {
      [variable release];
      variable = [toObjC<Object>(field) retain];
    } else if (variable) {
      field = [variable toCpp];
    }
  }

 private:
  explicit Copier(bool isToObject) : isToObject_(isToObject) {}

  bool isToObject_;
};

}  // namespace values

#endif  // OBJC_VALUES_COPIER_H_
