/*
 * Prints what the kit reports about screens as JSON lines. Callbacks with a whole ScreenWindow go
 * through print(), those with a result code through printResult(), and the rest build their line
 * themselves.
 */
#include "screencallbacks.h"

#include "records.h"

using namespace qelv::wyl;

namespace {

// Selects the ScreenWindow overload of addFields, so the line has the device's fields, the type
// and the main stream's size.
void print(const char* callback, const ScreenWindow& screen) {
  JsonLine line("callback", callback);
  addFields(line, screen);
}

// The result comes first, with its meaning if the kit has one, then the device it belongs to.
void printResult(const char* callback, int result, const std::string& deviceId) {
  JsonLine("callback", callback).addMembersOf(resultOf(result)).add("deviceId", deviceId);
}

}  // namespace

void ScreenCallbacks::onScreenStatusNotify(DeviceStatus status, const std::string& deviceId) {
  JsonLine("callback", "onScreenStatusNotify").add("status", static_cast<int>(status)).add("deviceId", deviceId);
}

void ScreenCallbacks::onScreenDataNotify(int level, const std::string& description, const std::string& deviceId) {
  JsonLine("callback", "onScreenDataNotify")
      .add("level", level)
      .add("description", description)
      .add("deviceId", deviceId);
}

void ScreenCallbacks::onPublishScreenNotify(const ScreenWindow& screen) { print("onPublishScreenNotify", screen); }

void ScreenCallbacks::onUnpublishScreenNotify(const ScreenWindow& screen) { print("onUnpublishScreenNotify", screen); }

// A camera has results of the same names.

void ScreenCallbacks::onSubscribeResult(int result, const std::string& deviceId) {
  // The printed name differs from the method's: "Screen" is put in, so that the output cannot be
  // mistaken for a camera's.
  printResult("onSubscribeScreenResult", result, deviceId);
}

void ScreenCallbacks::onUnsubscribeResult(int result, const std::string& deviceId) {
  printResult("onUnsubscribeScreenResult", result, deviceId);
}

void ScreenCallbacks::onPublishScreenResult(int result, const std::string& deviceId) {
  // This name already says that it is about a screen, so it is printed unchanged.
  printResult("onPublishScreenResult", result, deviceId);
}

void ScreenCallbacks::onUnpublishScreenResult(int result, const std::string& deviceId) {
  printResult("onUnpublishScreenResult", result, deviceId);
}
