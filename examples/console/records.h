#ifndef EXAMPLES_CONSOLE_RECORDS_H_
#define EXAMPLES_CONSOLE_RECORDS_H_

#include <string>
#include <type_traits>
#include <vector>

#include "jsonline.h"
#include "wyl/device.h"
#include "wyl/imaudio.h"
#include "wyl/imchat.h"
#include "wyl/imwhiteboard.h"
#include "wyl/roominfo.h"
#include "wyl/stats.h"
#include "wyl/user.h"

// The kit's records as members of a JSON object.
JsonObject& addFields(JsonObject& object, const qelv::wyl::User& user);
JsonObject& addFields(JsonObject& object, const qelv::wyl::Message& message);
JsonObject& addFields(JsonObject& object, const qelv::wyl::RoomInfo& room);
JsonObject& addFields(JsonObject& object, const qelv::wyl::Device& device);
JsonObject& addFields(JsonObject& object, const qelv::wyl::Camera& camera);
JsonObject& addFields(JsonObject& object, const qelv::wyl::ScreenWindow& screen);
JsonObject& addFields(JsonObject& object, const qelv::wyl::CameraCapability& capability);
JsonObject& addFields(JsonObject& object, const qelv::wyl::AudioInfo::Stream& stream);
JsonObject& addFields(JsonObject& object, const qelv::wyl::Whiteboard& board);
JsonObject& addFields(JsonObject& object, const std::string& userId);

/// A result, with what it means when it is no success.
JsonObject resultOf(int result);

template <typename Record>
std::vector<JsonObject> objectsOf(const std::vector<Record>& records) {
  std::vector<JsonObject> objects(records.size());
  for (size_t i = 0; i < records.size(); ++i) addFields(objects[i], records[i]);
  return objects;
}

/// What a call returned that fills a list.
template <typename Record>
JsonObject page(int result, uint32_t count, std::string_view name, const std::vector<Record>& records) {
  return resultOf(result).add("count", count).add(name, objectsOf(records));
}

/// What a call of the module returned that adds to a list.
template <typename Module, typename Record>
JsonObject list(Module& module, int (Module::*call)(std::vector<Record>&), std::string_view name) {
  std::vector<Record> records;
  const int result = (module.*call)(records);
  return resultOf(result).add(name, objectsOf(records));
}

/// Prints that the rest of what is written to a file gets lost.
void printCut(const std::string& path);

/// Prints what a call of the kit returned.
template <typename Result>
void printCall(std::string_view name, const Result& result) {
  JsonLine line("call", name);
  if constexpr (std::is_same_v<JsonObject, Result>) {
    line.addMembersOf(result);
  } else if constexpr (std::is_same_v<int, Result>) {
    line.addMembersOf(resultOf(result));
  } else if constexpr (std::is_base_of_v<qelv::wyl::NetworkStats, Result>) {
    line.add("result", toString(result));
  } else if constexpr (std::is_enum_v<Result>) {
    line.add("result", static_cast<int>(result));
  } else if constexpr (!std::is_same_v<std::string, Result> && requires { addFields(line, result); }) {
    addFields(line, result);
  } else {
    line.add("result", result);
  }
}

#endif  // EXAMPLES_CONSOLE_RECORDS_H_
