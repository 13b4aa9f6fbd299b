// Every public header, with the oldest standard that applications may use, and something of each kind of symbol.
#include <X11/Xlib.h>  // Its macros must not disturb.

#include <wyl/wyl.h>

#include <cstdio>

namespace {

class Listener : public qelv::wyl::IWYLEngine::IListener {
  void onInitResult(int) override {}
};

}  // namespace

int main() {
  Listener listener;
  if (qelv::wyl::IWYLEngine::Instance()->init(&listener, "http://localhost", "") != WYL_Error_Invalid_Arg) return 1;
  using namespace qelv;  // Both at once, as applications do.
  using namespace qelv::wyl;
  if (WYL_userId_allUser != "userId2allUser") return 1;
  if (rtcbase::RtHttpRequest::Create("application")->start(nullptr) != WYL_Error_Invalid_Arg) return 1;
  qelv::wyl::RoomStats stats;
  stats.reset();
  std::puts(toString(stats).c_str());
  qelv::wyl::IWYLEngine::Instance()->release();
  return 0;
}
