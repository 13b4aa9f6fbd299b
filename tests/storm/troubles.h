#ifndef TESTS_STORM_TROUBLES_H_
#define TESTS_STORM_TROUBLES_H_

#include "tests/service/standinservice.h"
#include "tests/storm/steps.h"

namespace wyltest {

/// How the service is from the beginning: each with its own chance, in quarters.
extern const Ideas<ServiceSettings> kOddities;
/// What befalls it, and the way to it.
extern const Ideas<StandInService> kTroubles;
/// What befalls this machine. See machine.cpp.
extern const Ideas<StandInService> kMishaps;

/// It happens, and lasts for a while.
void suffer(StandInService& service, const Ideas<StandInService>& kinds, const Step& trouble);
/// All is well again.
void recover(StandInService& service);
void recoverMachine();

/// Whether the service loses what it knew of the room.
bool isLossOfMemory(const Step& step);

}  // namespace wyltest

#endif  // TESTS_STORM_TROUBLES_H_
