#include "wyl/global/globalmanager.h"

#include <algorithm>
#include <iterator>

#include "wyl/log/log.h"

namespace rtcimp {

GlobalManager& GlobalManager::Instance() {
  static auto& manager = *new GlobalManager;  // Only its objects are ever destroyed.
  return manager;
}

bool GlobalManager::exists(std::string_view name) const { return find(name) != nullptr; }

void GlobalManager::RemoveByAddress(const void* address) {
  std::shared_ptr<void> removed;  // Destroyed without the lock.
  webrtc::MutexLock lock(&lock_);
  const auto entry = entriesByAddress_.find(address);
  if (entry == entriesByAddress_.end()) return;
  removed = std::move(entry->second);
  entriesByAddress_.erase(entry);
}

std::shared_ptr<void> GlobalManager::find(std::string_view name) const {
  webrtc::MutexLock lock(&lock_);
  const auto entry =
      std::find_if(entries_.begin(), entries_.end(), [name](const Entry& candidate) { return candidate.name == name; });
  return entry == entries_.end() ? nullptr : entry->object;
}

void GlobalManager::enter(std::string_view name, std::shared_ptr<void> object) {
  WYL_LOG_LINE(INFO) << LoggedObject{this} << ": CreateShared: global create " << std::string(name);
  webrtc::MutexLock lock(&lock_);
  entries_.push_back({std::string(name), std::move(object)});
}

void GlobalManager::keep(const void* address, std::shared_ptr<void> object) {
  webrtc::MutexLock lock(&lock_);
  entriesByAddress_.emplace(address, std::move(object));
}

void GlobalManager::destroyAllBut(std::string_view kept) {
  std::map<const void*, std::shared_ptr<void>> byAddress;
  {
    webrtc::MutexLock lock(&lock_);
    byAddress.swap(entriesByAddress_);
  }
  byAddress.clear();  // First: these objects use the named ones.

  while (true) {
    Entry newest;
    {
      webrtc::MutexLock lock(&lock_);
      const auto found = std::find_if(entries_.rbegin(), entries_.rend(),
                                      [kept](const Entry& candidate) { return candidate.name != kept; });
      if (found == entries_.rend()) return;
      newest = std::move(*found);
      entries_.erase(std::next(found).base());
    }
    WYL_LOG_LINE(INFO) << LoggedObject{this} << ": ~GlobalManager: global deleter " << newest.name;
  }
}

}  // namespace rtcimp
