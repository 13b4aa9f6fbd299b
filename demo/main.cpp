// A window that holds a call: initialise the engine, join a room, show yourself, speak, leave.

#include <QApplication>
#include <QLocale>
#include <QTranslator>

#include "settings.h"
#include "widget.h"

namespace {

/// The first of the user's languages that there is.
void translate(QTranslator& translator) {
  for (const QString& language : QLocale::system().uiLanguages()) {
    if (!translator.load(":/i18n/wyldemo_" + QLocale(language).name())) continue;
    QApplication::installTranslator(&translator);
    return;
  }
}

}  // namespace

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "xcb");               // Videos are in X windows, on Wayland, too.
  const QStringList arguments(argv, argv + argc);  // Qt takes away "--name".
  QApplication application(argc, argv);
  const Settings settings = readSettings(arguments);
  QTranslator translator;
  translate(translator);
  Widget window(settings);
  window.show();
  return QApplication::exec();
}
