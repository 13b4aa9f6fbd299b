/*
 * Adds the commands for sharing the own screens and for watching those of others. Own screens may
 * be given by id or name, which ownScreen() looks up in the kit's current list; screens of others
 * are given by device id and passed on unchanged. Pictures are shown through `views_`, which opens
 * a view by device id for previews and attached screens alike.
 */
#include <algorithm>
#include <vector>

#include "roomcalls.h"
#include "wyl/imscreen.h"

using namespace qelv::wyl;
using Arguments = Console::Arguments;

namespace {

/// The own screen or window with that id or name; without one, the whole screen.
ScreenWindow ownScreen(IMScreen& module, const std::string& idOrName) {
  std::vector<ScreenWindow> screens;
  // The result is not looked at: if the call fails and the list stays empty, the search below
  // finds nothing.
  module.getScreenWindows(screens);
  // The first match wins. Without an id or name the very first entry matches, so the order of the
  // kit's list decides; of two windows with the same name the earlier one is taken.
  const auto found = std::ranges::find_if(screens, [&](const ScreenWindow& screen) {
    return idOrName.empty() || screen.id == idOrName || screen.name == idOrName;
  });
  // No match gives a default ScreenWindow. The commands pass it on all the same, so it is the
  // kit's answer to it that gets printed.
  return found == screens.end() ? ScreenWindow() : *found;
}

}  // namespace

void RoomCalls::addScreenCalls() {
  const auto ofScreens = [this](const char* usage, const char* help, auto call) {
    add(usage, help, &IMScreen::getScreen, call);
  };
  // list() calls the given member function with an empty vector and prints what it was filled
  // with, after the result.
  ofScreens("getScreenWindows", "the own screens and windows",
            [](IMScreen& s, const Arguments&) { return list(s, &IMScreen::getScreenWindows, "screens"); });
  ofScreens("previewScreen [DEVICE|NAME]", "shows an own screen or window here",
            [this](IMScreen& s, const Arguments& a) {
              const ScreenWindow screen = ownScreen(s, a[0]);
              // The view is opened by the id that was found, not by the typed word, which may be a
              // name or missing.
              return s.previewScreen(screen, views_.open(screen.id));
            });
  ofScreens("unpreviewScreen", "ends that", [](IMScreen& s, const Arguments&) { return s.unpreviewScreen(); });
  ofScreens("publishScreen [DEVICE|NAME]", "shows it to the others",
            [](IMScreen& s, const Arguments& a) { return s.publishScreen(ownScreen(s, a[0])); });
  ofScreens("unpublishScreen", "ends that", [](IMScreen& s, const Arguments&) { return s.unpublishScreen(); });
  // The kit wants just the id here, so a name is first resolved to its screen.
  ofScreens("swithToScreen DEVICE|NAME", "goes on with another one",
            [](IMScreen& s, const Arguments& a) { return s.swithToScreen(ownScreen(s, a[0]).id); });
  ofScreens("updateScreenData DEVICE LEVEL TEXT", "tells everybody data about a screen",
            [](IMScreen& s, const Arguments& a) { return s.updateScreenData(a[0], number(a[1]), a[2]); });
  ofScreens("setScreenKeepAliveTime MS", "how long the service keeps screens without us",
            [](IMScreen& s, const Arguments& a) {
              s.setPublishKeepAliveTime(number(a[0]));
              // printCall() needs a value to print. This 0 stands for no answer of the kit; it
              // just tells that the setter was called.
              return 0;
            });

  // ownScreen() would not help here, as it searches the own screens; so a name is not accepted.
  ofScreens("subscribeScreen DEVICE", "receives a screen of somebody else",
            [](IMScreen& s, const Arguments& a) { return s.subscribe(a[0]); });
  ofScreens("unsubscribeScreen DEVICE", "ends that",
            [](IMScreen& s, const Arguments& a) { return s.unsubscribe(a[0]); });
  ofScreens("getPublishedScreens", "those that can be watched",
            [](IMScreen& s, const Arguments&) { return list(s, &IMScreen::getPublishedScreens, "screens"); });
  ofScreens("getSubscribedScreens", "those that are received",
            [](IMScreen& s, const Arguments&) { return list(s, &IMScreen::getSubscribedScreens, "screens"); });
  ofScreens("isScreenSubscribed DEVICE", "whether this one is",
            [](IMScreen& s, const Arguments& a) { return s.isScreenSubscribed(a[0]); });
  ofScreens("isDesktopScreen DEVICE", "whether it is more than a window",
            [](IMScreen& s, const Arguments& a) { return s.isDesktopScreen(a[0]); });
  // The same id names the screen to the kit and the view to `views_`, so both belong together.
  ofScreens("attachScreenRender DEVICE", "tells once a second what is seen of a screen",
            [this](IMScreen& s, const Arguments& a) { return s.attachRender(a[0], views_.open(a[0])); });
  ofScreens("detachScreenRender DEVICE", "ends that",
            [](IMScreen& s, const Arguments& a) { return s.detachRender(a[0]); });
}
