#ifndef OBJC_ROOM_RENDERERS_H_
#define OBJC_ROOM_RENDERERS_H_

#include <functional>

#import "wyl/objc/wylrenderadapters.h"

namespace qelv::wyl {
class IVideoRender;
}  // namespace qelv::wyl

namespace wylimp {

/// A call of the kit that takes a render, or lets go of it.
using RenderCall = std::function<int(qelv::wyl::IVideoRender*)>;

// How cameras and screens show their videos. A renderer is known by the id that the application has given with it. They
// answer what the call does.

/// Shows nothing anew when the kit refuses. Without a renderer, the call gets no render.
NSInteger attachRenderer(WYLRenderAdapters* adapters, NSString* deviceId, id<WYLVideoRenderer> renderer, BOOL isScreen,
                         const RenderCall& attach);

/// 1011 when nothing shows this device.
NSInteger detachRenderers(WYLRenderAdapters* adapters, NSString* deviceId, const RenderCall& detach);
/// 1011 when it shows nothing.
NSInteger detachRenderer(WYLRenderAdapters* adapters, id<WYLVideoRenderer> renderer, const RenderCall& detach);

}  // namespace wylimp

#endif  // OBJC_ROOM_RENDERERS_H_
