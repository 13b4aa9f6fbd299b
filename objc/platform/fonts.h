#ifndef OBJC_PLATFORM_FONTS_H_
#define OBJC_PLATFORM_FONTS_H_

namespace platform {

/// Takes letters that a font lacks, such as Chinese ones, from others. AppKit shows question marks for them, unless the
/// application has named other fonts itself. For the main thread, before the first text is shown.
void useOtherFonts();

}  // namespace platform

#endif  // OBJC_PLATFORM_FONTS_H_
