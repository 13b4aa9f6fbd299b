#ifndef WYL_WHITEBOARD_WHITEBOARDIMP_H_
#define WYL_WHITEBOARD_WHITEBOARDIMP_H_

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "wyl/annotation/boardannotations.h"
#include "wyl/annotation/drawingimages.h"
#include "wyl/imannotationinternal.h"
#include "wyl/imwhiteboard.h"
#include "wyl/whiteboard/boardpdu.h"
#include "wyl/whiteboard/fileurls.h"
#include "wyl/whiteboard/whiteboardtransferfile.h"
#include "wyl/wylcommon/module/participantlimit.h"
#include "wyl/wylcommon/module/roommoduleinternal.h"

namespace rtcimp {

/// The boards of a room, its own and those of the others.
///
/// A call changes the board here and then lets `tellRoom` find out what the others have not heard yet. So it does not
/// matter whether the room is joined at that moment, or whether the connection is there.
class WhiteboardImp final : public RoomModuleInternal<qelv::wyl::IMWhiteboard>,
                            private BoardAnnotations::WindowListener {
 public:
  using Whiteboard = qelv::wyl::Whiteboard;

  WhiteboardImp(RoomServices& room, qelv::wyl::IMAnnotationInternal* annotations, BoardAnnotations& drawings,
                DrawingImages& images, RestFulClient& service);

  int createBoard(const Whiteboard& board) override;
  int shareBoard(const std::string& boardId) override;
  int closeBoard(const std::string& boardId) override;
  int removeBoard(const std::string& boardId) override;
  int updateBoard(const std::string& boardId, const Whiteboard& board) override;
  int getBoardList(std::vector<Whiteboard>& boards) override;
  int getSharedBoardList(std::vector<Whiteboard>& boards) override;
  int setBackground(const std::string& boardId, const std::string& filePath, uint32_t timeout) override;
  int setBackground(const std::string& boardId, uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha) override;
  int setWidth(const std::string& boardId, uint32_t width) override;
  int setHeight(const std::string& boardId, uint32_t height) override;
  int attachBoard(const std::string& boardId, qelv::wyl::WindowId parent) override;
  int detachBoard(const std::string& boardId) override { return attachBoard(boardId, 0); }
  qelv::wyl::IMAnnotationInternal* getAnnotationInternal() override { return annotations_; }

  void onJoined(bool isReturn) override;
  void UnInit() override;
  void close() override;

 private:
  struct Board {
    Whiteboard record;  // Its background is what the service has, without a token.
    std::string file;   // The background that the service does not have yet.
    DrawingImages::Transfer upload;
    bool isFirstTry = false;  // Of `upload`.
    bool isShared = false;
    bool isRemoved = false;  // By its owner; what is drawn on it can still be read.

    // What others have heard of it.
    bool isKnown = false;      // At any time.
    bool isLearnt = false;     // In this stay, from others: of that, the last word counts at once.
    bool isNew = true;         // In this stay, as far as is known here: the service may know an earlier one of its id.
    bool isAnnounced = false;  // In this stay.
    bool hasNews = false;      // Its record has changed since.
    bool isDisputed = false;   // Somebody else has changed it, maybe at the same moment as others.
    bool isKnownAsShared = false;

    // Of an own board that the service has brought back. What it says about earlier times counts until the own user
    // says something, and the first call that would repeat it is not sent.
    bool isFromService = false;
    bool isRepeatedAdd = false;
    bool isRepeatedShare = false;
  };

  bool isOwn(const Board& board) const;
  Board* find(const std::string& boardId);
  /// Runs `change` on the board, if it is there, and answers whether it is.
  template <typename Change>
  bool change(const std::string& boardId, Change&& change);
  /// The same for what everybody is to hear of.
  template <typename Change>
  bool changeForAll(const std::string& boardId, Change&& change);

  void list(std::vector<Whiteboard>& boards, bool isSharedOnly);
  /// As the application gets it.
  Whiteboard shown(const Board& board);

  Board& add(const Whiteboard& record);
  void takeRecord(Board& board, Whiteboard record);
  void takeOthersRecord(Board& board, Whiteboard record);
  void allowDrawing(const Whiteboard& record);

  void uploadFirstBackground(Board& board);
  int upload(Board& board, const std::string& file, int timeout);
  void onUploaded(const std::string& boardId, const std::string& url);

  void tellRoom();
  bool tellRoom(Board& board);
  void settleDisputes();
  bool hasLastWord(const Board& board);
  /// False when it is worth trying again.
  bool send(BoardOperation operation, const Whiteboard& board);

  void HandleAnnotation(const room_pdu::UpdateAnnotationMsg& message, const qelv::wyl::User& sender);
  void HandleBoard(const room_pdu::UpdateBoardMsg& message, const qelv::wyl::User& sender);
  void onAdded(const Whiteboard& record);
  void onUpdated(Whiteboard record);
  void onClosed(Board& board);

  // BoardAnnotations::WindowListener
  void onWindowClosed(const std::string& boardId) override;
  void onSaved(int32_t result, const std::string& message) override {
    notify(&IListener::onSaveResultNotify, result, message);
  }

  qelv::wyl::IMAnnotationInternal* const annotations_;
  BoardAnnotations& drawings_;
  DrawingImages& images_;
  WhiteBoardTransferFile files_;
  FileUrls urls_;

  bool isInside_ = false;
  bool hasCaughtUp_ = false;              // With what was said before the join.
  std::map<std::string, Board> boards_;   // By id.
  std::set<std::string> removed_;         // Own ones: the service may still know them.
  std::set<std::string> removals_;        // Of which nobody has heard yet.
  std::set<std::string> removedOutside_;  // Of which nobody had heard at the join.
  ParticipantLimit limit_{ParticipantLimit::kBoards};
};

}  // namespace rtcimp

#endif  // WYL_WHITEBOARD_WHITEBOARDIMP_H_
