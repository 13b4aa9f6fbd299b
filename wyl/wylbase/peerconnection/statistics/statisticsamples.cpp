#include "wyl/wylbase/peerconnection/statistics/statisticsamples.h"

namespace rtcimp {
namespace {

using statistic_pdu::CandidateType;
using statistic_pdu::RecvAudioType;
using statistic_pdu::RecvVideoType;
using statistic_pdu::SendAudioType;
using statistic_pdu::SendVideoType;
using statistic_pdu::StatisticMediaInfo;
using webrtc::StatsReport;

template <typename Record>
struct Number {
  StatsReport::StatsValueName name;
  void (Record::*set)(int64_t);
};

constexpr Number<SendVideoType> kSendVideo[] = {
    {StatsReport::kStatsValueNamePacketsLost, &SendVideoType::set_packetslost},
    {StatsReport::kStatsValueNameBytesSent, &SendVideoType::set_bytessent},
    {StatsReport::kStatsValueNamePacketsSent, &SendVideoType::set_packetssent},
    {StatsReport::kStatsValueNameAvgEncodeMs, &SendVideoType::set_googavgencodems},
    {StatsReport::kStatsValueNameEncodeUsagePercent, &SendVideoType::set_googencodeusagepercent},
    {StatsReport::kStatsValueNameFirsReceived, &SendVideoType::set_googfirsreceived},
    {StatsReport::kStatsValueNameFrameHeightSent, &SendVideoType::set_googframeheightsent},
    {StatsReport::kStatsValueNameFrameRateInput, &SendVideoType::set_googframerateinput},
    {StatsReport::kStatsValueNameFrameRateSent, &SendVideoType::set_googframeratesent},
    {StatsReport::kStatsValueNameFrameWidthSent, &SendVideoType::set_googframewidthsent},
    {StatsReport::kStatsValueNameNacksReceived, &SendVideoType::set_goognacksreceived},
    {StatsReport::kStatsValueNamePlisReceived, &SendVideoType::set_googplisreceived},
    {StatsReport::kStatsValueNameRtt, &SendVideoType::set_googrtt},
};

constexpr Number<RecvVideoType> kRecvVideo[] = {
    {StatsReport::kStatsValueNameBytesReceived, &RecvVideoType::set_bytesreceived},
    {StatsReport::kStatsValueNamePacketsLost, &RecvVideoType::set_packetslost},
    {StatsReport::kStatsValueNamePacketsReceived, &RecvVideoType::set_packetsreceived},
    {StatsReport::kStatsValueNameCurrentDelayMs, &RecvVideoType::set_googcurrentdelayms},
    {StatsReport::kStatsValueNameDecodeMs, &RecvVideoType::set_googdecodems},
    {StatsReport::kStatsValueNameFirsSent, &RecvVideoType::set_googfirssent},
    {StatsReport::kStatsValueNameFrameHeightReceived, &RecvVideoType::set_googframeheightreceived},
    {StatsReport::kStatsValueNameFrameRateDecoded, &RecvVideoType::set_googframeratedecoded},
    {StatsReport::kStatsValueNameFrameRateOutput, &RecvVideoType::set_googframerateoutput},
    {StatsReport::kStatsValueNameFrameRateReceived, &RecvVideoType::set_googframeratereceived},
    {StatsReport::kStatsValueNameFrameWidthReceived, &RecvVideoType::set_googframewidthreceived},
    {StatsReport::kStatsValueNameJitterBufferMs, &RecvVideoType::set_googjitterbufferms},
    {StatsReport::kStatsValueNameMaxDecodeMs, &RecvVideoType::set_googmaxdecodems},
    {StatsReport::kStatsValueNameMinPlayoutDelayMs, &RecvVideoType::set_googminplayoutdelayms},
    {StatsReport::kStatsValueNameNacksSent, &RecvVideoType::set_goognackssent},
    {StatsReport::kStatsValueNamePlisSent, &RecvVideoType::set_googplissent},
    {StatsReport::kStatsValueNameRenderDelayMs, &RecvVideoType::set_googrenderdelayms},
    {StatsReport::kStatsValueNameTargetDelayMs, &RecvVideoType::set_googtargetdelayms},
};

constexpr Number<SendAudioType> kSendAudio[] = {
    {StatsReport::kStatsValueNameAudioInputLevel, &SendAudioType::set_audioinputlevel},
    {StatsReport::kStatsValueNameBytesSent, &SendAudioType::set_bytessent},
    {StatsReport::kStatsValueNamePacketsSent, &SendAudioType::set_packetssent},
};

constexpr Number<RecvAudioType> kRecvAudio[] = {
    {StatsReport::kStatsValueNameAudioOutputLevel, &RecvAudioType::set_audiooutputlevel},
    {StatsReport::kStatsValueNamePacketsLost, &RecvAudioType::set_packetslost},
    {StatsReport::kStatsValueNameBytesReceived, &RecvAudioType::set_bytesreceived},
    {StatsReport::kStatsValueNamePacketsReceived, &RecvAudioType::set_packetsreceived},
    {StatsReport::kStatsValueNameCurrentDelayMs, &RecvAudioType::set_googcurrentdelayms},
    {StatsReport::kStatsValueNameExpandRate, &RecvAudioType::set_googexpandrate},
    {StatsReport::kStatsValueNameJitterBufferMs, &RecvAudioType::set_googjitterbufferms},
    {StatsReport::kStatsValueNameJitterReceived, &RecvAudioType::set_googjitterreceived},
    {StatsReport::kStatsValueNamePreferredJitterBufferMs, &RecvAudioType::set_googpreferredjitterbufferms},
};

constexpr Number<CandidateType> kCandidate[] = {
    {StatsReport::kStatsValueNameBytesReceived, &CandidateType::set_bytesreceived},
    {StatsReport::kStatsValueNameBytesSent, &CandidateType::set_bytessent},
    {StatsReport::kStatsValueNamePacketsSent, &CandidateType::set_packetssent},
    {StatsReport::kStatsValueNameRtt, &CandidateType::set_googrtt},
};

template <typename Record, size_t kCount>
void fill(Record& record, const StatsReport& report, const Number<Record> (&numbers)[kCount]) {
  for (const Number<Record>& number : numbers) (record.*number.set)(numberOf(report, number.name));
}

template <typename Record, size_t kCount>
void fillStream(Record& record, const StatsReport& report, const Number<Record> (&numbers)[kCount]) {
  record.set_timestamp(static_cast<int64_t>(report.timestamp()));
  record.set_ssrc(numberOf(report, StatsReport::kStatsValueNameSsrc));
  record.set_googtrackid(textOf(report, StatsReport::kStatsValueNameTrackId));
  record.set_googcodecname(textOf(report, StatsReport::kStatsValueNameCodecName));
  record.set_transportid(textOf(report, StatsReport::kStatsValueNameTransportId));
  fill(record, report, numbers);
}

}  // namespace

StatisticMediaInfo sampleOfConnection(const EngineStatistics& statistics) {
  StatisticMediaInfo info;
  info.set_event_type(statistic_pdu::candidate);
  CandidateType& candidate = *info.mutable_candidate();
  candidate.set_timestamp(statistics.timestamp);
  candidate.set_googactiveconnection(statistics.isConnected);
  if (!statistics.pair) return info;
  const StatsReport& pair = *statistics.pair;
  fill(candidate, pair, kCandidate);
  candidate.set_googwritable(flagOf(pair, StatsReport::kStatsValueNameWritable));
  candidate.set_googchannelid(textOf(pair, StatsReport::kStatsValueNameChannelId));
  candidate.set_googlocaladdress(textOf(pair, StatsReport::kStatsValueNameLocalAddress));
  candidate.set_googlocalcandidatetype(textOf(pair, StatsReport::kStatsValueNameLocalCandidateType));
  candidate.set_googremoteaddress(textOf(pair, StatsReport::kStatsValueNameRemoteAddress));
  candidate.set_googremotecandidatetype(textOf(pair, StatsReport::kStatsValueNameRemoteCandidateType));
  candidate.set_googtransporttype(textOf(pair, StatsReport::kStatsValueNameTransportType));
  return info;
}

StreamSample sampleOfStream(const StatsReport& stream) {
  StreamSample sample = {.trackId = textOf(stream, StatsReport::kStatsValueNameTrackId),
                         .ssrc = numberOf(stream, StatsReport::kStatsValueNameSsrc)};
  StatisticMediaInfo& info = sample.info;
  const bool isSound = textOf(stream, StatsReport::kStatsValueNameMediaType) == "audio";
  if (isSound && isSent(stream)) {
    info.set_event_type(statistic_pdu::send_audio);
    fillStream(*info.mutable_send_audio(), stream, kSendAudio);
    info.mutable_send_audio()->set_googtypingnoisestate(false);  // Nobody listens for it.
  } else if (isSound) {
    info.set_event_type(statistic_pdu::recv_audio);
    fillStream(*info.mutable_recv_audio(), stream, kRecvAudio);
  } else if (isSent(stream)) {
    info.set_event_type(statistic_pdu::send_video);
    fillStream(*info.mutable_send_video(), stream, kSendVideo);
    info.mutable_send_video()->set_googcpulimitedresolution(
        flagOf(stream, StatsReport::kStatsValueNameCpuLimitedResolution));
  } else {
    info.set_event_type(statistic_pdu::recv_video);
    fillStream(*info.mutable_recv_video(), stream, kRecvVideo);
  }
  return sample;
}

}  // namespace rtcimp
