#include "pc/jsep_transport_controller.h"

/// The media engine's connection hears of a failed DTLS handshake on the network thread, where it asks a weak pointer
/// to itself. That binds the pointer to this thread, and in builds with checks the connection ends the process when it
/// is destroyed on another, as all are. It would only count the failures: it does not hear of them any more.
///
/// The linker puts `withoutHandshakeErrors` in the place of the constructor, which the engine calls only there.
#define WYL_CONSTRUCTOR                                                                                  \
  "_ZN6webrtc23JsepTransportControllerC1EPN3rtc6ThreadEPN7cricket13PortAllocatorEPNS_32AsyncDnsResolver" \
  "FactoryInterfaceENS0_6ConfigE"

namespace {

using Controller = webrtc::JsepTransportController;
using Resolvers = webrtc::AsyncDnsResolverFactoryInterface;

}  // namespace

// What the constructor takes by value comes as the address of a temporary object.
void construct(Controller* self, rtc::Thread* network, cricket::PortAllocator* ports, Resolvers* resolvers,
               Controller::Config* config) asm("__real_" WYL_CONSTRUCTOR);
void withoutHandshakeErrors(Controller* self, rtc::Thread* network, cricket::PortAllocator* ports, Resolvers* resolvers,
                            Controller::Config* config) asm("__wrap_" WYL_CONSTRUCTOR);

void withoutHandshakeErrors(Controller* self, rtc::Thread* network, cricket::PortAllocator* ports, Resolvers* resolvers,
                            Controller::Config* config) {
  config->on_dtls_handshake_error_ = [](rtc::SSLHandshakeError) {};
  construct(self, network, ports, resolvers, config);
}
