#include <string>
#include <vector>

#include "roomcalls.h"
#include "wyl/imscreen.h"
#include "wyl/imusermanager.h"
#include "wyl/imvideo.h"

using namespace qelv::wyl;

namespace {

void print(const std::string& who, const std::string& what, const MediaStats& stats) {
  if (stats.media_type.empty()) return;  // Nothing flows.
  JsonLine line("stats", who);
  line.add(stats.media_type, what).add("codec", stats.codec_name);
  if (stats.media_type == "video") {
    line.add("size", std::to_string(stats.frame_width) + "x" + std::to_string(stats.frame_height));
    line.add("fps", stats.frame_rate);
  }
  line.add("received", stats.bps_received).add("sent", stats.bps_sent).add("lost", stats.lostpercent);
  line.add("rtt", stats.rtt);
}

template <typename Device>
void printVideos(IRoom& room, IModule& module, const std::vector<Device>& devices) {
  for (const Device& device : devices) {
    for (const StreamType stream : {StreamType::main, StreamType::assist1, StreamType::assist2}) {
      print(module.getOwnerId(device.id), device.id, room.getMediaStats(device.id, stream));
    }
  }
}

/// Bits a second, percent of the packets, and milliseconds.
void printStats(IRoom& room) {
  IMUserManager& users = *IMUserManager::getUserManager(&room);
  std::vector<User> people = {users.getSelfUser()};
  uint32_t count = users.getParticipantsCount();
  users.getParticipants(0, count, people);
  for (const User& user : people) print(user.userId, "microphone", room.getMediaStats(user.userId));

  IMVideo& video = *IMVideo::getVideo(&room);
  std::vector<Camera> cameras;
  video.getPublishedCameras(cameras);
  printVideos(room, video, cameras);
  IMScreen& screen = *IMScreen::getScreen(&room);
  std::vector<ScreenWindow> screens;
  screen.getPublishedScreens(screens);
  printVideos(room, screen, screens);

  const RoomStats all = room.getRoomStats();
  JsonLine("stats", "all")
      .add("address", all.remote_address)
      .add("received", all.bps_received)
      .add("sent", all.bps_sent)
      .add("lost", all.lostpercent)
      .add("rtt", all.rtt);
}

}  // namespace

void RoomCalls::addStatsCalls() {
  console_.add("stats [1|0]", "how each stream is, now or every second (1), until 0", [this](const auto& words) {
    IRoom* const current = room();
    if (!current) return printCall("stats", false);
    if (words[0].empty()) return printStats(*current);
    if (number(words[0]) == 0) return console_.everySecond(nullptr);
    console_.everySecond([this] {
      if (IRoom* const today = room()) printStats(*today);
    });
  });
}
