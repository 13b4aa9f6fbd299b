#import "wyl/objc/wylwhiteboard.h"

#include <string>
#include <vector>

#import "objc/canvas/boards.h"
#include "objc/room/calls.h"
#import "objc/room/module.h"
#include "objc/values/copier.h"

using qelv::wyl::IMWhiteboard;
using qelv::wyl::Whiteboard;
using values::toCpp;
using values::toObjC;

@interface WYLWhiteboard (Observer)
- (void)show:(const Whiteboard&)board;
@end

namespace wylimp {

class WYLWhiteboardObserver final : public platform::Observer<WYLWhiteboard*, id<WYLWhiteboardDelegate>>,
                                    public IMWhiteboard::IListener {
 public:
  using Observer::Observer;

  void onCreateBoardNotify(const Whiteboard& board) override {
    show(board);
    tell(@selector(onCreateBoardNotify:),
         [=](auto delegate) { [delegate onCreateBoardNotify:toObjC<WYLWhiteboardInfo>(board)]; });
  }
  void onRemoveBoardNotify(const std::string& boardId) override {
    onMain([=](WYLWhiteboard* boards) { [[boards getAnnotation] hideBoard:toObjC(boardId)]; });
    tell(@selector(onRemoveBoardNotify:), [=](auto delegate) { [delegate onRemoveBoardNotify:toObjC(boardId)]; });
  }
  void onUpdateBoardNotify(const Whiteboard& board) override {
    show(board);
    tell(@selector(onUpdateBoardNotify:),
         [=](auto delegate) { [delegate onUpdateBoardNotify:toObjC<WYLWhiteboardInfo>(board)]; });
  }
  void onShareBoardNotify(const Whiteboard& board) override {
    tell(@selector(onShareBoardNotify:),
         [=](auto delegate) { [delegate onShareBoardNotify:toObjC<WYLWhiteboardInfo>(board)]; });
  }
  void onCloseBoardNotify(const std::string& boardId) override {
    tell(@selector(onCloseBoardNotify:), [=](auto delegate) { [delegate onCloseBoardNotify:toObjC(boardId)]; });
  }
  void onSaveResultNotify(int32_t result, const std::string& message) override {
    tell(@selector(onSaveBmpNotify:msg:),
         [=](auto delegate) { [delegate onSaveBmpNotify:result msg:toObjC(message)]; });
  }

 private:
  void show(const Whiteboard& board) const {
    onMain([=](WYLWhiteboard* boards) { [boards show:board]; });
  }
};

}  // namespace wylimp

struct WYLWhiteboardParts : wylimp::Listening<IMWhiteboard, wylimp::WYLWhiteboardObserver> {
  using Listening::Listening;

  platform::Weak<WYLCanvasView*> canvas;
};

@implementation WYLWhiteboard

+ (WYLWhiteboard*)getWhiteboard:(WYLRoom*)room {
  return (WYLWhiteboard*)[room getModule:WYLModuleWhiteboard];
}

- (instancetype)initWithRoom:(WYLRoom*)room {
  self = [super initWithRoom:room type:WYLModuleWhiteboard];
  if (self) whiteboard_ = new WYLWhiteboardParts([room listeners], room.nativeWhiteboard, self);
  return self;
}

- (void)dealloc {
  delete whiteboard_;
  [super dealloc];
}

- (IMWhiteboard*)native {
  return whiteboard_->native();
}

- (id<WYLWhiteboardDelegate>)delegate {
  return whiteboard_->observer.delegate();
}
- (void)setDelegate:(id<WYLWhiteboardDelegate>)delegate {
  whiteboard_->observer.setDelegate(delegate);
}

- (WYLAnnotaion*)getAnnotation {
  return self.native ? [WYLAnnotaion getAnnotaion:self.room] : nil;
}

#pragma mark - Boards

- (NSMutableArray*)publishedBoards {
  if (!self.native) return nil;
  std::vector<Whiteboard> boards;
  self.native->getBoardList(boards);
  return toObjC<WYLWhiteboardInfo>(boards);
}

- (NSMutableArray*)sharedBoards {
  if (!self.native) return nil;
  std::vector<Whiteboard> boards;
  self.native->getSharedBoardList(boards);
  return toObjC<WYLWhiteboardInfo>(boards);
}

- (NSInteger)createBoard:(WYLWhiteboardInfo*)board {
  if (!self.native) return WYL_Error_NoNativeobject;
  return board ? [self board:board.boardId changed:self.native->createBoard([board toCpp])] : -1;
}

- (NSInteger)removeBoard:(NSString*)boardId {
  const NSInteger result = wylimp::call(self.native, &IMWhiteboard::removeBoard, boardId);
  if (result == WYL_Success) [[self getAnnotation] hideBoard:boardId];
  return result;
}

- (NSInteger)shareBoard:(NSString*)boardId {
  return wylimp::call(self.native, &IMWhiteboard::shareBoard, boardId);
}

- (NSInteger)closeBoard:(NSString*)boardId {
  return wylimp::call(self.native, &IMWhiteboard::closeBoard, boardId);
}

- (NSInteger)updateBoard:(NSString*)boardId whiteboard:(WYLWhiteboardInfo*)board {
  if (!self.native) return WYL_Error_NoNativeobject;
  if (!boardId || !board) return -1;
  return [self board:boardId changed:self.native->updateBoard(toCpp(boardId), [board toCpp])];
}

- (NSInteger)setBackgroundImage:(NSString*)boardId filePath:(NSString*)filePath {
  constexpr uint32_t kTimeout = 5000;
  if (!self.native) return WYL_Error_NoNativeobject;
  if (!boardId || !filePath) return -1;
  return [self board:boardId changed:self.native->setBackground(toCpp(boardId), toCpp(filePath), kTimeout)];
}

- (NSInteger)setBackgroundColor:(NSString*)boardId
                          alpha:(double)alpha
                            red:(NSInteger)red
                          green:(NSInteger)green
                           blue:(NSInteger)blue {
  if (!self.native) return WYL_Error_NoNativeobject;
  if (!boardId) return -1;
  const auto toByte = [](NSInteger part) { return static_cast<uint8_t>(part); };
  return [self board:boardId
             changed:self.native->setBackground(toCpp(boardId), toByte(red), toByte(green), toByte(blue),
                                                toByte(static_cast<NSInteger>(alpha)))];
}

- (NSInteger)setWidth:(NSString*)boardId width:(NSInteger)width {
  if (!self.native) return WYL_Error_NoNativeobject;
  if (!boardId) return -1;
  return [self board:boardId changed:self.native->setWidth(toCpp(boardId), static_cast<uint32_t>(width))];
}

- (NSInteger)setHeight:(NSString*)boardId height:(NSInteger)height {
  if (!self.native) return WYL_Error_NoNativeobject;
  if (!boardId) return -1;
  return [self board:boardId changed:self.native->setHeight(toCpp(boardId), static_cast<uint32_t>(height))];
}

- (NSInteger)attachBoard:(NSString*)boardId windowId:(uint32_t)windowId {
  if (!self.native) return WYL_Error_NoNativeobject;
  return boardId ? self.native->attachBoard(toCpp(boardId), windowId) : -1;
}

- (NSInteger)detachBoard:(NSString*)boardId {
  if (!self.native) return WYL_Error_NoNativeobject;
  return boardId ? self.native->detachBoard(toCpp(boardId)) : -1;
}

#pragma mark - Canvases

- (WYLCanvasView*)canvasView {
  return whiteboard_->canvas.load().autoreleased();
}
- (void)setCanvasView:(WYLCanvasView*)canvas {
  whiteboard_->canvas = canvas;
}

- (NSInteger)attachView:(WYLCanvasView*)canvas boardInfo:(WYLWhiteboardInfo*)board {
  if (!canvas) return WYL_Failture;
  self.canvasView = canvas;
  [canvas attachView:[canvas superview] whiteboar:self boardInfo:board annotaion:[self getAnnotation]];
  if (self.native && board) [self board:board.boardId changed:WYL_Success];  // The record may be an old one.
  return WYL_Success;
}

- (NSInteger)dettachView:(WYLCanvasView*)canvas boardId:(NSString*)boardId {
  [canvas ? canvas : self.canvasView removeBoardTool:0];
  return WYL_Success;
}

/// The kit tells only what others do.
- (NSInteger)board:(NSString*)boardId changed:(int)result {
  if (result != WYL_Success) return result;
  std::vector<Whiteboard> boards;
  self.native->getBoardList(boards);
  for (const Whiteboard& board : boards) {
    if (board.boardId == toCpp(boardId)) [self show:board];
  }
  return WYL_Success;
}

- (void)show:(const Whiteboard&)board {
  [[self getAnnotation] showBoard:toObjC<WYLWhiteboardInfo>(board)];
}

@end
