#ifndef WYL_WYLCOMMON_MODULE_PARTICIPANTLIMIT_H_
#define WYL_WYLCOMMON_MODULE_PARTICIPANTLIMIT_H_

#include <cstddef>
#include <set>
#include <string>

namespace rtcimp {

/// How much of something one participant may have in a room. It is far more than anybody needs: it keeps who floods the
/// room from stopping everybody else's kit. What is too much is dropped.
class ParticipantLimit {
 public:
  struct Kind {
    const char* what;
    size_t most;
  };
  static constexpr Kind kDevices = {"devices", 1000};  ///< That he has had since he came.
  static constexpr Kind kMedia = {"published media", 64};
  static constexpr Kind kBoards = {"whiteboards", 2'000};
  /// As messages: 40,000 strokes of 200 points. Here they take several times as much.
  static constexpr Kind kDrawn = {"bytes of drawings", 64 << 20};
  static constexpr Kind kAppData = {"bytes of application data", 16 << 20};
  /// The service has it from participants, and tells who joins. Nobody knows any more whose it was.
  static constexpr Kind kRoomData = {"bytes of application data from the service", 128 << 20};
  static constexpr Kind kUnheard = {"bytes that the application has not heard yet", 512 << 20};

  explicit ParticipantLimit(const Kind& kind) : kind_(kind) {}

  /// Whether the user may have that much. Writes a log line when he may not for the first time.
  bool allows(const std::string& userId, size_t amount);

  /// The stay is over.
  void clear() { refused_.clear(); }

 private:
  const Kind kind_;
  std::set<std::string> refused_;
};

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_MODULE_PARTICIPANTLIMIT_H_
