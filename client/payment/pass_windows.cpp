// Opens the season pass and the upgrade of a hero, which look here for where the player came from.
#include "client/lobby/battle_main_sys.h"
#include "client/ui/ui_window_manager.h"

void BattleMainSys::ListenForPass() {}

void BattleMainSys::ShowMazePassView(E_OrderFrom from) {
    PATCHABLE(BattleMainSys::ShowMazePassView, from);
    orderFrom = from;
    uiWindowManager::inst().ShowWindow("MazePassView");
}

void BattleMainSys::ShowHeroFlashUpgrad(E_HeroQulity quality) {
    PATCHABLE(BattleMainSys::ShowHeroFlashUpgrad, quality);
    flashQuality = quality;
    uiWindowManager::inst().ShowWindow("HeroFlashUpgradeView");
}
