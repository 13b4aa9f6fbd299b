/*
 * Adds commands that put files in the place of devices: a file as camera, shared screen or
 * microphone, and a file that receives the encoded pictures of a camera. The engine gets plain
 * pointers to these objects, so RoomCalls keeps them in its members once a call has succeeded, and
 * replaces or drops them only after the engine has been told.
 */
#include <cstdio>
#include <utility>

#include "roomcalls.h"
#include "wyl/devicemanager.h"
#include "wyl/imscreen.h"
#include "wyl/imvideo.h"
#include "wyl/resultcode.h"

using namespace qelv::wyl;
using Arguments = Console::Arguments;

template <typename Device, typename Call>
int RoomCalls::playFile(const Arguments& idFileAndSize, Call call) {
  CameraCapability size;
  // "640x360@30" fills all three fields; "640x360" leaves `maxFPS` as it was, since scanning stops
  // where the text no longer matches. A Y4M file ignores these values for those of its header.
  std::sscanf(idFileAndSize[2].c_str(), "%ux%u@%u", &size.width, &size.height, &size.maxFPS);
  auto file = FileCamera::Open(idFileAndSize[1], size);
  if (!file) return WYL_Error_Invalid_Arg;
  Device device;
  device.id = idFileAndSize[0];
  device.name = idFileAndSize[1];
  // H.264 and H.265 are announced as what they are, because their pictures are passed on already
  // encoded. Raw I420 from a Y4M file is published as VP8.
  const FourCC format = file->capturer()->getFourFormat();
  const VideoCodec codec = format == FourCC::H264   ? VideoCodec::h264
                           : format == FourCC::H265 ? VideoCodec::h265
                                                    : VideoCodec::vp8;
  // Takes the size from the opened file, not from the argument, so that a Y4M header counts.
  device.publishedQualities.setStreamOptions(StreamType::main, file->size(), codec);
  const int result = call(device, file->capturer());
  // Kept only on success; otherwise the camera ends with this method. Publishing an id again
  // destroys its former file camera, which stops that one's thread.
  if (result == WYL_Success) fileCameras_[device.id] = std::move(file);
  return result;
}

void RoomCalls::addFileCalls() {
  add("publishFile DEVICE FILE [WIDTHxHEIGHT@FPS]",
      "shows a Y4M file, or one with H.264 or H.265, which do not say their size, as a camera of this id",
      &IMVideo::getVideo, [this](IMVideo& v, const Arguments& a) {
        return playFile<Camera>(a, [&](const Camera& camera, FakeVideoCapturer* capturer) {
          return v.publishLocalCamera(camera, capturer);
        });
      });
  add("publishFileAsScreen DEVICE FILE [WIDTHxHEIGHT@FPS]", "the same as a shared screen", &IMScreen::getScreen,
      [this](IMScreen& s, const Arguments& a) {
        return playFile<ScreenWindow>(a, [&](const ScreenWindow& screen, FakeVideoCapturer* capturer) {
          return s.publishScreen(screen, capturer);
        });
      });
  add("registerEncodedFrameListener DEVICE FILE", "writes a camera to a file as it is sent: H.264, H.265, or IVF",
      &IMVideo::getVideo, [this](IMVideo& v, const Arguments& a) -> int {
        auto recording = std::make_unique<VideoFile>(a[1], printCut);
        if (!recording->isOpen()) return WYL_Error_Invalid_Arg;
        // The listener is a plain pointer. Moving the owner into `recordings_` afterwards does not
        // change the address.
        const int result = v.registerEncodedFrameListener(a[0], recording.get(), /*decode=*/true);
        if (result == WYL_Success) recordings_[a[0]] = std::move(recording);
        return result;
      });
  add("unregisterEncodedFrameListener DEVICE", "ends that", &IMVideo::getVideo, [this](IMVideo& v, const Arguments& a) {
    const int result = v.unregisterEncodedFrameListener(a[0]);
    // Comes after unregistering, so that the engine is told to let go of the file before it is
    // destroyed.
    recordings_.erase(a[0]);
    return result;
  });
  console_.add("setAudioInterface [FILE]",
               "says what is in a WAV file, in place of the microphone; without one, ends that",
               [this](const Arguments& a) {
                 auto microphone = a[0].empty() ? nullptr : std::make_unique<WavMicrophone>(a[0]);
                 // No file is as good as one that opened: it passes null and so ends the
                 // replacement. A file that cannot be opened leaves the present microphone in
                 // place.
                 const bool isKnown = !microphone || microphone->isOpen();
                 if (isKnown) {
                   // The new one is set before the assignment below destroys the old one, which
                   // the engine might otherwise still use.
                   GlobalDeviceManager::SetAudioInterface(microphone.get(), nullptr);
                   microphone_ = std::move(microphone);
                 }
                 printCall("setAudioInterface", isKnown);
               });
}
