/*
 * Plays a file as if it were a camera, on a thread that hands the capturer a picture at each
 * interval. Opening tries the Y4M header first and then whatever `EncodedFile` finds pictures in.
 * The base class keeps the time and calls the virtual `playNext`, which uses members of the
 * derived class. That is why the derived constructors start the thread last and their destructors
 * stop it first.
 */
#include "filecamera.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <fstream>
#include <sstream>
#include <utility>
#include <vector>

#include "../encodedfile.h"

using qelv::wyl::CameraCapability;
using qelv::wyl::FourCC;

namespace {

/// "YUV4MPEG2 W640 H360 F30:1 ...", and before each picture a line that begins with FRAME.
class Y4mCamera final : public FileCamera {
 public:
  static std::unique_ptr<FileCamera> Open(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    std::string line, word;
    std::getline(file, line);
    std::istringstream words(line);
    words >> word;
    if (word != "YUV4MPEG2") return nullptr;
    // The rate for a header without F. Width and height have no such default, and a file without
    // them is refused below.
    CameraCapability size = {.maxFPS = 25};
    while (words >> word) {
      const char* const value = word.c_str() + 1;
      if (word[0] == 'W') size.width = static_cast<uint32_t>(std::atoi(value));
      if (word[0] == 'H') size.height = static_cast<uint32_t>(std::atoi(value));
      if (word[0] == 'F') {
        const size_t colon = word.find(':');
        const int divisor = colon == std::string::npos ? 1 : std::atoi(word.c_str() + colon + 1);
        // Rounds to the nearest whole rate: F30000:1001 gives (30000 + 500) / 1001 = 30, where
        // plain division would give 29. The maximum keeps a divisor of 0 from being divided by.
        size.maxFPS = static_cast<uint32_t>((std::atoi(value) + divisor / 2) / std::max(1, divisor));
      }
      // Pictures are read and passed on as I420, so other chroma layouts are refused. A header
      // without C is accepted.
      if (word[0] == 'C' && !word.starts_with("C420")) return nullptr;
    }
    if (size.isEmpty() || size.maxFPS == 0) return nullptr;
    return std::unique_ptr<FileCamera>(new Y4mCamera(std::move(file), size));
  }
  ~Y4mCamera() override { stop(); }

 private:
  // A picture is one byte a pixel and two chroma planes of half the width and height, rounded up:
  // 640x360 takes 230400 + 2 * 320 * 180 = 345600 bytes.
  Y4mCamera(std::ifstream file, const CameraCapability& size)
      : FileCamera(FourCC::I420, size),
        file_(std::move(file)),
        start_(file_.tellg()),
        picture_(size.width * size.height + 2 * ((size.width + 1) / 2) * ((size.height + 1) / 2)) {
    start();
  }

  bool readPicture() {
    std::string line;
    // Skips the FRAME line without looking at it. A last picture that is cut short counts as none,
    // because a short read fails.
    return std::getline(file_, line) && file_.read(picture_.data(), static_cast<std::streamsize>(picture_.size()));
  }
  void playNext(uint64_t time) override {
    if (!readPicture()) {
      // Rewinding needs the failed state cleared first, or `seekg` would do nothing. If there is
      // still no whole picture, this turn is skipped.
      file_.clear();
      file_.seekg(start_);
      if (!readPicture()) return;
    }
    capturer()->inputCapturedFrame(time, FourCC::I420, static_cast<int>(size().width), static_cast<int>(size().height),
                                   reinterpret_cast<const uint8_t*>(picture_.data()), picture_.size(), /*rotation=*/0,
                                   /*mirror=*/false);
  }

  // Has to be declared before `start_`, which is initialized with this stream's position just
  // after the header.
  std::ifstream file_;
  const std::streampos start_;
  std::vector<char> picture_;
};

class EncodedCamera final : public FileCamera {
 public:
  static std::unique_ptr<FileCamera> Open(const std::string& path, const CameraCapability& size) {
    EncodedFile file(path);
    if (file.pictures().empty() || size.isEmpty() || size.maxFPS == 0) return nullptr;
    return std::unique_ptr<FileCamera>(new EncodedCamera(std::move(file), size));
  }
  ~EncodedCamera() override { stop(); }

 private:
  EncodedCamera(EncodedFile file, const CameraCapability& size)
      : FileCamera(file.format(), size), file_(std::move(file)) {
    start();
  }

  void playNext(uint64_t time) override {
    const EncodedFile::Picture picture = file_.pictures()[next_];
    capturer()->inputEncodedFrame(time, static_cast<int>(size().width), static_cast<int>(size().height), picture.data(),
                                  picture.size());
    // Stays at the first picture until the capturer runs, so that playing begins at the file's
    // beginning and not in its middle. After the last picture it wraps to 0.
    next_ = capturer()->isRunning() ? (next_ + 1) % file_.pictures().size() : 0;
  }

  const EncodedFile file_;
  size_t next_ = 0;
};

}  // namespace

std::unique_ptr<FileCamera> FileCamera::Open(const std::string& path, const CameraCapability& size) {
  if (auto camera = Y4mCamera::Open(path)) return camera;
  return EncodedCamera::Open(path, size);
}

FileCamera::FileCamera(FourCC format, const CameraCapability& size)
    : size_(size), capturer_(qelv::wyl::FakeVideoCapturer::Create(nullptr, format, /*isScreen=*/false)) {}

void FileCamera::start() {
  // Assigning an empty thread in `stop` requests the stop and joins, so `playNext` is no longer
  // running when it returns.
  player_ = std::jthread([this](const std::stop_token& end) { play(end); });
}

void FileCamera::play(const std::stop_token& end) {
  using Clock = std::chrono::steady_clock;
  // 30 pictures a second give 33333333 ns. Both ways of opening refuse a rate of 0, which this
  // division relies on.
  const auto interval = std::chrono::nanoseconds(std::chrono::seconds(1)) / size_.maxFPS;
  // Counts on from the time a picture was due, not from when it was played, so delays do not add
  // up. A stop is noticed between pictures, after up to one interval of sleep.
  for (Clock::time_point next = Clock::now(); !end.stop_requested(); next += interval) {
    std::this_thread::sleep_until(next);
    playNext(static_cast<uint64_t>(next.time_since_epoch().count()));
  }
}
