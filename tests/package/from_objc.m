// An application in plain Objective-C, without a display: what is refused at once, and what comes on the main thread.
#import <wyl/objc/wyl.h>

@interface Application : NSObject <WYLEngineDelegate> {
 @public
  NSInteger result;
}
@end

@implementation Application
- (void)onInitResult:(NSInteger)answer {
  result = answer;
}
@end

int main(void) {
  @autoreleasepool {
    WYLEngine* engine = [WYLEngine instance];
    Application* application = [[[Application alloc] init] autorelease];
    if ([engine initWithServerUrl:@"http://" accessKey:@"" secretKey:@""
                         delegate:application] != WYL_Error_Invalid_Arg) {
      return 1;
    }
    if ([engine setOption:eo_video_codec_priority value:@"h264"] != WYL_Success) return 2;
    @try {  // Which flags can break.
      [NSException raise:@"Application" format:@"fails"];
    } @catch (NSException* exception) {
      [engine initWithServerUrl:@"http://localhost:1" accessKey:@"a" secretKey:@"b" delegate:application];
    }
    NSDate* end = [NSDate dateWithTimeIntervalSinceNow:30];
    while (application->result == 0 && [end timeIntervalSinceNow] > 0) {
      [[NSRunLoop currentRunLoop] runMode:NSDefaultRunLoopMode beforeDate:[NSDate dateWithTimeIntervalSinceNow:0.1]];
    }
    NSLog(@"%@", [WYLEngine getErrorMessage:application->result]);
    [WYLEngine destory];
    return application->result == WYL_Error_TimeOut ? 0 : 3;
  }
}
