#ifndef DEMO_SETTINGS_H_
#define DEMO_SETTINGS_H_

#include <QStringList>
#include <string>

/// What the demo is told when it starts.
struct Settings {
  std::string service, accessKey, secretKey, user, name, room, log;
};

/// From the program's arguments, or else from the environment: `wyldemo --help` lists both.
Settings readSettings(const QStringList& arguments);

#endif  // DEMO_SETTINGS_H_
