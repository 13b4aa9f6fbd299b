#ifndef WYL_STREAM_FIELDTRIALS_H_
#define WYL_STREAM_FIELDTRIALS_H_

#include <string>

/// Switches for features of the media engine and of what the kit adds to it. They hold for the whole process; any
/// thread may call these functions.
namespace rtcimp {

bool IsFieldTrialEnabled(const std::string& name);

/// "WebRTC-RsFEC", forward error correction that survives bursts of losses. On from the start, for the rooms whose
/// server knows it. Without it no room that is joined afterwards has any.
void EnableRsFecFieldTrial(bool enable);

/// Switches one trial in a list as the media engine writes them: "<name>/Enabled/<name>/Disabled/".
void SetFieldTrialEnabled(std::string& trials, const std::string& trial, bool enable);

}  // namespace rtcimp

#endif  // WYL_STREAM_FIELDTRIALS_H_
