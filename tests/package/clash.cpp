// An application with libraries of its own that bear the names of those inside the kit.
#include <wyl/wyl.h>

#include <cstdlib>

#include "room_cmd_2.1.0.pb.h"

namespace Json {

enum ValueType : int;

/// Of another layout than the kit's.
class Value {
 public:
  Value(ValueType) { std::abort(); }
  ~Value() { std::abort(); }
};

}  // namespace Json

/// Makes the compiler write both into the program.
void use(Json::Value value) { (void)value; }

int main() {
  qelv::wyl::IWYLEngine& engine = *qelv::wyl::IWYLEngine::Instance();
  engine.setSystemInfo(R"({"os": "any"})");
  const auto capability = qelv::wyl::eo_camera_capability_default;
  if (engine.setOption(capability, R"({"width": 640, "height": 360})") != WYL_Success) return 1;
  engine.release();
  application::Greeting greeting;
  greeting.set_text("hello");
  return greeting.SerializeAsString().empty();
}
