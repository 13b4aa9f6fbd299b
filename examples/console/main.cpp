// The smallest application of the kit: reads one command a line, prints one JSON object a line.

#include <getopt.h>

#include <iostream>
#include <string>

#include "console.h"
#include "enginecalls.h"
#include "jsonline.h"
#include "roomcalls.h"

namespace {

constexpr char kUsage[] =
    "usage: wylconsole --service URL --user ID [--name NAME] [--access-key KEY] [--secret-key KEY] [--log FILE]\n"
    "The keys are those of wylservice, unless there are others.\n"
    "Type help for the commands.\n";

struct Options {
  std::string service, accessKey = "demo", secretKey = "demo-secret", user, name, log;
};

bool parse(int argc, char** argv, Options& options) {
  // The position here is the last number of the option's entry in `names`: --user has 3 and so
  // fills `values[3]`. Both lists have to change together.
  std::string* const values[] = {&options.service, &options.accessKey, &options.secretKey,
                                 &options.user,    &options.name,      &options.log};
  const option names[] = {{"service", required_argument, nullptr, 0},
                          {"access-key", required_argument, nullptr, 1},
                          {"secret-key", required_argument, nullptr, 2},
                          {"user", required_argument, nullptr, 3},
                          {"name", required_argument, nullptr, 4},
                          {"log", required_argument, nullptr, 5},
                          {nullptr, 0, nullptr, 0}};
  for (int found; (found = getopt_long(argc, argv, "", names, nullptr)) != -1;) {
    // Returned for an unknown option or a missing value. As a character code it is 63, far from
    // the positions 0 to 5.
    if (found == '?') return false;
    *values[found] = optarg;
  }
  // Words left over after the options are refused. Of the options, only the service and the user
  // must be given; the keys have defaults, and name and log may stay empty.
  return optind == argc && !options.service.empty() && !options.user.empty();
}

}  // namespace

int main(int argc, char** argv) {
  Options options;
  if (!parse(argc, argv, options)) {
    std::cerr << kUsage;
    return 2;
  }
  // Comes before the first call to the engine, so that whatever a library prints cannot mix with
  // the JSON lines.
  JsonLine::ownStandardOutput();
  if (!options.log.empty()) qelv::wyl::IWYLEngine::setLogParams("info", options.log);

  Console console;
  // Locals are destroyed in reverse: first the rooms, then this, which releases the engine, and
  // last the console whose commands point to both.
  EngineCalls engine(console, {options.service, options.accessKey, options.secretKey});
  RoomCalls rooms(console, {.userId = options.user, .userName = options.name});
  console.run(std::cin);
  return 0;
}
