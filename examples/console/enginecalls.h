#ifndef EXAMPLES_CONSOLE_ENGINECALLS_H_
#define EXAMPLES_CONSOLE_ENGINECALLS_H_

#include <string>

#include "console.h"
#include "wyl/iwylengine.h"

/// The engine's calls as commands, and its callbacks as lines.
class EngineCalls : public qelv::wyl::IWYLEngine::IListener {
 public:
  EngineCalls(Console& console, std::string serviceUrl);
  ~EngineCalls() override;

  void onInitResult(int result) override;

 private:
  const std::string serviceUrl_;
};

#endif  // EXAMPLES_CONSOLE_ENGINECALLS_H_
