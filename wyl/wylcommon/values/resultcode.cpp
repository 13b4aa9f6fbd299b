/*
 * Gives result codes their values and messages from one list, `WYL_RESULTS`. The list takes two
 * macros as arguments and is expanded twice with different ones: first into constants inside
 * `extern "C"`, then into the rows of `kMessages`, which `getErrorMessage` searches. A constant
 * and its message thus can't drift apart, and a new code needs one new entry in the list. An entry
 * under `SERVICE` reaches the table but gets no constant. Nothing here changes at run time, so
 * there is no state to guard and no order of calls to keep.
 */
#include "wyl/resultcode.h"

#include "wyl/iwylengine.h"

/// Every result code once: RESULT has a constant, SERVICE is a code of the service that only has a message.
#define WYL_RESULTS(RESULT, SERVICE)                                                                 \
  RESULT(0, WYL_Success, "")                                                                         \
  RESULT(999, WYL_Error_NoNativeobject, "")                                                          \
  RESULT(1080, WYL_Error_Importer_Video_Failure, "")                                                 \
  RESULT(1081, WYL_Error_Importer_Audio_Failure, "")                                                 \
  RESULT(1082, WYL_Error_Importer_BeKicked, "")                                                      \
  RESULT(1000, WYL_Error_General, "general failure")                                                 \
  RESULT(1001, WYL_Failture, "function logic failed")                                                \
  RESULT(1002, WYL_Error_Not_Initialized, "instance is not initialized")                             \
  RESULT(1003, WYL_Error_Already_Initialized, "instance is already initialized")                     \
  RESULT(1004, WYL_Error_Not_Implemented, "function is not implemented")                             \
  RESULT(1005, WYL_Error_Null_Pointer, "pointer is null")                                            \
  RESULT(1006, WYL_Error_UnExpected, "unexpected error occurs")                                      \
  RESULT(1007, WYL_Error_Out_Of_Memory, "memory allocation failed")                                  \
  RESULT(1008, WYL_Error_Invalid_Arg, "illegal argument")                                            \
  RESULT(1009, WYL_Error_Not_Available, "operation can't complete due to an unavailable resource")   \
  RESULT(1011, WYL_Error_Not_Found, "cann't found")                                                  \
  RESULT(1014, WYL_Error_TimeOut, "time out")                                                        \
  RESULT(1015, WYL_Error_Wrong_Status, "instance is in wrong status")                                \
  RESULT(1016, WYL_Error_Network_Failure, "network failure")                                         \
  RESULT(1017, WYL_Error_No_Token, "no token")                                                       \
  RESULT(1018, WYL_Error_ImageConvert_Failed, "video input: image convert failed")                   \
  RESULT(1019, WYL_Error_Morebuff_Needed, "need more buff")                                          \
  RESULT(1020, WYL_Error_DeviceOccupied, "device already occupied")                                  \
  RESULT(1021, WYL_Error_Operation_Completed, "operation has done")                                  \
  RESULT(1026, WYL_Error_Cluster_Invalid, "mcu_url is empty in Cluster version mcu")                 \
  RESULT(1027, WYL_Error_McuConnection_Failure, "mcu connection failure")                            \
  RESULT(1028, WYL_Error_Video_NotSupportResolution,                                                 \
         "publish or priview or setOption(eo_camera_capability_default) not support resolution")     \
  RESULT(1029, WYL_Error_Room_Close, "room closed")                                                  \
  RESULT(1030, WYL_Error_Stream_Connection_TimeOut, "stream connection timeout")                     \
  RESULT(1031, WYL_Error_Rest_GetMcu_Failure, "get_mcu failed in cluster server")                    \
  RESULT(1032, WYL_Error_Net_ChannelSignal_Failure, "room signal channel connect failed")            \
  RESULT(1033, WYL_Error_Net_ChannelData_Failure, "room data channel connect failed")                \
  RESULT(1034, WYL_Error_Waiting_Data, "no data, wait for data ok")                                  \
  RESULT(401, WYL_Error_Unauthorized, "client is unauthorized")                                      \
  RESULT(402, WYL_Error_Rejoin, "client is rejoin error")                                            \
  RESULT(404, WYL_Error_Room_None, "room not found")                                                 \
  RESULT(406, WYL_Error_Mcu_NoRegister, "mcu not register")                                          \
  RESULT(407, WYL_Error_Rest_InvalidParam, "http request param invalid")                             \
  RESULT(408, WYL_Error_Rest_Notsupported, "http request not supported")                             \
  RESULT(409, WYL_Error_Rest_TimeOut, "http request timeout")                                        \
  RESULT(410, WYL_Error_Server_NoAvailable, "none available server")                                 \
  RESULT(411, WYL_Error_Server_OutofMaxUser, "server out of max user")                               \
  RESULT(412, WYL_Error_Server_BoxVersion, "server is box version")                                  \
  RESULT(413, WYL_Error_Room_InUsed, "room is in used")                                              \
  RESULT(414, WYL_Error_Schedule_Failed, "schedule service not available")                           \
  RESULT(415, WYL_Error_NoMcu_ByRoomId, "none mcu for roomId")                                       \
  RESULT(416, WYL_Error_NoRoom_InMcu, "mcu not found room")                                          \
  RESULT(417, WYL_Error_Mcu_Offline, "mcu is offline")                                               \
  RESULT(418, WYL_Error_Master_RpcTimeout, "master rpc timeout")                                     \
  RESULT(419, WYL_Error_Cluster_NoMaster, "cluster have no master")                                  \
  RESULT(420, WYL_Error_Cluster_Error, "cluster error")                                              \
  RESULT(421, WYL_Error_Server_NotLeader, "server is not leader")                                    \
  RESULT(422, WYL_Error_Server_McuNone, "mcu server is not exist")                                   \
  SERVICE(434, "outgoing assistant stream connect failed")                                           \
  SERVICE(436, "too new version of sdk")                                                             \
  SERVICE(445, "the host is not in the room")                                                        \
  RESULT(503, WYL_Error_Service_Unavailable, "service unavailable")                                  \
  RESULT(504, WYL_Error_Server_TimeOut, "server time out")                                           \
  RESULT(505, WYL_Error_Version_Invalid, "version not support")                                      \
  RESULT(506, WYL_Error_Server_OutofUser, "server out of user")                                      \
  RESULT(507, WYL_Error_Room_OutofUser, "room out of max user")                                      \
  RESULT(601, WYL_Error_RoomId_Invalid, "app room id invalid ")                                      \
  RESULT(602, WYL_Error_Auth_Failed, "authentication failed")                                        \
  RESULT(612, WYL_Error_GetMcu_NoRoom, "get mcu not found room")                                     \
  RESULT(613, WYL_Error_Proxy_UpConn_Failed, "mcu proxy connect up server failed")                   \
  RESULT(700, WYL_Error_Database_Error, "database error")                                            \
  RESULT(701, WYL_Error_Server_NoPermition, "function no permission")                                \
  RESULT(800, WYL_Error_Room_OutofVideo, "room out of max video")                                    \
  RESULT(801, WYL_Error_Room_OutofAudio, "room out of max audio")                                    \
  RESULT(802, WYL_Error_Duplicate_Publish, "duplicate publish")                                      \
  RESULT(803, WYL_Error_Room_ErrToken, "room token invalid")                                         \
  RESULT(804, WYL_Error_User_DuplicateJoin, "duplicate userid join, kick off prejoin user")          \
  RESULT(805, WYL_Error_Server_InternalError, "server internal error")                               \
  RESULT(806, WYL_Error_Server_DBConnTimeout, "server database connection timeout")                  \
  RESULT(807, WYL_Error_User_DataConnection_Failed, "data connection connect failed, kick off user") \
  RESULT(808, WYL_Error_Room_KickoffBySomeone, "kick off user by someone")                           \
  RESULT(810, WYL_Error_Room_closed, "closed room kick off user")

extern "C" {
// Turns an entry into one definition, as in `const int WYL_Error_TimeOut = 1014;`. The semicolon
// belongs to the macro because the list puts nothing between its entries. In C++ a `const` at
// namespace scope is visible in its own file only, unless an earlier declaration says `extern`,
// and the braces of `extern "C"` don't change that. A constant that other files link to thus needs
// such a declaration before this point.
#define DEFINE_CONSTANT(code, name, message) const int name = code;
// Swallows an entry that has only a message: 434 leaves no trace among the constants. The macro
// must exist all the same, since the list calls its second argument for such entries.
#define NO_CONSTANT(code, message)
// The values are literals, so the constants are set before any initialiser runs, and globals
// elsewhere can rely on them. Two entries with one name would stop the build here; two with one
// number would not.
WYL_RESULTS(DEFINE_CONSTANT, NO_CONSTANT)
#undef DEFINE_CONSTANT
#undef NO_CONSTANT
}

namespace qelv::wyl {
namespace {

// `message` points to a string literal, which lives as long as the program, so a row owns nothing
// and needs no clean-up.
struct Row {
  int code;
  const char* message;
};

// Drops the name and keeps the number and the text: the entry for 1014 becomes `{1014, "time
// out"},`. The comma after the last row is allowed in an initialiser list.
#define MESSAGE_OF_CONSTANT(code, name, message) {code, message},
// Makes the same kind of row, without a name to drop. That is how 434, 436 and 445 get a message.
#define MESSAGE_ONLY(code, message) {code, message},
// The rows keep the order of the list, which is not sorted: 999 is followed by 1080, and 1034 by
// 401. A binary search would need them sorted first. The array takes its length from the list, so
// no count has to be kept up with it.
constexpr Row kMessages[] = {WYL_RESULTS(MESSAGE_OF_CONSTANT, MESSAGE_ONLY)};
#undef MESSAGE_OF_CONSTANT
#undef MESSAGE_ONLY

}  // namespace

// Looks a code up by its number alone, so codes without a constant work too: 1014 gives "time out"
// and 445 gives "the host is not in the room". The answer is a new string that belongs to the
// caller.
std::string IWYLEngine::getErrorMessage(int code) {
  for (const Row& row : kMessages) {
    // The first row with the number wins. Were a number listed twice, the later text could never
    // be returned.
    if (row.code == code) return row.message;
  }
  // A number that is not in the list, such as 1010, ends here. The result is the same as for 0,
  // 999 and 1080 to 1082, whose messages are empty, so an empty text proves neither success nor an
  // unknown code.
  return "";
}

}  // namespace qelv::wyl
