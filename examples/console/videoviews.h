#ifndef EXAMPLES_CONSOLE_VIDEOVIEWS_H_
#define EXAMPLES_CONSOLE_VIDEOVIEWS_H_

#include <chrono>
#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "wyl/ivideorender.h"

/// Takes the place of a window: prints once a second how many pictures have come, and keeps the last one.
class VideoView : public qelv::wyl::IVideoRender {
 public:
  explicit VideoView(std::string deviceId) : deviceId_(std::move(deviceId)) {}
  ~VideoView() override { notifyDestroy(); }

  /// Writes the last picture to a file.
  int save(const std::string& file) const;

 private:
  int SetSize(int /*width*/, int /*height*/) override { return 0; }
  int RenderFrame(const qelv::wyl::IVideoFrame* frame) override;

  const std::string deviceId_;
  int frames_ = 0;
  std::chrono::steady_clock::time_point nextReport_;

  mutable std::mutex lock_;
  std::unique_ptr<qelv::wyl::IVideoFrame> last_;
};

/// A view for each video that is shown.
class VideoViews {
 public:
  /// A new one in place of a former one.
  VideoView* open(const std::string& deviceId);
  int save(const std::string& deviceId, const std::string& file) const;

 private:
  mutable std::mutex lock_;
  std::map<std::string, std::unique_ptr<VideoView>> views_;
};

#endif  // EXAMPLES_CONSOLE_VIDEOVIEWS_H_
