#include "wyl/wylbase/socket/namelookup.h"

#include <cerrno>
#include <utility>

#include "wyl/log/log.h"

namespace rtcbase {

void NameLookUp::start(const rtc::SocketAddress& host, Done done) {
  host_ = host.hostname();
  done_ = std::move(done);
  resolver_.reset(new rtc::AsyncResolver);
  resolver_->SignalDone.connect(this, &NameLookUp::onDone);
  resolver_->Start(host);
}

void NameLookUp::onDone(rtc::AsyncResolverInterface* resolver) {
  if (resolver != resolver_.get()) return;
  int error = resolver_->GetError();
  std::vector<rtc::IPAddress> addresses(resolver_->addresses().rbegin(), resolver_->addresses().rend());
  if (error != 0) addresses.clear();
  if (addresses.empty()) {
    if (error == 0) error = EHOSTUNREACH;
    WYL_LOG_OF(this, WARNING) << "Resolve failed. rv=" << error << ",host =" << host_;
  }
  resolver_.reset();
  const Done done = std::move(done_);
  done(std::move(addresses), error);
}

}  // namespace rtcbase
