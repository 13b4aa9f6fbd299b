#ifndef OBJC_ROOM_CALLS_H_
#define OBJC_ROOM_CALLS_H_

#import <Foundation/Foundation.h>

#include <string>

#include "objc/values/text.h"
#include "wyl/resultcode.h"

// What most methods of modules do: 999 after the room has ended, -1 for nil, and else what the kit answers.
namespace wylimp {

template <typename Native>
NSInteger call(Native* native, int (Native::*method)()) {
  return native ? (native->*method)() : WYL_Error_NoNativeobject;
}

/// `id` is that of a user, a device or a board, or another text.
template <typename Native>
NSInteger call(Native* native, int (Native::*method)(const std::string&), NSString* id) {
  if (!native) return WYL_Error_NoNativeobject;
  return id ? (native->*method)(values::toCpp(id)) : -1;
}

template <typename Native, typename First, typename... Others, typename Argument, typename... Arguments>
NSInteger call(Native* native, int (Native::*method)(const std::string&, First, Others...), NSString* id,
               Argument first, Arguments... others) {
  if (!native) return WYL_Error_NoNativeobject;
  return id ? (native->*method)(values::toCpp(id), static_cast<First>(first), static_cast<Others>(others)...) : -1;
}

/// Of a list of devices; nil when it is not there.
template <typename Device = id>
Device withId(NSString* deviceId, NSArray* devices) {
  for (const Device device in devices) {
    if ([[device id] isEqual:deviceId]) return device;
  }
  return nil;
}

}  // namespace wylimp

#endif  // OBJC_ROOM_CALLS_H_
