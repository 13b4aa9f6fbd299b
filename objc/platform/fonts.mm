#include "objc/platform/fonts.h"

#import <AppKit/AppKit.h>

namespace platform {

void useOtherFonts() {
  if ([[NSFont preferredFontNames] count] > 0) return;
  [NSFont setPreferredFontNames:[[NSFontManager sharedFontManager] availableFonts]];
}

}  // namespace platform
