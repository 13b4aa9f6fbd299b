#ifndef EXAMPLES_CONSOLE_RECORDS_H_
#define EXAMPLES_CONSOLE_RECORDS_H_

#include <type_traits>
#include <vector>

#include "jsonline.h"
#include "wyl/imchat.h"
#include "wyl/roominfo.h"
#include "wyl/stats.h"
#include "wyl/user.h"

// The kit's records as members of a JSON object.
JsonObject& addFields(JsonObject& object, const qelv::wyl::User& user);
JsonObject& addFields(JsonObject& object, const qelv::wyl::Message& message);
JsonObject& addFields(JsonObject& object, const qelv::wyl::RoomInfo& room);

/// What a call returned that fills a list.
template <typename Record>
JsonObject page(int result, uint32_t count, std::string_view name, const std::vector<Record>& records) {
  std::vector<JsonObject> objects(records.size());
  for (size_t i = 0; i < records.size(); ++i) addFields(objects[i], records[i]);
  return JsonObject().add("result", result).add("count", count).add(name, objects);
}

/// Prints what a call of the kit returned.
template <typename Result>
void printCall(std::string_view name, const Result& result) {
  JsonLine line("call", name);
  if constexpr (std::is_same_v<JsonObject, Result>) {
    line.addMembersOf(result);
  } else if constexpr (std::is_base_of_v<qelv::wyl::NetworkStats, Result>) {
    line.add("result", toString(result));
  } else if constexpr (std::is_enum_v<Result>) {
    line.add("result", static_cast<int>(result));
  } else if constexpr (requires { addFields(line, result); }) {
    addFields(line, result);
  } else {
    line.add("result", result);
  }
}

#endif  // EXAMPLES_CONSOLE_RECORDS_H_
