#include "wyl/destroynotify.h"

#include <algorithm>
#include <utility>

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

DestroyNotify::~DestroyNotify() { notifyDestroy(); }

void DestroyNotify::notifyDestroy() {
  std::vector<IListener*> listeners;
  {
    std::lock_guard lock(lock_);
    listeners.swap(listeners_);
  }
  for (IListener* listener : listeners) listener->OnDestroy(this);
}

}  // namespace qelv::wyl
