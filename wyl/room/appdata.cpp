#include "wyl/room/appdata.h"

namespace rtcimp {
namespace {

/// With what an entry costs beside its texts.
size_t bytesOf(const std::string& key, const std::string& value) { return key.size() + value.size() + 128; }

}  // namespace

const std::string* AppData::find(const std::string& key) const {
  const auto found = entries_.find(key);
  return found != entries_.end() ? &found->second.value : nullptr;
}

void AppData::write(const std::string& userId, const std::string& key, const std::string& value) {
  if (const auto former = entries_.extract(key))
    written_[former.mapped().writer] -= bytesOf(key, former.mapped().value);
  written_[userId] += bytesOf(key, value);
  entries_[key] = {.writer = userId, .value = value};
}

bool AppData::receive(const std::string& userId, const std::string& key, const std::string& value) {
  ParticipantLimit& limit = userId.empty() ? limitOfService_ : limit_;
  if (!limit.allows(userId, written_[userId] + bytesOf(key, value))) return false;
  write(userId, key, value);
  return true;
}

void AppData::clear() {
  entries_.clear();
  written_.clear();
  limit_.clear();
  limitOfService_.clear();
}

}  // namespace rtcimp
