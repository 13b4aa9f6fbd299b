#ifndef WYL_WYLENGINE_WYLENGINEIMP_H_
#define WYL_WYLENGINE_WYLENGINEIMP_H_

#include <atomic>
#include <string>

#include "wyl/iwylengine.h"
#include "wyl/wylcommon/moduleinternal.h"

namespace rtcimp {

class WYLEngineImp final : public qelv::wyl::IWYLEngine, private ModuleWithListener<qelv::wyl::IWYLEngine::IListener> {
 public:
  static WYLEngineImp* Instance();

  int init(IListener* listener, const std::string& serverUrl, const std::string& token) override;
  int uninit() override;
  bool isWorking() const override { return working_; }
  void release() override;

 private:
  WYLEngineImp();
  ~WYLEngineImp() override = default;

  /// Takes the kit's threads, which exist from here on. False when the system refused one.
  bool bindThreads();
  int loginWithToken(const std::string& serverUrl, const std::string& token);

  // Written on "SDKThread".
  std::string serverUrl_;
  std::string token_;
  std::atomic<bool> working_{false};
};

}  // namespace rtcimp

#endif  // WYL_WYLENGINE_WYLENGINEIMP_H_
