#ifndef WYL_WYLCOMMON_VALUES_RETURNTIMES_H_
#define WYL_WYLCOMMON_VALUES_RETURNTIMES_H_

#include "api/units/time_delta.h"

/// How long the kit waits for what brings a lost room back: the line to its server, its media, and the people in it.
/// docs/returning.md tells who notices what and who acts. These times depend on each other: see the end.
namespace rtcimp::returning {

using webrtc::TimeDelta;

// The line to the room server.

/// The server is asked for a sign of life so often as soon as two answers are missing.
inline constexpr TimeDelta kHurriedPings = TimeDelta::Seconds(1);
/// Whoever has sent something and has heard nothing for so long, takes the server for silent.
inline constexpr TimeDelta kSilence = TimeDelta::Millis(2500);
/// The answer to a join comes sooner, as a rule. Otherwise another session is made: if that stands first, the server
/// has left the one that was ready.
inline constexpr TimeDelta kLateAnswer = TimeDelta::Millis(500);
/// So long a client leaves a server alone that has closed its TCP connection: it may be starting anew.
inline constexpr TimeDelta kPauseAfterClose = TimeDelta::Seconds(3);
/// So long the session tries to reconnect by itself, unless `ro_reconnect_timeout` says otherwise or the server allows
/// less.
inline constexpr TimeDelta kReconnecting = TimeDelta::Seconds(15);

// The room.

/// A join that has no answer by then has failed.
inline constexpr TimeDelta kJoin = TimeDelta::Seconds(10);
/// So long an invitation without an answer may still reach the server, where it would end the stay that has followed.
inline constexpr TimeDelta kLateInvitation = TimeDelta::Seconds(120);
/// Attempts to join do not begin more often than that, for the sake of the service.
inline constexpr TimeDelta kBetweenJoins = TimeDelta::Seconds(1);
/// So long the kit tries to join a lost room anew, unless `ro_rejoin_window` says otherwise.
inline constexpr TimeDelta kWindow = TimeDelta::Seconds(60);

// The media.

/// The ICE connection forgets that its way is silent after so long, and goes on trying it. The media engine would give
/// the connection up after `kPatienceOfEngine`, and would need new keys.
inline constexpr TimeDelta kSilentWay = TimeDelta::Seconds(10);
inline constexpr TimeDelta kPatienceOfEngine = TimeDelta::Seconds(15);
/// When no media come for so long, ICE begins anew: that needs nobody's help.
inline constexpr TimeDelta kBeforeNewWay = TimeDelta::Seconds(3);
/// When none come for so long but the room server is there, the media server has forgotten this client, which asks for
/// new keys. Some servers tell the others that it has left and come back. The first connection is given up sooner:
/// there is nothing to lose. Each time that new keys were in vain, the next time is twice as long, up to the longest.
inline constexpr TimeDelta kBeforeNewKeys = TimeDelta::Seconds(6), kBeforeNewKeysForJoin = TimeDelta::Seconds(5);
inline constexpr TimeDelta kLongestBeforeNewKeys = TimeDelta::Seconds(30);
/// A connection that does not stand by then counts as lost. The kit goes on trying.
inline constexpr TimeDelta kConnecting = TimeDelta::Seconds(20);
/// A call to publish or subscribe waits so long for a connection.
inline constexpr TimeDelta kCallWithoutConnection = TimeDelta::Seconds(20);
/// A connection whose handshake has failed, or whose descriptions the engine refuses, is made anew after so long. The
/// time doubles from the first to the longest.
inline constexpr TimeDelta kAfterFailedHandshake = TimeDelta::Seconds(5);
inline constexpr TimeDelta kBeforeRenewal = TimeDelta::Seconds(1), kLongestBeforeRenewal = TimeDelta::Seconds(30);
/// A request about media is sent again after so long, and so often at most while there is no line to the server.
inline constexpr TimeDelta kBetweenRequests = TimeDelta::Millis(2500);
inline constexpr int kMostRequests = 24;
/// What others had published and the room does not announce anew, is given up so long after the loss, or sooner when
/// media flow again: then whoever still publishes has said so.
inline constexpr TimeDelta kLostMedia = TimeDelta::Seconds(60), kLostMediaOnceConnected = TimeDelta::Seconds(5);

// The people.

/// Who is missing after a return has left, but not before the room's lists are complete. After a restart of the server
/// everybody comes back, each with a list of his own.
inline constexpr TimeDelta kMissingPeople = TimeDelta::Seconds(30), kAfterLastList = TimeDelta::Seconds(6);

// What has to hold between them.

static_assert(kSilence > 2 * kHurriedPings, "a server that answers the second hurried ping is not silent");
static_assert(kBeforeNewKeys > kSilence, "by then it is known whether the room server is there");
static_assert(kBeforeNewKeys >= 2 * kBeforeNewWay, "another way has as much time as the former one had");
static_assert(kCallWithoutConnection >= kConnecting, "no call fails while its connection is still in time");
static_assert(kAfterLastList >= 2 * kPauseAfterClose, "others may try twice before they count as missing");
static_assert(kMissingPeople > kAfterLastList);
static_assert(kWindow > kReconnecting, "there is time to join anew after the session has given up");
static_assert(kMostRequests * kBetweenRequests >= kWindow, "a request outlasts any loss that the room outlasts");
static_assert(kLostMedia >= kWindow, "media outlast any loss that the room outlasts");
static_assert(kSilentWay < kPatienceOfEngine, "the way forgets before the engine gives up");

}  // namespace rtcimp::returning

#endif  // WYL_WYLCOMMON_VALUES_RETURNTIMES_H_
