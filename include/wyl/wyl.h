#ifndef WYL_WYL_H_
#define WYL_WYL_H_

/// The whole kit.
#include "wyl/annotationtool.h"
#include "wyl/device.h"
#include "wyl/engineoption.h"
#include "wyl/fourcc.h"
#include "wyl/imchat.h"
#include "wyl/imodule.h"
#include "wyl/imusermanager.h"
#include "wyl/iroom.h"
#include "wyl/iwylengine.h"
#include "wyl/iwyltrace.h"
#include "wyl/liveinfo.h"
#include "wyl/networkgateway.h"
#include "wyl/resultcode.h"
#include "wyl/roominfo.h"
#include "wyl/roomoption.h"
#include "wyl/rthttprequest.h"
#include "wyl/stats.h"
#include "wyl/user.h"
#include "wyl/videooption.h"

#endif  // WYL_WYL_H_
