#ifndef OBJC_VALUES_TEXT_H_
#define OBJC_VALUES_TEXT_H_

#import <Foundation/NSString.h>

#include <string>

namespace values {

/// Never nil: what is not UTF-8 becomes question marks. Texts of other participants can hold anything, and nil ends an
/// application that puts it into an array.
NSString* toObjC(const std::string& text);

/// Empty for nil. Half a character, as cutting a text can leave it, is left out.
std::string toCpp(NSString* text);

}  // namespace values

#endif  // OBJC_VALUES_TEXT_H_
