#ifndef WYL_RESULTCODE_H_
#define WYL_RESULTCODE_H_

#include "wyl/export.h"

/// Result codes of every call and callback, usable from C and C++. 0 is success, codes from 1000 are raised by the kit,
/// codes from 401 to 810 come from the service. `qelv::wyl::IWYLEngine::getErrorMessage` gives their English text.

#ifdef __cplusplus
extern "C" {
#endif

WYL_API extern const int WYL_Success;              /* 0 */
WYL_API extern const int WYL_Error_NoNativeobject; /* 999: a wrapper object has no native object behind it */

/* Raised by the kit. */
WYL_API extern const int WYL_Error_General;                    /* 1000: of boards, drawings, pictures, reports */
WYL_API extern const int WYL_Failture;                         /* 1001 */
WYL_API extern const int WYL_Error_Not_Initialized;            /* 1002 */
WYL_API extern const int WYL_Error_Already_Initialized;        /* 1003 */
WYL_API extern const int WYL_Error_Not_Implemented;            /* 1004 */
WYL_API extern const int WYL_Error_Null_Pointer;               /* 1005 */
WYL_API extern const int WYL_Error_UnExpected;                 /* 1006 */
WYL_API extern const int WYL_Error_Out_Of_Memory;              /* 1007 */
WYL_API extern const int WYL_Error_Invalid_Arg;                /* 1008 */
WYL_API extern const int WYL_Error_Not_Available;              /* 1009 */
WYL_API extern const int WYL_Error_Not_Found;                  /* 1011 */
WYL_API extern const int WYL_Error_TimeOut;                    /* 1014 */
WYL_API extern const int WYL_Error_Wrong_Status;               /* 1015 */
WYL_API extern const int WYL_Error_Network_Failure;            /* 1016 */
WYL_API extern const int WYL_Error_No_Token;                   /* 1017 */
WYL_API extern const int WYL_Error_ImageConvert_Failed;        /* 1018 */
WYL_API extern const int WYL_Error_Morebuff_Needed;            /* 1019 */
WYL_API extern const int WYL_Error_DeviceOccupied;             /* 1020 */
WYL_API extern const int WYL_Error_Operation_Completed;        /* 1021 */
WYL_API extern const int WYL_Error_Cluster_Invalid;            /* 1026 */
WYL_API extern const int WYL_Error_McuConnection_Failure;      /* 1027 */
WYL_API extern const int WYL_Error_Video_NotSupportResolution; /* 1028 */
WYL_API extern const int WYL_Error_Room_Close;                 /* 1029 */
WYL_API extern const int WYL_Error_Stream_Connection_TimeOut;  /* 1030 */
WYL_API extern const int WYL_Error_Rest_GetMcu_Failure;        /* 1031 */
WYL_API extern const int WYL_Error_Net_ChannelSignal_Failure;  /* 1032 */
WYL_API extern const int WYL_Error_Net_ChannelData_Failure;    /* 1033 */
WYL_API extern const int WYL_Error_Waiting_Data;               /* 1034 */
WYL_API extern const int WYL_Error_Importer_Video_Failure;     /* 1080 */
WYL_API extern const int WYL_Error_Importer_Audio_Failure;     /* 1081 */
WYL_API extern const int WYL_Error_Importer_BeKicked;          /* 1082 */

/* Passed on from the service. */
WYL_API extern const int WYL_Error_Unauthorized;               /* 401 */
WYL_API extern const int WYL_Error_Rejoin;                     /* 402 */
WYL_API extern const int WYL_Error_Room_None;                  /* 404 */
WYL_API extern const int WYL_Error_Mcu_NoRegister;             /* 406 */
WYL_API extern const int WYL_Error_Rest_InvalidParam;          /* 407 */
WYL_API extern const int WYL_Error_Rest_Notsupported;          /* 408 */
WYL_API extern const int WYL_Error_Rest_TimeOut;               /* 409 */
WYL_API extern const int WYL_Error_Server_NoAvailable;         /* 410 */
WYL_API extern const int WYL_Error_Server_OutofMaxUser;        /* 411 */
WYL_API extern const int WYL_Error_Server_BoxVersion;          /* 412 */
WYL_API extern const int WYL_Error_Room_InUsed;                /* 413 */
WYL_API extern const int WYL_Error_Schedule_Failed;            /* 414 */
WYL_API extern const int WYL_Error_NoMcu_ByRoomId;             /* 415 */
WYL_API extern const int WYL_Error_NoRoom_InMcu;               /* 416 */
WYL_API extern const int WYL_Error_Mcu_Offline;                /* 417 */
WYL_API extern const int WYL_Error_Master_RpcTimeout;          /* 418 */
WYL_API extern const int WYL_Error_Cluster_NoMaster;           /* 419 */
WYL_API extern const int WYL_Error_Cluster_Error;              /* 420 */
WYL_API extern const int WYL_Error_Server_NotLeader;           /* 421 */
WYL_API extern const int WYL_Error_Server_McuNone;             /* 422 */
WYL_API extern const int WYL_Error_Service_Unavailable;        /* 503 */
WYL_API extern const int WYL_Error_Server_TimeOut;             /* 504 */
WYL_API extern const int WYL_Error_Version_Invalid;            /* 505 */
WYL_API extern const int WYL_Error_Server_OutofUser;           /* 506 */
WYL_API extern const int WYL_Error_Room_OutofUser;             /* 507 */
WYL_API extern const int WYL_Error_RoomId_Invalid;             /* 601 */
WYL_API extern const int WYL_Error_Auth_Failed;                /* 602 */
WYL_API extern const int WYL_Error_GetMcu_NoRoom;              /* 612 */
WYL_API extern const int WYL_Error_Proxy_UpConn_Failed;        /* 613 */
WYL_API extern const int WYL_Error_Database_Error;             /* 700 */
WYL_API extern const int WYL_Error_Server_NoPermition;         /* 701 */
WYL_API extern const int WYL_Error_Room_OutofVideo;            /* 800 */
WYL_API extern const int WYL_Error_Room_OutofAudio;            /* 801 */
WYL_API extern const int WYL_Error_Duplicate_Publish;          /* 802 */
WYL_API extern const int WYL_Error_Room_ErrToken;              /* 803 */
WYL_API extern const int WYL_Error_User_DuplicateJoin;         /* 804 */
WYL_API extern const int WYL_Error_Server_InternalError;       /* 805 */
WYL_API extern const int WYL_Error_Server_DBConnTimeout;       /* 806 */
WYL_API extern const int WYL_Error_User_DataConnection_Failed; /* 807 */
WYL_API extern const int WYL_Error_Room_KickoffBySomeone;      /* 808 */
WYL_API extern const int WYL_Error_Room_closed;                /* 810 */

#ifdef __cplusplus
}
#endif

#endif  // WYL_RESULTCODE_H_
