#ifndef WYL_ANNOTATION_BOARDANNOTATIONS_H_
#define WYL_ANNOTATION_BOARDANNOTATIONS_H_

#include <cstdint>
#include <string>

#include "wyl/annotation/drawing.h"
#include "wyl/annotation/geometry.h"
#include "wyl/pdu/room_cmd_2.1.0.pb.h"
#include "wyl/user.h"

namespace rtcimp {

/// The drawings on a room's boards, for the whiteboard module, which knows what boards there are and receives the
/// messages about them. On "SDKThread". Drawings outlive a stay in the room, as boards do.
class BoardAnnotations {
 public:
  struct Board {
    std::string boardId;
    std::string ownerId;
    uint32_t width = 0, height = 0;  ///< Of the coordinates that all participants share.
    tagRect display;                 ///< Where this one shows it; empty when in that size.
  };

  /// Hears what the application's own windows tell its hands.
  class WindowListener {
   public:
    virtual void onWindowClosed(const std::string& boardId) = 0;
    /// As an image, or why not.
    virtual void onSaved(int32_t result, const std::string& message) = 0;

   protected:
    ~WindowListener() = default;
  };
  virtual void setWindowListener(WindowListener* listener) = 0;

  /// The board can be drawn on from now on. For a known one, only what is new in `board` counts.
  virtual void addAnnotationModule(const Board& board) = 0;

  /// The board is gone, and all that is drawn on it.
  virtual void delAnnotationMoudle(const std::string& boardId) = 0;

  /// An `UPDATE_ANNOTATION_MSG`, which names its board. `sender` has only a node id when it is not, or no more, in the
  /// room: then it is the service that tells what was drawn before.
  virtual void HandleAnnotationData(const room_pdu::UpdateAnnotationMsg& message, const qelv::wyl::User& sender) = 0;

  /// To be called for every board when the room was joined again, after the others have got an own one anew: tells them
  /// what the own user has drawn, and on an own board also what the others have.
  virtual void SendWhiteAnnoData(const std::string& boardId) = 0;

 protected:
  ~BoardAnnotations() = default;
};

}  // namespace rtcimp

#endif  // WYL_ANNOTATION_BOARDANNOTATIONS_H_
