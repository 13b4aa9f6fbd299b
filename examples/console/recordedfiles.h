/*
 * Pairs a video file and a WAV file behind the one stream interface that a recorder writes to. Its
 * owner constructs it with both paths, asks isOpen(), and then lends it to a recorder, for which
 * it has to stay alive.
 */
#ifndef EXAMPLES_CONSOLE_RECORDEDFILES_H_
#define EXAMPLES_CONSOLE_RECORDEDFILES_H_

#include <cstdint>
#include <string>

#include "../videofile.h"
#include "wavfile.h"
#include "wyl/imlocalrecord.h"

/// A recording in two files: the pictures as `VideoFile` writes them, and the sound as WAV.
class RecordedFiles final : public qelv::wyl::IMLocalRecord::StreamOut {
 public:
  RecordedFiles(const std::string& videoPath, const std::string& soundPath, GrowingFile::WhenCut whenCut)
      : video_(videoPath, whenCut), sound_(soundPath, whenCut, WavFile::Clock::nanoseconds) {}

  // One file that failed to open is enough to make the pair unusable.
  bool isOpen() const { return video_.isOpen() && sound_.isOpen(); }

 private:
  void onVideoFrame(const std::string& recorderId, uint32_t timestamp, int width, int height, bool isKeyFrame,
                    const uint8_t* data, int length) override;
  void onAudioFrame(const std::string& recorderId, uint64_t pts, int sampleRate, int channels, const uint8_t* data,
                    unsigned length) override;

  // Both files get the same `whenCut`, so a loss in either is reported the same way.
  VideoFile video_;
  WavFile sound_;
};

#endif  // EXAMPLES_CONSOLE_RECORDEDFILES_H_
