#include "wyl/room/appdata.h"

#include <utility>

namespace rtcimp {
namespace {

/// With what an entry costs beside its texts.
size_t bytesOf(const std::string& key, const std::string& value) { return key.size() + value.size() + 128; }

}  // namespace

const std::string* AppData::find(const std::string& key) const {
  const auto found = entries_.find(key);
  return found != entries_.end() ? &found->second.value : nullptr;
}

void AppData::write(const std::string& key, Entry entry) {
  if (const auto former = entries_.extract(key))
    written_[former.mapped().writer] -= bytesOf(key, former.mapped().value);
  written_[entry.writer] += bytesOf(key, entry.value);
  entries_[key] = std::move(entry);
}

void AppData::writeOwn(const std::string& userId, const std::string& key, const std::string& value) {
  const auto found = entries_.find(key);
  const Entry known = found != entries_.end() ? found->second : Entry();
  write(key, {userId, value, /*isUnconfirmed=*/true, known.isUnconfirmed ? known.before : known.value});
}

std::vector<std::string> AppData::unconfirmedKeys() const {
  std::vector<std::string> keys;
  for (const auto& [key, entry] : entries_) {
    if (isUnconfirmed(key, "")) keys.push_back(key);
  }
  return keys;
}

bool AppData::isUnconfirmed(const std::string& key, const std::string& before) const {
  const auto found = entries_.find(key);
  return found != entries_.end() && found->second.isUnconfirmed && found->second.before == before;
}

bool AppData::receive(const std::string& userId, const std::string& key, const std::string& value) {
  ParticipantLimit& limit = userId.empty() ? limitOfService_ : limit_;
  if (!limit.allows(userId, written_[userId] + bytesOf(key, value))) return false;
  write(key, {.writer = userId, .value = value});
  return true;
}

void AppData::clear() {
  entries_.clear();
  written_.clear();
  limit_.clear();
  limitOfService_.clear();
}

}  // namespace rtcimp
