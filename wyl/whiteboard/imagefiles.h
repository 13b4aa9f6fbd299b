#ifndef WYL_WHITEBOARD_IMAGEFILES_H_
#define WYL_WHITEBOARD_IMAGEFILES_H_

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "wyl/annotation/drawingimages.h"
#include "wyl/thread/postedtasks.h"
#include "wyl/whiteboard/fileurls.h"
#include "wyl/whiteboard/imagefolder.h"
#include "wyl/whiteboard/transferqueue.h"
#include "wyl/whiteboard/whiteboardtransferfile.h"
#include "wyl/wylcommon/module/roomservices.h"

namespace rtcimp {

/// The images in a room's drawings are files of the room, as the backgrounds of its boards are. What was downloaded
/// goes with the room, or when there is too much of it.
class ImageFiles final : public DrawingImages {
 public:
  ImageFiles(RoomServices& room, RestFulClient& service) : room_(room), files_(service), urls_(service) {}

  Transfer upload(const std::string& file, Done done) override;
  Transfer download(const std::string& url, Done done) override;

 private:
  struct Image {
    Transfer transfer;  // While it is on its way.
    std::vector<std::weak_ptr<Done>> wishes;
    std::string file;
    int64_t nextTry = 0;  // After a failure.
  };

  Transfer fetch(const std::string& url);

  RoomServices& room_;
  WhiteBoardTransferFile files_;
  FileUrls urls_;
  std::unique_ptr<const ImageFolder> folder_;  // Null until there is something to put there.
  std::map<std::string, Image> images_;        // By URL.
  TransferQueue uploads_{room_, /*mostFailures=*/6};
  TransferQueue downloads_{room_, /*mostFailures=*/4};
  PostedTasks tasks_;
};

}  // namespace rtcimp

#endif  // WYL_WHITEBOARD_IMAGEFILES_H_
