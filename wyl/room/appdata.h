#ifndef WYL_ROOM_APPDATA_H_
#define WYL_ROOM_APPDATA_H_

#include <cstddef>
#include <map>
#include <string>
#include <vector>

#include "wyl/wylcommon/module/participantlimit.h"

namespace rtcimp {

/// The application's data of a room: texts by key. Everybody may write all of it.
class AppData {
 public:
  /// Null when there is none.
  const std::string* find(const std::string& key) const;

  /// The own user has sent it. The service confirms that by handing it on to him, too.
  void writeOwn(const std::string& userId, const std::string& key, const std::string& value);
  /// The keys of what it has not confirmed, where there was nothing before.
  std::vector<std::string> unconfirmedKeys() const;
  /// Whether it has not confirmed what took the place of this value.
  bool isUnconfirmed(const std::string& key, const std::string& before) const;

  /// The same for what was received, and false when it is dropped: the writer has too much. The service has no user id.
  bool receive(const std::string& userId, const std::string& key, const std::string& value);

  void clear();

 private:
  struct Entry {
    std::string writer, value;
    bool isUnconfirmed = false;
    std::string before{};  // The last value that was not.
  };

  void write(const std::string& key, Entry entry);

  std::map<std::string, Entry> entries_;
  std::map<std::string, size_t> written_;  // In bytes, by writer.
  ParticipantLimit limit_{ParticipantLimit::kAppData}, limitOfService_{ParticipantLimit::kRoomData};
};

}  // namespace rtcimp

#endif  // WYL_ROOM_APPDATA_H_
