#include "enginecalls.h"

#include <utility>

#include "jsonline.h"

using qelv::wyl::IWYLEngine;

EngineCalls::EngineCalls(Console& console, std::string serviceUrl) : serviceUrl_(std::move(serviceUrl)) {
  console.add("version", "the kit's version",
              [](const Console::Arguments&) { JsonLine("call", "version").add("result", IWYLEngine::getVersion()); });
  console.add("log LEVEL [FILE]", "logs from verbose, info, warning or error on to a file",
              [](const Console::Arguments& arguments) {
                JsonLine("call", "log").add("result", IWYLEngine::setLogParams(arguments[0], arguments[1]));
              });
  console.add("initWithToken TOKEN", "starts the engine with a token of the service",
              [this](const Console::Arguments& arguments) {
                const int result = IWYLEngine::Instance()->init(this, serviceUrl_, arguments[0]);
                JsonLine("call", "initWithToken").add("result", result);
              });
  console.add("isWorking", "whether the engine is logged in", [](const Console::Arguments&) {
    JsonLine("call", "isWorking").add("result", IWYLEngine::Instance()->isWorking());
  });
  console.add("uninit", "shuts the engine down; it can be started again", [](const Console::Arguments&) {
    JsonLine("call", "uninit").add("result", IWYLEngine::Instance()->uninit());
  });
}

EngineCalls::~EngineCalls() { IWYLEngine::Instance()->release(); }

void EngineCalls::onInitResult(int result) { JsonLine("callback", "onInitResult").add("result", result); }
