#include "client/fight/pvp_data_proxy.h"
#include "client/heroes/hero_proxy.h"
#include "client/heroes/hero_sys.h"
#include "client/heroes/talent_sys.h"
#include "client/ui/ui_window_manager.h"
#include "tools/windows/windows.h"

static void showHeroLevelUp(TestGame& game) {
    heroProxy::inst().LvUpData = {.itemId = pip, .count = 12, .level = 5};
    showWindow("HeroLevelUpView")(game);
}

static void showWonTrial(TestGame&) {
    PvpDataProxy::inst().GameOverResult.fightUserInfo = {.heroTrialId = pip, .heroTrialLv = 3};
    HeroSys::inst().ShowHeroTrialGameOver();
}

// The talents are on the heroes page, so open that first.
static void showTalents(TestGame& game) {
    tapAll({"MainView/botomlist/1"})(game);
    TalentSys::inst().ShowTalentView();
}

static const FeatureWindows heroes(
    {"hero 20022", "hero 20006", "hero 20002", "hero 20002", "hero 20002", "cards 20002", "cards 20003"},
    {
        {"heroes", tapAll({"MainView/botomlist/1"})},
        {"hero", [](TestGame&) { HeroSys::inst().ShowHeroInfo(heroProxy::inst().GetHeroById(pip)); }, 2},
        {"hero-trials", [](TestGame&) { HeroSys::inst().ShowHeroTrialView(pip); }, 2},
        {"hero-trial-won", showWonTrial, 3},
        {"hero-level", showHeroLevelUp, 4},
        {"talents", showTalents, 2},
    });
