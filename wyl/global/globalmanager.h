#ifndef WYL_GLOBAL_GLOBALMANAGER_H_
#define WYL_GLOBAL_GLOBALMANAGER_H_

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"

namespace rtcimp {

/// The process-wide objects of the kit, by name. They are made on their first request and destroyed together when the
/// engine shuts down, the newest first; the next request makes new ones. Only the threads stay until its release.
///
/// Objects are made and destroyed without the registry's lock, so they may use the registry themselves. An object's
/// constructor must not wait for another thread that makes one.
class GlobalManager {
 public:
  static GlobalManager& Instance();

  /// Destroys every object but that of the name `kept`. One that is still held elsewhere lives until it is let go.
  static void Destroy(std::string_view kept = "") { Instance().destroyAllBut(kept); }

  bool exists(std::string_view name) const;

  /// The object of that name, or null. The caller names the type it was made with.
  template <typename T>
  std::shared_ptr<T> Get(std::string_view name) const {
    return std::static_pointer_cast<T>(find(name));
  }

  /// Makes and enters an object. When the name is taken, look-ups go on finding the earlier one.
  template <typename T, typename... Arguments>
  std::shared_ptr<T> CreateShared(std::string_view name, Arguments&&... arguments) {
    auto object = std::make_shared<T>(std::forward<Arguments>(arguments)...);
    enter(name, object);
    return object;
  }

  /// How every accessor of a process-wide object finds it: two threads that ask at once get the same one.
  template <typename T, typename... Arguments>
  std::shared_ptr<T> GetOrCreate(std::string_view name, Arguments&&... arguments) {
    if (auto object = Get<T>(name)) return object;
    std::lock_guard creating(creation_);
    if (auto object = Get<T>(name)) return object;
    return CreateShared<T>(name, std::forward<Arguments>(arguments)...);
  }

  /// Keeps an object that exists several times, until its address is removed.
  template <typename T>
  void AddByAddress(std::shared_ptr<T> object) {
    const void* address = object.get();
    keep(address, std::move(object));
  }
  void RemoveByAddress(const void* address);

 private:
  struct Entry {
    std::string name;
    std::shared_ptr<void> object;
  };

  std::shared_ptr<void> find(std::string_view name) const;
  void enter(std::string_view name, std::shared_ptr<void> object);
  void keep(const void* address, std::shared_ptr<void> object);
  void destroyAllBut(std::string_view kept);

  std::recursive_mutex creation_;  // Held while an object is made: its constructor may ask for others.

  mutable webrtc::Mutex lock_;
  std::vector<Entry> entries_ RTC_GUARDED_BY(lock_);  // In order of creation.
  std::map<const void*, std::shared_ptr<void>> entriesByAddress_ RTC_GUARDED_BY(lock_);
};

}  // namespace rtcimp

#endif  // WYL_GLOBAL_GLOBALMANAGER_H_
