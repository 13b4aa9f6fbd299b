/*
 * Reads the settings with the help of one table, which both declares the options and says where
 * their values go. A setting comes from the argument, or else from the environment, or else from
 * the table's standard value. A new setting needs a member and a row here.
 */
#include "settings.h"

#include <QCommandLineParser>

Settings readSettings(const QStringList& arguments) {
  struct Entry {
    std::string Settings::*member;
    const char *option, *variable, *value, *standard, *help;
  };
  const Entry entries[] = {
      {&Settings::service, "service", "WYL_SERVICE", "URL", "http://127.0.0.1:9000", "the service's address"},
      {&Settings::accessKey, "access-key", "WYL_ACCESS_KEY", "KEY", "demo", "the application's access key"},
      {&Settings::secretKey, "secret-key", "WYL_SECRET_KEY", "KEY", "demo-secret", "its secret key"},
      {&Settings::user, "user", "WYL_USER", "ID", "wyldemoid", "who you are: the second of an id removes the first"},
      {&Settings::name, "name", "WYL_NAME", "NAME", "guest", "how the others see you"},
      {&Settings::room, "room", "WYL_ROOM", "ID", "12345678980", "the room to join"},
      {&Settings::log, "log", "WYL_LOG", "FILE", "mclient.log", "where the kit logs what it does"},
  };

  QCommandLineParser parser;
  parser.setApplicationDescription("A call in a window.");
  parser.addHelpOption();
  for (const Entry& entry : entries) {
    const QString help = QStringLiteral("%1 (or %2 in the environment)").arg(entry.help, entry.variable);
    // The environment becomes the option's default. With WYL_ROOM=42, "--room 7" gives 7 and no
    // option gives 42. A variable that is set but empty counts as set.
    parser.addOption({entry.option, help, entry.value, qEnvironmentVariable(entry.variable, entry.standard)});
  }
  // Ends the program itself after --help or an unknown option.
  parser.process(arguments);
  Settings settings;
  for (const Entry& entry : entries) settings.*entry.member = parser.value(entry.option).toStdString();
  return settings;
}
