#include "client/fight/pvp_data_proxy.h"
#include "client/heroes/hero_proxy.h"
#include "client/heroes/hero_sys.h"
#include "client/heroes/talent_sys.h"
#include "client/ui/ui_window_manager.h"
#include "tools/windows/windows.h"

static void showNewLevel(Practice& game) {
    heroProxy::inst().LvUpData = {.itemId = pip, .count = 12, .level = 5};
    show("HeroLevelUpView")(game);
}

static void passTrial(Practice&) {
    PvpDataProxy::inst().GameOverResult.fightUserInfo = {.heroTrialId = pip, .heroTrialLv = 3};
    HeroSys::inst().ShowHeroTrialGameOver();
}

// They slide away with the page of heroes.
static void showTalents(Practice& game) {
    tap({"MainView/botomlist/1"})(game);
    TalentSys::inst().ShowTalentView();
}

static const Windows heroes(
    {"hero 20022", "hero 20006", "hero 20002", "hero 20002", "hero 20002", "cards 20002", "cards 20003"},
    {
        {"heroes", tap({"MainView/botomlist/1"})},
        {"hero", [](Practice&) { HeroSys::inst().ShowHeroInfo(heroProxy::inst().GetHeroById(pip)); }, 2},
        {"hero-trials", [](Practice&) { HeroSys::inst().ShowHeroTrialView(pip); }, 2},
        {"hero-trial-won", passTrial, 3},
        {"hero-level", showNewLevel, 4},
        {"talents", showTalents, 2},
    });
