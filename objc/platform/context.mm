#import "objc/platform/context.h"

#import <AppKit/NSOpenGL.h>

namespace platform {

CurrentContext::CurrentContext(NSOpenGLContext* context) : context_(context) { [context_ makeCurrentContext]; }

CurrentContext::~CurrentContext() { [NSOpenGLContext clearCurrentContext]; }

void CurrentContext::flush() const { [context_ flushBuffer]; }

}  // namespace platform
