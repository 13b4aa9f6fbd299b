#include "wyl/wylbase/peerconnection/remotecandidates.h"

#include <cstdint>
#include <utility>

#include "absl/strings/match.h"
#include "api/candidate.h"
#include "wyl/log/log.h"
#include "wyl/resultcode.h"
#include "wyl/wylbase/peerconnection/mediaoptions.h"
#include "wyl/wylcommon/networkgateway.h"

namespace rtcimp {
namespace {

/// What UDP is ahead of TCP.
constexpr webrtc::TimeDelta kHeadStart = webrtc::TimeDelta::Millis(100);

}  // namespace

int RemoteCandidates::add(const std::string& sdpMid, int sdpMLineIndex, const std::string& text) {
  webrtc::SdpParseError error;
  Candidate candidate(webrtc::CreateIceCandidate(sdpMid, sdpMLineIndex, text, &error));
  if (!candidate) {
    WYL_LOG_OF(this, ERROR) << "CreateIceCandidate failed line: " << error.line
                            << " description: " << error.description;
    return WYL_Failture;
  }
  translate(*candidate);
  apply_ ? pass(std::move(candidate)) : early_.push_back(std::move(candidate));
  return WYL_Success;
}

void RemoteCandidates::translate(webrtc::IceCandidateInterface& candidate) const {
  const rtc::SocketAddress& given = candidate.candidate().address();
  if (server_.empty() || given.ipaddr().ToString() != server_) return;

  std::string host = getEngineOption<std::string>(qelv::wyl::eo_media_server_host);
  int port = getEngineOption<int32_t>(qelv::wyl::eo_media_server_port);
  if (host.empty()) host = server_;
  if (port < 1 || port > UINT16_MAX) port = given.port();
  NetworkGatewayImp::translate(host, port);
  // The interface only shows the candidate that it owns.
  const_cast<cricket::Candidate&>(candidate.candidate()).set_address(rtc::SocketAddress(host, port));
}

void RemoteCandidates::open(Apply apply) {
  apply_ = std::move(apply);
  for (Candidate& candidate : std::exchange(early_, {})) pass(std::move(candidate));
}

void RemoteCandidates::close() {
  tasks_.cancelAll();
  apply_ = nullptr;
  hasApplied_ = false;
}

void RemoteCandidates::pass(Candidate candidate) {
  const bool isPreferred = absl::EqualsIgnoreCase(candidate->candidate().protocol(), protocol_);
  if (!isPreferred && protocol_ == "tcp") return;
  if (isPreferred || hasApplied_) return apply(std::move(candidate));
  tasks_.postDelayed(0, rtc::Thread::Current(), kHeadStart,
                     [this, candidate = std::move(candidate)]() mutable { apply(std::move(candidate)); });
}

void RemoteCandidates::apply(Candidate candidate) {
  hasApplied_ = true;
  apply_(std::move(candidate));
}

}  // namespace rtcimp
