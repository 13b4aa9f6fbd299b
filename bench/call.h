#ifndef BENCH_CALL_H_
#define BENCH_CALL_H_

#include "bench/hearing.h"
#include "bench/scene.h"
#include "bench/sight.h"
#include "tests/service/standinservice.h"
#include "tests/support/voice.h"

namespace wylbench {

/// Anna shows herself and speaks. Ben sees and hears her as long as he is there.
class Call {
 public:
  virtual ~Call() = default;

  virtual void comeBen() = 0;
  virtual void leaveBen() = 0;
  /// Packets of her voice, since he is there.
  struct Voice {
    double lost, arrived;
  };
  virtual Voice voiceForBen() = 0;

  /// He sees her, too.
  virtual void comeCarl() = 0;
  virtual int widthForCarl() const = 0;

  const Sight& seen() const { return seen_; }
  const Hearing& said() const { return said_; }
  const Hearing& heard() const { return heard_; }

  wyltest::MediaServer& media() { return service_.media(); }
  int anna() const { return anna_; }  ///< These two are node ids,
  int ben() const { return ben_; }
  uint32_t picture() const { return picture_; }  ///< and these two SSRCs, of what Anna sends.
  uint32_t voice() const { return voice_; }

 protected:
  Call(const wyltest::LinkQuality& annasLink, const std::string& host, bool quickJoins = true)
      : service_({.host = host, .grace = std::chrono::minutes(2), .quickJoins = quickJoins}) {
    media().setLinks(annasLink);
  }

  void speak(int16_t* samples, size_t count) {
    std::generate_n(samples, count, [this] { return speaker_.nextSample(); });
    said_.onSound(samples, count);
  }

  wyltest::StandInService service_;
  Scene scene_;
  Sight seen_{scene_};
  Hearing said_, heard_;
  int anna_ = 0, ben_ = 0;
  uint32_t picture_ = 0, voice_ = 0;

 private:
  wyltest::Voice speaker_;
};

}  // namespace wylbench

#endif  // BENCH_CALL_H_
