#ifndef OBJC_CANVAS_TOOLS_H_
#define OBJC_CANVAS_TOOLS_H_

#import <AppKit/AppKit.h>

#include <vector>

#include "wyl/annotationtool.h"

namespace canvas {

/// What the user can choose to do on a board.
struct Tool {
  NSString *title, *english;
  NSString* icon;  ///< The name that applications know it by.
  const char* picture;
  /// What it draws; the mouse for whatever draws nothing.
  qelv::wyl::AnnotationToolType type = qelv::wyl::AnnotationToolType::mouse;

  /// Fills a square with the icon, which is sharp in every size. `isFlipped`: as the view that it is for.
  void draw(NSRect square, NSColor* colour, bool isFlipped) const;
};

extern NSString* const kEraser;
extern NSString* const kHighlighter;
extern NSString* const kColour;

const std::vector<Tool>& allTools();

/// By its Chinese title. Null for any other.
const Tool* toolNamed(NSString* title);

}  // namespace canvas

#endif  // OBJC_CANVAS_TOOLS_H_
