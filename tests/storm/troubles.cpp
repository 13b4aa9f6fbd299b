#include "tests/storm/troubles.h"

#include <thread>

namespace wyltest {
namespace {

using std::chrono::milliseconds;

constexpr int kLongestTroubleMs = 2500;

// Troubles and `recover` have to reach the same room, so in this file its name stands only here.
Room& lobby(StandInService& service) { return service.room("lobby"); }

}  // namespace

// Entries can write over each other: `signsAsSomebody` and `signsAsTheReceiver` both set `node`,
// `namesTwoRoomServers` and `isSlow` both set `restLatency`. Where two of them apply, the later
// one counts. A 2 at the end is two quarters, an even chance.
const Ideas<ServiceSettings> kOddities = {
    {"signsAsSomebody", [](ServiceSettings& service, Dice& dice) { service.node = dice.below(20); }, 1},
    {"signsAsTheReceiver", [](ServiceSettings& service, Dice&) { service.node = ServiceSettings::kReceiver; }, 1},
    {"namesTwoRoomServers",
     [](ServiceSettings& service, Dice& dice) {
       service.twoRoomServers = true;
       service.restLatency = dice.upTo(500);  // People may be inside before they hear of the other one.
     },
     2},
    {"isACluster", [](ServiceSettings& service, Dice&) { service.cluster = true; }, 1},
    {"isGullible", [](ServiceSettings& service, Dice&) { service.isGullible = true; }, 2},
    {"isFarAway", [](ServiceSettings& service, Dice& dice) { service.signalLatency = dice.upTo(200); }, 1},
    {"isSlow", [](ServiceSettings& service, Dice& dice) { service.restLatency = dice.upTo(500); }, 1},
    {"knowsNoParity", [](ServiceSettings& service, Dice&) { service.parity = false; }, 1},
    {"wantsReports", [](ServiceSettings& service, Dice&) { service.logReports = service.statisticReports = "0"; }, 1},
};

// Cut connections or a closed room happen once, and `recover` has no line for them. Settings such
// as `ignoreJoins(true)` stay until it takes them back.
const Ideas<StandInService> kTroubles = {
    {"cutsAllConnections", [](StandInService& service, Dice&) { service.cutConnections(); }, 1},
    {"cutsSignalling", [](StandInService& service, Dice&) { service.room().cutConnections(); }, 1},
    {"cutsMedia", [](StandInService& service, Dice&) { service.media().cutConnections(); }, 1},
    {"isSilent", [](StandInService& service, Dice&) { service.staySilent(true); }, 1},
    {"hasSilentSignalling", [](StandInService& service, Dice&) { service.room().staySilent(true); }, 1},
    {"hasSilentMedia", [](StandInService& service, Dice&) { service.media().staySilent(true); }, 1},
    {"disappears", [](StandInService& service, Dice&) { service.disappear(); }, 1},
    {"losesItsRoomServer", [](StandInService& service, Dice&) { service.room().disappear(); }, 1},
    {"forgetsTheRoom", [](StandInService& service, Dice&) { service.room().forget(); }, 1},
    {"forgetsTheLogins", [](StandInService& service, Dice&) { service.forgetLogins(); }, 1},
    {"forgetsTheLogins", [](StandInService& service, Dice&) { service.forgetLogins(); }, 1},
    {"closesTheRoom", [](StandInService& service, Dice&) { lobby(service).close(810); }, 1},
    {"refusesJoins", [](StandInService& service, Dice&) { lobby(service).refuse(507); }, 1},
    {"ignoresJoins", [](StandInService& service, Dice&) { lobby(service).ignoreJoins(true); }, 1},
    {"delaysJoins", [](StandInService& service, Dice&) { lobby(service).delayJoins(milliseconds(500)); }, 1},
    {"spoilsPictures", [](StandInService& service, Dice&) { service.media().spoilPictures(true); }, 10},
    {"refusesMedia", [](StandInService& service, Dice&) { lobby(service).refuseMedia(500); }, 3},
    {"confusesMedia", [](StandInService& service, Dice&) { lobby(service).confuseMedia(true); }, 1},
    {"ignoresMedia", [](StandInService& service, Dice&) { lobby(service).ignoreMedia(true); }, 1},
};

void suffer(StandInService& service, const Ideas<StandInService>& kinds, const Step& trouble) {
  act(service, kinds, trouble);
  // The length is drawn from the step's own `chance`, not from dice shared with other steps, so it
  // stays the same when steps around it are left out.
  std::this_thread::sleep_for(Dice(trouble.chance).upTo(kLongestTroubleMs));
  recover(service);
}

// Runs after any trouble, so each line must also be harmless where nothing was changed. The
// machine comes first because `suffer` serves `kMishaps` too.
void recover(StandInService& service) {
  recoverMachine();
  // Troubles that silence or remove only `room()` or `media()` have no line of their own: this
  // call and the next have to reach those parts as well.
  service.staySilent(false);
  service.comeBack();
  service.media().spoilPictures(false);
  lobby(service).refuse(0);
  lobby(service).ignoreJoins(false);
  lobby(service).delayJoins(milliseconds(0));
  lobby(service).refuseMedia(0);
  lobby(service).ignoreMedia(false);
  lobby(service).confuseMedia(false);
}

// These names must match those in `kTroubles`. After a renaming there, this would just return
// false, with no error.
bool isLossOfMemory(const Step& step) { return step.what == "forgetsTheRoom" || step.what == "closesTheRoom"; }

}  // namespace wyltest
