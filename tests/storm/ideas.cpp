// What honest people do. A new step is a function here, and its row in the table at the end.

#include <string>
#include <vector>

#include "tests/storm/person.h"
#include "wyl/icameradevice.h"
#include "wyl/imannotationinternal.h"
#include "wyl/imwhiteboard.h"
#include "wyl/resultcode.h"

namespace wyltest {
namespace {

using qelv::wyl::Camera;
using qelv::wyl::IMAnnotationInternal;
using qelv::wyl::IMAudio;
using qelv::wyl::IMScreen;
using qelv::wyl::IMUserManager;
using qelv::wyl::IMVideo;
using qelv::wyl::IMWhiteboard;
using qelv::wyl::ScreenWindow;
using qelv::wyl::StreamType;
using qelv::wyl::User;
using qelv::wyl::VideoCodec;

std::string randomText(Dice& dice) { return std::string(dice.below(200), static_cast<char>('a' + dice.below(26))); }

std::string anybody(Dice& dice) { return "user" + std::to_string(dice.below(4)); }

// Where one is

void join(Person& self, Dice&) { self.join(); }
void joinAgain(Person& self, Dice&) { self.joinAgain(); }
void leave(Person& self, Dice&) { self.leave(); }
void startAnew(Person& self, Dice& dice) { self.startAnew(dice.upTo(100)); }

void reconnect(Person& self, Dice&) {
  self.call("reConnect", [&] { return self.room()->reConnect(); });
}

// Seen and heard

IMAudio& audio(Person& self) { return *IMAudio::getAudio(self.room()); }
IMVideo& video(Person& self) { return *IMVideo::getVideo(self.room()); }
IMScreen& screen(Person& self) { return *IMScreen::getScreen(self.room()); }

void openMicrophone(Person& self, Dice&) {
  self.expectResult("openMicrophone", [&] { return audio(self).openMicrophone(); });
}

void closeMicrophone(Person& self, Dice&) {
  self.expectResult("closeMicrophone", [&] { return audio(self).closeMicrophone(); });
}

Camera anyOwnCamera(Person& self, Dice& dice) {
  std::vector<Camera> own;
  video(self).getCameraDevice()->getLocalCameras(own);
  return own.empty() ? Camera() : dice.oneOf(own);  // There are none outside.
}

void publishCamera(Person& self, Dice& dice) {
  Camera camera = anyOwnCamera(self, dice);
  if (dice.oneIn(2)) {
    camera.publishedQualities.setStreamOptions(StreamType::main, {320, 240, 10}, VideoCodec::vp9);
  }
  self.expectResult("publishCamera", [&] { return video(self).publishLocalCamera(camera); });
}

void preview(Person& self, Dice& dice) {
  const std::string id = anyOwnCamera(self, dice).id;
  self.call("previewLocalCamera", [&] { return video(self).previewLocalCamera(id, nullptr); });
}

void showFilm(Person& self, Dice&) {
  Camera film;
  film.id = filmOf(self.userId());
  self.expectResult("publishCamera", [&] { return video(self).publishLocalCamera(film, self.film()); });
}

void unpublishCamera(Person& self, Dice& dice) {
  const std::string id = anyOwnCamera(self, dice).id;
  self.expectResult("unpublishCamera", [&] { return video(self).unpublishLocalCamera(id); });
}

void watch(Person& self, Dice& dice) {
  std::vector<Camera> cameras;
  video(self).getPublishedCameras(cameras);
  if (cameras.empty()) return;
  const std::string id = dice.oneOf(cameras).id;
  self.expectResult("watch", [&] { return video(self).subscribe(id); });
}

void lookAway(Person& self, Dice& dice) {
  std::vector<Camera> cameras;
  video(self).getSubscribedCameras(cameras);
  if (cameras.empty()) return;
  const std::string id = dice.oneOf(cameras).id;
  self.expectResult("lookAway", [&] { return video(self).unsubscribe(id); });
}

void muteCamera(Person& self, Dice& dice) {
  const std::string id = anyOwnCamera(self, dice).id;
  self.call("muteLocalCamera", [&] { return video(self).muteLocalCamera(id); });
}

void unmuteCamera(Person& self, Dice& dice) {
  const std::string id = anyOwnCamera(self, dice).id;
  self.call("unmuteLocalCamera", [&] { return video(self).unmuteLocalCamera(id); });
}

void shareScreen(Person& self, Dice&) {
  self.expectResult("shareScreen", [&] {
    std::vector<ScreenWindow> own;
    screen(self).getScreenWindows(own);
    return own.empty() ? WYL_Error_Not_Found : screen(self).publishScreen(own.front());
  });
}

void unshareScreen(Person& self, Dice&) {
  self.expectResult("unshareScreen", [&] { return screen(self).unpublishScreen(); });
}

void watchScreen(Person& self, Dice& dice) {
  std::vector<ScreenWindow> screens;
  screen(self).getPublishedScreens(screens);
  if (screens.empty()) return;
  const std::string id = dice.oneOf(screens).id;
  self.expectResult("watchScreen", [&] { return screen(self).subscribe(id); });
}

void lookAwayFromScreen(Person& self, Dice& dice) {
  std::vector<ScreenWindow> screens;
  screen(self).getSubscribedScreens(screens);
  if (screens.empty()) return;
  const std::string id = dice.oneOf(screens).id;
  self.expectResult("lookAwayFromScreen", [&] { return screen(self).unsubscribe(id); });
}

void mute(Person& self, Dice&) {
  self.call("muteMicrophone", [&] { return audio(self).muteMicrophone(); });
}

void unmute(Person& self, Dice&) {
  self.call("unmuteMicrophone", [&] { return audio(self).unmuteMicrophone(); });
}

/// One or everybody, for a while.
void stopListening(Person& self, Dice& dice) {
  const std::string user = anybody(dice);
  dice.oneIn(4) ? self.call("muteSpeaker", [&] { return audio(self).muteSpeaker(); })
                : self.call("muteAudio", [&] { return audio(self).muteAudio(user); });
}

void listenAgain(Person& self, Dice& dice) {
  const std::string user = anybody(dice);
  dice.oneIn(2) ? self.call("unmuteSpeaker", [&] { return audio(self).unmuteSpeaker(); })
                : self.call("unmuteAudio", [&] { return audio(self).unmuteAudio(user); });
}

void switchCamera(Person& self, Dice& dice) {
  const std::string from = anyOwnCamera(self, dice).id, to = anyOwnCamera(self, dice).id;
  for (const std::string& fed : {ownCameraOf(self.userId()), filmOf(self.userId())}) {
    if (from == fed || to == fed) return;  // Others go by the picture.
  }
  self.call("switchLocalCamera", [&] { return video(self).switchLocalCamera(from, to); });
}

// Said

void speak(Person& self, Dice& dice) { self.say(randomText(dice)); }

void whisper(Person& self, Dice& dice) {
  const std::string text = self.unique(randomText(dice));
  self.call("sendPrivateData", [&] {
    return self.room()->sendPrivateData(text.data(), static_cast<uint32_t>(text.size()), anybody(dice));
  });
}

void rename(Person& self, Dice& dice) {
  self.call("updateUserName", [&] {
    return IMUserManager::getUserManager(self.room())->updateUserName(self.userId(), "x" + randomText(dice));
  });
}

void changeData(Person& self, Dice& dice) {
  self.call("updateAppData",
            [&] { return self.room()->updateAppData("key" + std::to_string(dice.below(5)), randomText(dice)); });
}

void lookAround(Person& self, Dice&) {
  self.call("getParticipants", [&] {
    uint32_t count = 100;
    std::vector<User> users;
    return IMUserManager::getUserManager(self.room())->getParticipants(0, count, users);
  });
}

void dawdle(Person& self, Dice&) { self.dawdle(std::chrono::seconds(10)); }

// Done to others

void remove(Person& self, Dice& dice) {
  self.call("kickoutUser", [&] { return self.room()->kickoutUser(808, anybody(dice)); });
}

void openAnothersMicrophone(Person& self, Dice& dice) {
  self.call("remotecmdOpenMicrophone", [&] { return audio(self).remotecmdOpenMicrophone(anybody(dice)); });
}

void closeAnothersMicrophone(Person& self, Dice& dice) {
  self.call("remotecmdCloseMicrophone", [&] { return audio(self).remotecmdCloseMicrophone(anybody(dice)); });
}

// Drawn

IMAnnotationInternal& pen(Person& self) { return *IMAnnotationInternal::getAnnotationInternal(self.room()); }

void makeBoard(Person& self, Dice&) { self.makeBoard(); }

std::string anyBoard(Person& self, Dice& dice) {
  std::vector<qelv::wyl::Whiteboard> boards;
  IMWhiteboard::getWhiteboard(self.room())->getBoardList(boards);
  return boards.empty() ? "none" : dice.oneOf(boards).boardId;
}

void draw(Person& self, Dice& dice) { self.draw(anyBoard(self, dice), dice.below(800)); }

void erase(Person& self, Dice& dice) {
  const std::string board = anyBoard(self, dice);
  std::vector<std::string> drawn;
  pen(self).getAnnotationList(board, drawn);
  if (drawn.empty()) return;
  self.call("removeAnnotationObj",
            [&] { return pen(self).removeAnnotationObj(board, annotationIdOf(dice.oneOf(drawn))); });
}

void undo(Person& self, Dice& dice) {
  self.call("undo", [&] { return pen(self).undo(anyBoard(self, dice)); });
}

void redo(Person& self, Dice& dice) {
  self.call("redo", [&] { return pen(self).redo(anyBoard(self, dice)); });
}

void wipe(Person& self, Dice& dice) {
  self.call("clear", [&] { return pen(self).clear(anyBoard(self, dice)); });
}

/// For what changes where somebody is, or has a result.
template <void (*idea)(Person& self, Dice& dice)>
void alone(Person& self, Dice& dice) {
  if (const auto turn = self.turn()) idea(self, dice);
}

}  // namespace

const Ideas<Person> kPersonIdeas = {
    {"join", alone<join>, 40},
    {"joinAgain", alone<joinAgain>, 10},
    {"reconnect", alone<reconnect>, 5},
    {"leave", alone<leave>, 5},
    {"startAnew", alone<startAnew>, 5},
    {"openMicrophone", alone<openMicrophone>, 20},
    {"closeMicrophone", alone<closeMicrophone>, 10},
    {"publishCamera", alone<publishCamera>, 20},
    {"unpublishCamera", alone<unpublishCamera>, 10},
    {"preview", alone<preview>, 10},
    {"showFilm", alone<showFilm>, 5},
    {"watch", alone<watch>, 30},
    {"lookAway", alone<lookAway>, 10},
    {"shareScreen", alone<shareScreen>, 10},
    {"unshareScreen", alone<unshareScreen>, 5},
    {"watchScreen", alone<watchScreen>, 15},
    {"lookAwayFromScreen", alone<lookAwayFromScreen>, 5},

    {"speak", speak, 100},
    {"whisper", whisper, 100},
    {"rename", rename, 100},
    {"changeData", changeData, 100},
    {"lookAround", lookAround, 100},
    {"dawdle", dawdle, 1},
    {"remove", remove, 25},
    {"mute", mute, 100},
    {"unmute", unmute, 100},
    {"stopListening", stopListening, 50},
    {"listenAgain", listenAgain, 50},
    {"muteCamera", muteCamera, 50},
    {"unmuteCamera", unmuteCamera, 25},
    {"switchCamera", switchCamera, 50},
    {"openAnothersMicrophone", openAnothersMicrophone, 50},
    {"closeAnothersMicrophone", closeAnothersMicrophone, 50},

    {"makeBoard", makeBoard, 25},
    {"draw", draw, 200},
    {"erase", erase, 75},
    {"undo", undo, 75},
    {"redo", redo, 50},
    {"wipe", wipe, 25},
};

}  // namespace wyltest
