#ifndef WYL_WHITEBOARD_BOARDPDU_H_
#define WYL_WHITEBOARD_BOARDPDU_H_

#include <cstdint>

#include "wyl/imwhiteboard.h"
#include "wyl/pdu/room_cmd_2.1.0.pb.h"
#include "wyl/user.h"

namespace rtcimp {

/// What a `room_pdu::UpdateBoardMsg` says about a board.
enum class BoardOperation : uint32_t { add = 1, remove = 2, update = 3, share = 4, close = 5 };

/// A message of `sender` about the board, who is its owner to the receivers of an `add`.
room_pdu::UpdateBoardMsg CopyBoardToPdu(BoardOperation operation, const qelv::wyl::Whiteboard& board,
                                        const qelv::wyl::User& sender);

/// What is missing is 0 or empty.
qelv::wyl::Whiteboard CopyBoardFromPdu(const room_pdu::UpdateBoardMsg& message);

}  // namespace rtcimp

#endif  // WYL_WHITEBOARD_BOARDPDU_H_
