#import "objc/room/renderers.h"

#include "wyl/ivideorender.h"
#include "wyl/resultcode.h"

namespace wylimp {
namespace {

qelv::wyl::IVideoRender* renderOf(WYLVideoRendererAdapter* adapter) {
  return static_cast<qelv::wyl::IVideoRender*>(adapter.nativeVideoRenderer);
}

}  // namespace

NSInteger attachRenderer(WYLRenderAdapters* adapters, NSString* deviceId, id<WYLVideoRenderer> renderer, BOOL isScreen,
                         const RenderCall& attach) {
  if (!renderer) return attach(nullptr);
  const NSUInteger before = [adapters.adapters count];
  WYLVideoRendererAdapter* const adapter = [adapters addRenderWithDeviceId:deviceId render:renderer isScreen:isScreen];
  if (!adapter) return -1;
  [renderer setVideoId:deviceId];  // Before the first picture.
  const int result = attach(renderOf(adapter));
  if (result != WYL_Success && [adapters.adapters count] > before) {
    [adapters removeRenderWithRender:renderer];
    [renderer setVideoId:nil];
  }
  return result;
}

NSInteger detachRenderers(WYLRenderAdapters* adapters, NSString* deviceId, const RenderCall& detach) {
  NSArray* const all = [adapters getAdapterWithDeviceId:deviceId];
  if (!all) return WYL_Error_Not_Found;
  int result = WYL_Success;
  for (WYLVideoRendererAdapter* const adapter in all) {
    if (const int failure = detach(renderOf(adapter))) result = failure;
  }
  [adapters removeRenderWithDeviceId:deviceId];
  return result;
}

NSInteger detachRenderer(WYLRenderAdapters* adapters, id<WYLVideoRenderer> renderer, const RenderCall& detach) {
  WYLVideoRendererAdapter* const adapter = [adapters removeRenderWithRender:renderer];
  const int result = adapter ? detach(renderOf(adapter)) : WYL_Error_Not_Found;
  [renderer setVideoId:nil];
  [renderer fillBlack];
  return result;
}

}  // namespace wylimp
