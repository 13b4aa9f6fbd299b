#ifndef EXAMPLES_CONSOLE_ENGINECALLS_H_
#define EXAMPLES_CONSOLE_ENGINECALLS_H_

#include <string>

#include "console.h"
#include "wyl/iwylengine.h"

/// The engine's calls as commands, and its callbacks as lines.
class EngineCalls : public qelv::wyl::IWYLEngine::IListener {
 public:
  struct Service {
    std::string url, accessKey, secretKey;
  };

  EngineCalls(Console& console, Service service);
  ~EngineCalls() override;

  void onInitResult(int result) override;

 private:
  const Service service_;
};

#endif  // EXAMPLES_CONSOLE_ENGINECALLS_H_
