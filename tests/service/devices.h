#ifndef TESTS_SERVICE_DEVICES_H_
#define TESTS_SERVICE_DEVICES_H_

#include "wyl/pdu/room_cmd_2.1.0.pb.h"

namespace wyltest {

/// Changes the user's list of cameras, microphones and screens as the user's notice says. False when it is about
/// somebody else's device.
bool applyDeviceNotice(const room_pdu::Packet& notice, room_pdu::UserInfo& user);

}  // namespace wyltest

#endif  // TESTS_SERVICE_DEVICES_H_
