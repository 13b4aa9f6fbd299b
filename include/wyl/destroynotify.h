#ifndef WYL_DESTROYNOTIFY_H_
#define WYL_DESTROYNOTIFY_H_

#include <mutex>
#include <vector>

#include "wyl/export.h"

// X11 has a macro of that name, which is there again after this file.
#pragma push_macro("DestroyNotify")
#undef DestroyNotify

namespace qelv::wyl {

/// An object of the application that the kit uses until it is deleted. Its methods may be called from any thread.
class WYL_API DestroyNotify {
 public:
  class IListener {
   public:
    /// Forget `object`: it is not valid any more when this returns. Called on the thread that deletes it.
    virtual void OnDestroy(DestroyNotify* object) = 0;

   protected:
    virtual ~IListener() = default;
  };

  DestroyNotify() = default;
  DestroyNotify(const DestroyNotify&) = delete;
  DestroyNotify& operator=(const DestroyNotify&) = delete;

  /// Both return 0. A listener is told once, however often it was added.
  virtual int addListener(IListener* listener);
  virtual int removeListener(IListener* listener);

  virtual ~DestroyNotify();

 protected:
  /// Tells the listeners now, in the order in which they came. Must be the first line of the destructor of each class
  /// that the kit calls on threads of its own: a call that arrived later would find half an object. Waits for the call
  /// that is running.
  void notifyDestroy();

 private:
  std::mutex lock_;
  std::vector<IListener*> listeners_;
};

}  // namespace qelv::wyl

#pragma pop_macro("DestroyNotify")

#endif  // WYL_DESTROYNOTIFY_H_
