#ifndef WYL_ANNOTATION_DRAWNBYTES_H_
#define WYL_ANNOTATION_DRAWNBYTES_H_

#include <atomic>
#include <cstddef>
#include <map>
#include <memory>
#include <string>

namespace rtcimp {

/// How much each of the others has on the boards and the screen here: nobody may fill the memory of everybody.
class DrawnBytes {
 public:
  /// Is given back when it is gone, on any thread.
  using Share = std::shared_ptr<const void>;

  /// Null when it would be too much.
  Share take(const std::string& userId, size_t bytes);

 private:
  std::map<std::string, std::shared_ptr<std::atomic<size_t>>> taken_;  // By user.
};

}  // namespace rtcimp

#endif  // WYL_ANNOTATION_DRAWNBYTES_H_
