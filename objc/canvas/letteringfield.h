#ifndef OBJC_CANVAS_LETTERINGFIELD_H_
#define OBJC_CANVAS_LETTERINGFIELD_H_

#import <AppKit/AppKit.h>

/// One writes into it as the text will stand on the board: Arabic and Hebrew from right to left.
@interface LetteringField : NSTextField
@end

#endif  // OBJC_CANVAS_LETTERINGFIELD_H_
