#include "enginecalls.h"

#include <cstdlib>
#include <utility>

#include "records.h"

using qelv::wyl::EngineOption;
using qelv::wyl::IWYLEngine;

namespace {

EngineOption optionOf(const std::string& number) { return static_cast<EngineOption>(std::atoi(number.c_str())); }

}  // namespace

EngineCalls::EngineCalls(Console& console, Service service) : service_(std::move(service)) {
  console.add("version", "the kit's version",
              [](const Console::Arguments&) { printCall("version", IWYLEngine::getVersion()); });
  console.add("log LEVEL [FILE]", "logs from verbose, info, warning or error on to a file",
              [](const Console::Arguments& arguments) {
                printCall("log", IWYLEngine::setLogParams(arguments[0], arguments[1]));
              });
  console.add("init", "logs in with the keys of the command line", [this](const Console::Arguments&) {
    const int result = IWYLEngine::Instance()->init(this, service_.url, service_.accessKey, service_.secretKey);
    printCall("init", result);
  });
  console.add("initWithToken TOKEN", "takes a token of the service", [this](const Console::Arguments& arguments) {
    const int result = IWYLEngine::Instance()->init(this, service_.url, arguments[0]);
    printCall("initWithToken", result);
  });
  console.add("isWorking", "whether the engine is logged in",
              [](const Console::Arguments&) { printCall("isWorking", IWYLEngine::Instance()->isWorking()); });
  console.add("setOption NUMBER TEXT", "sets an engine option; engineoption.h has the numbers",
              [](const Console::Arguments& arguments) {
                const int result = IWYLEngine::Instance()->setOption(optionOf(arguments[0]), arguments[1]);
                printCall("setOption", result);
              });
  console.add("getOption NUMBER", "reads an engine option", [](const Console::Arguments& arguments) {
    printCall("getOption", IWYLEngine::Instance()->getOption(optionOf(arguments[0])));
  });
  console.add("uninit", "shuts the engine down; it can be started again",
              [](const Console::Arguments&) { printCall("uninit", IWYLEngine::Instance()->uninit()); });
}

EngineCalls::~EngineCalls() { IWYLEngine::Instance()->release(); }

void EngineCalls::onInitResult(int result) { JsonLine("callback", "onInitResult").add("result", result); }
