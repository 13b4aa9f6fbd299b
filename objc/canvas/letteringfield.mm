#import "objc/canvas/letteringfield.h"

#include <vector>

#include "objc/canvas/lettering.h"

/// Where the letters are that AppKit cannot lay out. It knows all else that a text needs: the keys, what is selected.
@interface LetteringLayout : NSLayoutManager
@end

@implementation LetteringLayout

- (NSString*)text {
  return [[self textStorage] string];
}

- (id)look:(NSString*)attribute {
  return [[self textStorage] attribute:attribute atIndex:0 effectiveRange:nullptr];
}

- (canvas::Lettering)lettering {
  return canvas::Lettering([self text], [[self look:NSFontAttributeName] pointSize]);
}

- (void)drawGlyphsForGlyphRange:(NSRange)range atPoint:(NSPoint)place {
  if (canvas::isSimple([self text])) return [super drawGlyphsForGlyphRange:range atPoint:place];
  const canvas::Lettering lettering = [self lettering];
  lettering.draw([self look : NSForegroundColorAttributeName], { place, lettering.size() });
}

- (NSRect)insertionPointRectForCharacterIndex:(unsigned)index inTextContainer:(NSTextContainer*)container {
  NSRect caret = [super insertionPointRectForCharacterIndex:index inTextContainer:container];
  if (!canvas::isSimple([self text])) caret.origin.x = [self lettering].placeOfCaret(index);
  return caret;
}

- (NSRect*)rectArrayForGlyphRange:(NSRange)range
         withinSelectedGlyphRange:(NSRange)selected
                  inTextContainer:(NSTextContainer*)container
                        rectCount:(NSUInteger*)count {
  NSRect* const places = [super rectArrayForGlyphRange:range
                              withinSelectedGlyphRange:selected
                                       inTextContainer:container
                                             rectCount:count];
  if (canvas::isSimple([self text]) || *count == 0) return places;
  static std::vector<NSRect> result;  // As AppKit's: until the next call.
  result.clear();
  const NSRange characters = [self characterRangeForGlyphRange:range actualGlyphRange:nullptr];
  for (const auto& [left, right] : [self lettering].placesOf(characters)) {
    result.push_back(NSMakeRect(left, NSMinY(places[0]), right - left, NSHeight(places[0])));
  }
  *count = result.size();
  return result.data();
}

- (NSUInteger)glyphIndexForPoint:(NSPoint)point
                   inTextContainer:(NSTextContainer*)container
    fractionOfDistanceThroughGlyph:(CGFloat*)part {
  if (canvas::isSimple([self text])) {
    return [super glyphIndexForPoint:point inTextContainer:container fractionOfDistanceThroughGlyph:part];
  }
  const NSUInteger index = [self lettering].caretAt(point.x);
  const bool isBehind = index == [[self text] length];
  if (part) *part = isBehind ? 1 : 0;
  return [self glyphRangeForCharacterRange:NSMakeRange(isBehind ? index - 1 : index, 1) actualCharacterRange:nullptr]
      .location;
}

- (unsigned)characterIndexMoving:(GSInsertionPointMovementDirection)direction
              fromCharacterIndex:(unsigned)index
          originalCharacterIndex:(unsigned)first
                        distance:(float)distance {
  const bool isAside = direction == GSInsertionPointMoveLeft || direction == GSInsertionPointMoveRight;
  if (canvas::isSimple([self text]) || !isAside || distance != 0) {
    return [super characterIndexMoving:direction
                    fromCharacterIndex:index
                originalCharacterIndex:first
                              distance:distance];
  }
  return [self lettering].caretBeside(index, direction == GSInsertionPointMoveRight);
}

@end

@interface LetteringCell : NSTextFieldCell {
  NSTextView* editor_;
}
@end

@implementation LetteringCell

- (void)dealloc {
  [editor_ release];
  [super dealloc];
}

/// In place of that of the window, which all its fields share.
- (NSText*)setUpFieldEditorAttributes:(NSText*)shared {
  if (!editor_) {
    editor_ = [[NSTextView alloc] initWithFrame:NSZeroRect];
    [editor_ setFieldEditor:YES];
    [[editor_ textContainer] replaceLayoutManager:[[[LetteringLayout alloc] init] autorelease]];
  }
  return [super setUpFieldEditorAttributes:editor_];
}

@end

@implementation LetteringField

+ (Class)cellClass {
  return [LetteringCell class];
}

@end
