#include "wyl/wylbase/peerconnection/statistics/streamsessionstats.h"

#include <algorithm>
#include <vector>

#include "rtc_base/thread.h"
#include "rtc_base/time_utils.h"
#include "wyl/log/log.h"
#include "wyl/resultcode.h"
#include "wyl/wylbase/peerconnection/statistics/statisticsamples.h"

namespace rtcimp {
namespace {

using qelv::wyl::MediaStats;
using qelv::wyl::NetworkStats;
using qelv::wyl::StreamType;

constexpr int64_t kInterval = 1000;
constexpr int kTick = 1;  // A timer.

constexpr int kMillisecondsInPacket = 20;
constexpr char kSound[] = "audio";  // As `MediaStats` call it.

/// The service knows the first sample of a stream as its second one.
constexpr int64_t kBeforeFirstSample = 1;

}  // namespace

void StreamSessionStats::resetConnection(rtc::scoped_refptr<webrtc::PeerConnectionInterface> connection) {
  if (connection == connection_) return;
  connection_ = std::move(connection);
  clear();
  start();
}

void StreamSessionStats::enableStats(Reader reader, bool enable) {
  const bool wasRead = !readers_.empty();
  if (enable) {
    readers_.insert(reader);
  } else {
    readers_.erase(reader);
  }
  const bool isRead = !readers_.empty();
  if (isRead == wasRead) return;
  WYL_LOG_OF(this, INFO) << (isRead ? "start. net{ bps:r s l lr ls byte:r s  pkt:r s l lr ls}" : "stop.");
  clear();
  start();
}

void StreamSessionStats::clear() {
  published_.reset();
  records_.clear();
  room_ = {};
  sound_ = {};
}

/// Also to begin anew, with another interval.
void StreamSessionStats::start() {
  tasks_.cancel(kTick);
  if (connection_ && (!readers_.empty() || !watchedUser_.empty())) tick();
}

void StreamSessionStats::tick() {
  const int64_t now = rtc::TimeMillis();
  const auto interval = webrtc::TimeDelta::Millis(watchedUser_.empty() ? kInterval : watchInterval_);
  tasks_.postDelayed(kTick, rtc::Thread::Current(), interval, [this] { tick(); });

  const ConnectionReport report = reportOf(*connection_);
  if (!readers_.empty() && (!published_ || now - *published_ >= kInterval)) publish(report, now);
  if (!watchedUser_.empty()) tellSoundTime(report);  // Who hears it may switch this off.
}

void StreamSessionStats::publish(const ConnectionReport& report, int64_t now) {
  Records records = recordsFrom(report, now);
  for (const auto& [ssrc, ended] : records_) {
    room_.ended += ended.stats;
    if (ended.stats.media_type == kSound) sound_.ended += ended.stats;
  }
  records_ = std::move(records);
  publishRoom(report, now);
  publishSound(now);
  if (room_.stats.bps_received == 0 && room_.stats.bps_sent == 0) {
    // While the connection is lost, the engine goes on counting what streams would send.
    resetRates(sound_.stats);
    for (auto& [ssrc, record] : records_) resetRates(record.stats);
  }
  const int64_t interval = now - std::exchange(published_, now).value_or(now);
  if (readers_.count(Reader::log) != 0) logRecords(interval);
}

/// Takes those that go on from the present records.
StreamSessionStats::Records StreamSessionStats::recordsFrom(const ConnectionReport& report, int64_t now) {
  Records records;
  for (const StreamReport& stream : report.streams) {
    const std::optional<StreamId> owner = streamOfTrack_(stream.trackId);
    if (!owner) continue;
    const std::pair key(stream.isSent, stream.ssrc);
    Record& record = records[key];
    if (auto present = records_.extract(key)) record = std::move(present.mapped());
    record.stream = *owner;
    record.stats = stream.stats;
    if (record.stats.rtt == 0) record.stats.rtt = report.stats.rtt;
    record.rates.calc(record.stats, now);
  }
  return records;
}

void StreamSessionStats::publishRoom(const ConnectionReport& report, int64_t now) {
  if (!report.isConnected) return resetRates(room_.stats);  // What was counted before stays.
  NetworkStats streams = room_.ended;
  for (const auto& [ssrc, record] : records_) streams += record.stats;
  room_.stats = report.stats;
  room_.stats.packets_received = streams.packets_received;
  room_.stats.packets_lost = streams.packets_lost;
  room_.stats.packets_lost_received = streams.packets_lost_received;
  room_.stats.packets_lost_sent = streams.packets_lost_sent;
  room_.rates.calc(room_.stats, now);
}

void StreamSessionStats::publishSound(int64_t now) {
  MediaStats& total = sound_.stats;
  total.reset();
  total.media_type = kSound;
  total += sound_.ended;
  for (const auto& [ssrc, record] : records_) {
    const MediaStats& stats = record.stats;
    if (stats.media_type != kSound) continue;
    total += stats;
    if (total.codec_name.empty() || stats.audio_input_level > 0) total.codec_name = stats.codec_name;
    total.audio_input_level = std::max(total.audio_input_level, stats.audio_input_level);
    total.audio_output_level = std::max(total.audio_output_level, stats.audio_output_level);
  }
  sound_.rates.calc(total, now);
}

void StreamSessionStats::logRecords(int64_t interval) const {
  for (const auto& [ssrc, record] : records_) {
    WYL_LOG_OF(this, INFO) << "stream stats: item:" << record.stream.media.deviceId << toString(record.stats);
  }
  WYL_LOG_OF(this, INFO) << "stream stats: ts:" << interval / 1000 << toString(room_.stats);
}

const StreamSessionStats::Record* StreamSessionStats::find(const std::string& deviceId, StreamType stream) const {
  const auto found = std::find_if(records_.begin(), records_.end(), [&](const auto& entry) {
    const StreamId& candidate = entry.second.stream;
    return candidate.media.deviceId == deviceId && candidate.type == stream;
  });
  return found != records_.end() ? &found->second : nullptr;
}

MediaStats StreamSessionStats::getMediaStats(const std::string& id, StreamType stream) const {
  const Record* record = find(id, stream);
  if (!record && id == switched_.first) record = find(switched_.second, stream);
  if (record) return record->stats;
  for (const auto& [ssrc, sound] : records_) {
    if (sound.stats.media_type == kSound && sound.stream.media.userId == id) return sound.stats;
  }
  return {};
}

void StreamSessionStats::switchMediaStatsId(const std::string& fromId, const std::string& toId) {
  switched_ = {fromId, toId};
  for (auto& [ssrc, record] : records_) {
    if (record.stream.media.deviceId == fromId) record.stream.media.deviceId = toId;
  }
}

int StreamSessionStats::GetPduStatisticInfo(statistic_pdu::StatisticDataInfo& report) {
  if (!connection_) return WYL_Error_Wrong_Status;
  statistic_pdu::StatisticMediaInfo connection;
  std::vector<StreamSample> streams;
  readStatistics(*connection_, [&](const EngineStatistics& statistics) {
    connection = sampleOfConnection(statistics);
    for (const webrtc::StatsReport* const stream : statistics.streams) streams.push_back(sampleOfStream(*stream));
  });

  connection.set_seq_num(++sampleNumbers_[0]);
  *report.add_data_infos() = std::move(connection);
  for (StreamSample& sample : streams) {
    const std::optional<StreamId> owner = streamOfTrack_(sample.trackId);
    if (!owner) continue;
    sample.info.set_device_id(owner->media.deviceId);
    sample.info.set_seq_num(++sampleNumbers_.try_emplace(sample.ssrc, kBeforeFirstSample).first->second);
    *report.add_data_infos() = std::move(sample.info);
  }
  return WYL_Success;
}

bool StreamSessionStats::startStaticTTS(const std::string& userId, uint32_t interval) {
  if (userId.empty() || interval == 0) return false;
  if (userId != watchedUser_) uncounted_ = heard_;
  watchedUser_ = userId;
  watchInterval_ = interval;
  start();
  return true;
}

void StreamSessionStats::stopStaticTTS(bool reset) {
  if (reset) heard_ = {};
  uncounted_ = heard_;
  watchedUser_.clear();
  start();
}

void StreamSessionStats::tellSoundTime(const ConnectionReport& report) {
  for (const StreamReport& stream : report.streams) {
    if (stream.isSent || stream.stats.media_type != kSound) continue;
    const std::optional<StreamId> owner = streamOfTrack_(stream.trackId);
    if (!owner || owner->media.userId != watchedUser_) continue;
    heard_ = {stream.ssrc, static_cast<uint32_t>(stream.stats.packets_received + stream.stats.packets_lost_received)};
    if (uncounted_.ssrc != heard_.ssrc || uncounted_.packets > heard_.packets) uncounted_ = {};  // It has begun anew.
    return tellSoundTime_((heard_.packets - uncounted_.packets) * kMillisecondsInPacket);
  }
}

}  // namespace rtcimp
