// Tells once that the hall of challenges is open.
#include "client/lobby/battle_main_sys.h"

void BattleMainSys::ListenForChallenges() {}

bool BattleMainSys::CheckChallengeJoin() {
    PATCHABLE(BattleMainSys::CheckChallengeJoin);
    return false;
}
bool BattleMainSys::OpenJoinChallengeView() {
    PATCHABLE(BattleMainSys::OpenJoinChallengeView);
    return false;
}
