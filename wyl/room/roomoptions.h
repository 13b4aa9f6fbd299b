#ifndef WYL_ROOM_ROOMOPTIONS_H_
#define WYL_ROOM_ROOMOPTIONS_H_

#include <map>
#include <set>
#include <string>

#include "wyl/roomoption.h"
#include "wyl/wylcommon/options/optiontext.h"

namespace rtcimp {

/// The options of a room.
class RoomOptions {
 public:
  int setOption(int option, const void* value);
  int setOption(int option, const std::string& text);
  int getOption(int option, void* value) const;
  std::string getOption(int option) const;

  /// Whether the application has set it.
  bool isSet(qelv::wyl::RoomOption option) const { return set_.count(option) != 0; }

  const OptionValue& value(qelv::wyl::RoomOption option) const { return options_.at(option).type; }
  template <typename Value>
  Value get(qelv::wyl::RoomOption option) const {
    return std::get<Value>(options_.at(option).type);
  }

 private:
  static int canonical(int option) { return option == 1 ? qelv::wyl::ro_drop_received_media : option; }

  std::set<int> set_;
  std::map<int, OptionForm> options_ = firstValues();  // Each form holds its option's value.
  static std::map<int, OptionForm> firstValues();
};

}  // namespace rtcimp

#endif  // WYL_ROOM_ROOMOPTIONS_H_
