#include "wyl/destroynotify.h"

#include <algorithm>
#include <utility>

#include "wyl/log/log.h"
#include "wyl/resultcode.h"

namespace qelv::wyl {

int DestroyNotify::addListener(IListener* listener) {
  std::lock_guard lock(lock_);
  if (std::find(listeners_.begin(), listeners_.end(), listener) == listeners_.end()) listeners_.push_back(listener);
  return WYL_Success;
}

int DestroyNotify::removeListener(IListener* listener) {
  std::lock_guard lock(lock_);
  std::erase(listeners_, listener);
  return WYL_Success;
}

DestroyNotify::~DestroyNotify() {
  std::unique_lock lock(lock_);
  const bool isLate = !listeners_.empty();
  lock.unlock();
  if (isLate) {
    WYL_LOG_OF(this, ERROR) << "the destructor of a render does not begin with notifyDestroy(): a picture that comes "
                               "while it runs ends the process";
  }
  notifyDestroy();
}

void DestroyNotify::notifyDestroy() {
  std::vector<IListener*> listeners;
  {
    std::lock_guard lock(lock_);
    listeners.swap(listeners_);
  }
  for (IListener* listener : listeners) listener->OnDestroy(this);
}

}  // namespace qelv::wyl
