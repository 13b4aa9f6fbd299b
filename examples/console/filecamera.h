#ifndef EXAMPLES_CONSOLE_FILECAMERA_H_
#define EXAMPLES_CONSOLE_FILECAMERA_H_

#include <memory>
#include <stop_token>
#include <string>
#include <thread>

#include "wyl/device.h"
#include "wyl/fakevideocapturer.h"

/// Plays a file over and over into a capturer: Y4M, or H.264 and H.265 as they are.
class FileCamera {
 public:
  /// What is encoded does not say its own size and rate. Null for other files.
  static std::unique_ptr<FileCamera> Open(const std::string& path, const qelv::wyl::CameraCapability& size);
  virtual ~FileCamera() = default;

  qelv::wyl::FakeVideoCapturer* capturer() const { return capturer_.get(); }
  const qelv::wyl::CameraCapability& size() const { return size_; }

 protected:
  FileCamera(qelv::wyl::FourCC format, const qelv::wyl::CameraCapability& size);

  /// To be called at the end of constructors, and `stop` in destructors.
  void start();
  void stop() { player_ = {}; }

 private:
  virtual void playNext(uint64_t time) = 0;
  void play(const std::stop_token& end);

  struct Destroy {
    void operator()(qelv::wyl::FakeVideoCapturer* capturer) const { qelv::wyl::FakeVideoCapturer::Destroy(capturer); }
  };

  const qelv::wyl::CameraCapability size_;
  const std::unique_ptr<qelv::wyl::FakeVideoCapturer, Destroy> capturer_;
  std::jthread player_;
};

#endif  // EXAMPLES_CONSOLE_FILECAMERA_H_
