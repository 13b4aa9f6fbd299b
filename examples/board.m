// A whiteboard that several people draw on. The first one has a board, and the others open it:
//
//   board -service http://127.0.0.1:9000 -user ann
//   board -service http://127.0.0.1:9000 -user bob -owner ann
//
// AppKit takes other arguments for documents to open.

#import <wyl/objc/wyl.h>

@interface Board : NSObject <WYLEngineDelegate, WYLRoomDelegate, WYLWhiteboardDelegate> {
 @public
  NSString* user;
  NSString* owner;
  WYLCanvasView* canvas;
}
@end

@implementation Board

- (void)onInitResult:(NSInteger)result {
  if (result != 0) return [self end:@"Login" result:result];
  WYLRoom* room = [WYLRoom obtain:@"studio"];
  [WYLWhiteboard getWhiteboard:room].delegate = self;
  [room joinWithUser:[[[WYLUser alloc] initWithUserId:user userName:user userData:nil] autorelease] delegate:self];
}

- (void)onJoinResult:(NSInteger)result {
  if (result != 0) return [self end:@"Join" result:result];
  if (![owner isEqual:user]) return;  // His board comes.
  WYLWhiteboardInfo* board = [[[WYLWhiteboardInfo alloc] init] autorelease];
  board.boardId = owner;
  board.userId = owner;
  board.width = 1280;
  board.height = 720;
  [[WYLWhiteboard getWhiteboard:[WYLRoom obtain:@"studio"]] createBoard:board];
  [self onCreateBoardNotify:board];
}

- (void)onCreateBoardNotify:(WYLWhiteboardInfo*)board {
  if (![board.boardId isEqual:owner]) return;
  [[WYLWhiteboard getWhiteboard:[WYLRoom obtain:@"studio"]] attachView:canvas boardInfo:board];
  [canvas.boardTool openTool];
}

- (void)end:(NSString*)step result:(NSInteger)result {
  NSLog(@"%@: %@", step, [WYLEngine getErrorMessage:result]);
  exit(1);
}

- (void)windowWillClose:(NSNotification*)notification {
  [WYLEngine destory];
  exit(0);
}

@end

int main(void) {
  @autoreleasepool {
    NSUserDefaults* arguments = [NSUserDefaults standardUserDefaults];
    NSString* service = [arguments stringForKey:@"service"];
    Board* board = [[Board alloc] init];
    board->user = [[arguments stringForKey:@"user"] copy];
    board->owner = [[arguments stringForKey:@"owner"] copy];
    if (!board->owner) board->owner = [board->user retain];
    if (!service || !board->user) return NSLog(@"Usage: board -service <address> -user <name> [-owner <name>]"), 1;

    NSRect size = NSMakeRect(0, 0, 800, 500);
    board->canvas = [[WYLCanvasView alloc] initWithFrame:size];
    NSUInteger style = NSTitledWindowMask | NSClosableWindowMask | NSResizableWindowMask;
    NSWindow* window = [[NSWindow alloc] initWithContentRect:size
                                                   styleMask:style
                                                     backing:NSBackingStoreBuffered
                                                       defer:NO];
    [window setTitle:board->user];
    [window setDelegate:(id)board];
    [window setContentView:board->canvas];
    ToolView* tools = [[[ToolView alloc] initWithFrame:NSZeroRect
                                            showInView:board->canvas
                                           isSelfBoard:[board->owner isEqual:board->user]] autorelease];
    tools.toolArr = [ToolModel allTools];
    board->canvas.boardTool = tools;
    [window center];
    [window makeKeyAndOrderFront:nil];

    [[WYLEngine instance] initWithServerUrl:service accessKey:@"demo" secretKey:@"demo-secret" delegate:board];
    [NSApp run];
  }
}
