// The smallest application of the kit: logs in, joins a room, says something and leaves.

#include <wyl/wyl.h>

#include <cstdio>
#include <future>

using namespace qelv::wyl;

struct Login : IWYLEngine::IListener {
  void onInitResult(int result) override { done.set_value(result); }
  std::promise<int> done;
};

bool isGood(const char* step, int result) {
  std::printf("%s: %d %s\n", step, result, IWYLEngine::getErrorMessage(result).c_str());
  return result == WYL_Success;
}

int main(int count, char** arguments) {
  if (count != 2) return std::puts("Usage: hello <address of the service>"), 1;
  Login login;
  if (!isGood("Address", IWYLEngine::Instance()->init(&login, arguments[1], "demo", "demo-secret"))) return 1;
  if (!isGood("Login", login.done.get_future().get())) return 1;

  std::promise<int> joined;
  IRoom* const room = IRoom::obtain("lobby");
  room->join({.userId = "ann"}, /*password=*/"", [&](const std::string&, int result) { joined.set_value(result); });
  if (!isGood("Join", joined.get_future().get())) return 2;

  isGood("Message", IMChat::getChat(room)->sendPublicMessage("Hello"));
  IWYLEngine::Instance()->release();  // Leaves the room, too.
}
