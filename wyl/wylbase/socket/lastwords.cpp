#include "wyl/wylbase/socket/lastwords.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <system_error>
#include <utility>
#include <vector>

#include "rtc_base/time_utils.h"
#include "wyl/global/globalmanager.h"

namespace rtcbase {
namespace {

// Milliseconds.
constexpr int64_t kLongest = 2'000;
constexpr int kLook = 50;  // For connections that have come since.

}  // namespace

std::shared_ptr<LastWords> LastWords::Instance() {
  return rtcimp::GlobalManager::Instance().GetOrCreate<LastWords>("LastWords");
}

LastWords::LastWords() {
  webrtc::MutexLock lock(&holders_->lock);
  holders_->lastWords = this;
}

LastWords::~LastWords() {
  holders_->none.Wait(webrtc::TimeDelta::Millis(kLongest));
  {
    webrtc::MutexLock lock(&holders_->lock);
    holders_->lastWords = nullptr;
  }
  std::thread thread;
  {
    webrtc::MutexLock lock(&lock_);
    thread.swap(thread_);
  }
  if (thread.joinable()) thread.join();
}

std::shared_ptr<LastWords::Hold> LastWords::hold() { return std::make_shared<Hold>(holders_); }

LastWords::Hold::Hold(std::shared_ptr<Holders> holders) : holders_(std::move(holders)) {
  webrtc::MutexLock lock(&holders_->lock);
  if (holders_->count++ == 0) holders_->none.Reset();
}

LastWords::Hold::~Hold() {
  webrtc::MutexLock lock(&holders_->lock);
  if (--holders_->count == 0) holders_->none.Set();
}

void LastWords::Hold::close(int descriptor) {
  webrtc::MutexLock lock(&holders_->lock);
  if (holders_->lastWords) holders_->lastWords->close(descriptor, "");
}

void LastWords::close(int descriptor, std::string unsent) {
  Connection connection = {fcntl(descriptor, F_DUPFD_CLOEXEC, 0), std::move(unsent), rtc::TimeMillis() + kLongest};
  if (connection.descriptor < 0) return;
  if (connection.unsent.empty()) shutdown(connection.descriptor, SHUT_WR);
  webrtc::MutexLock lock(&lock_);
  connections_.push_back(std::move(connection));
  if (isWorking_) return;
  if (thread_.joinable()) thread_.join();  // It has nothing more to do.
  try {
    thread_ = std::thread([this] { work(); });
    isWorking_ = true;
  } catch (const std::system_error&) {  // The system has no more threads.
    ::close(connections_.back().descriptor);
    connections_.pop_back();
  }
}

void LastWords::work() {
  std::vector<pollfd> events;
  while (true) {
    events.clear();
    {
      webrtc::MutexLock lock(&lock_);
      std::erase_if(connections_, &isOver);
      isWorking_ = !connections_.empty();
      if (!isWorking_) return;
      for (const Connection& connection : connections_) {
        const int what = connection.unsent.empty() ? POLLIN : POLLIN | POLLOUT;
        events.push_back({.fd = connection.descriptor, .events = static_cast<int16_t>(what), .revents = 0});
      }
    }
    poll(events.data(), events.size(), kLook);
  }
}

/// Sends and reads what it can, and closes the descriptor in the end.
bool LastWords::isOver(Connection& connection) {
  std::string& unsent = connection.unsent;
  if (!unsent.empty()) {
    const ssize_t sent = send(connection.descriptor, unsent.data(), unsent.size(), MSG_DONTWAIT | MSG_NOSIGNAL);
    unsent.erase(0, std::max<ssize_t>(sent, 0));
    if (unsent.empty()) shutdown(connection.descriptor, SHUT_WR);
  }
  std::array<char, 65536> unwanted;
  const ssize_t count = recv(connection.descriptor, unwanted.data(), unwanted.size(), MSG_DONTWAIT);
  const bool isOpen = count > 0 || (count < 0 && errno == EAGAIN);
  if (isOpen && rtc::TimeMillis() < connection.endsAt) return false;
  ::close(connection.descriptor);
  return true;
}

}  // namespace rtcbase
