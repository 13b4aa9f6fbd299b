#ifndef WYL_ROOM_APPDATA_H_
#define WYL_ROOM_APPDATA_H_

#include <cstddef>
#include <map>
#include <string>

#include "wyl/wylcommon/module/participantlimit.h"

namespace rtcimp {

/// The application's data of a room: texts by key. Everybody may write all of it.
class AppData {
 public:
  /// Null when there is none.
  const std::string* find(const std::string& key) const;

  void write(const std::string& userId, const std::string& key, const std::string& value);

  /// The same for what was received, and false when it is dropped: the writer has too much. The service has no user id.
  bool receive(const std::string& userId, const std::string& key, const std::string& value);

  void clear();

 private:
  struct Entry {
    std::string writer, value;
  };

  std::map<std::string, Entry> entries_;
  std::map<std::string, size_t> written_;  // In bytes, by writer.
  ParticipantLimit limit_{ParticipantLimit::kAppData}, limitOfService_{ParticipantLimit::kRoomData};
};

}  // namespace rtcimp

#endif  // WYL_ROOM_APPDATA_H_
