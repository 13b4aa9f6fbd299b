#ifndef WYL_ANNOTATION_DRAWNBYTES_H_
#define WYL_ANNOTATION_DRAWNBYTES_H_

#include <atomic>
#include <cstddef>
#include <map>
#include <memory>
#include <string>
#include <utility>

#include "wyl/wylcommon/module/participantlimit.h"

namespace rtcimp {

/// How much each user has on the boards and the screen here: nobody may fill the memory of everybody. All count alike,
/// the own user included, so that what he draws is there for all or for none.
class DrawnBytes {
 public:
  /// The owner of a board may bring back as much of others as he may draw himself.
  enum class By { drawer, owner };

  /// Is given back when it is gone, on any thread.
  using Share = std::shared_ptr<const void>;

  /// For an object with a message of that size. Null when it would be too much.
  Share take(const std::string& userId, By by, size_t bytes);

 private:
  std::map<std::pair<std::string, By>, std::shared_ptr<std::atomic<size_t>>> taken_;
  ParticipantLimit limit_{ParticipantLimit::kDrawn};
};

}  // namespace rtcimp

#endif  // WYL_ANNOTATION_DRAWNBYTES_H_
