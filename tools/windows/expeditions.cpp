#include "client/expedition/expedition_proxy.h"
#include "client/expedition/expedition_sys.h"
#include "client/heroes/hero_proxy.h"
#include "client/heroes/hero_sys.h"
#include "client/player/game_data_porx.h"
#include "client/tasks/task_sys.h"
#include "client/tasks/task_view.h"
#include "client/ui/ui_window_manager.h"
#include "engine/toolkit/list.h"
#include "tools/windows/windows.h"

static void openErrands(Practice& game) {
    TaskSys::inst().ShowTaskByView(E_TaskViewType::Expedition);
    for (int quiet = 0; quiet < 3; ++quiet) {
        game.run(0.7);
        if (game.shows("GuideView") && game.tap("GuideView/window")) quiet = 0;
    }
    uiWindowManager::inst().HideWindow("ExpeditionHelpView");
}

static ExpeditionRef waitingErrand() {
    for (const ExpeditionRef& one : ExpeditionProxy::inst().data.expedtionDatas)
        if (one->state == EExpeditionState::NotFight) return one;
    return nullptr;
}

static void sendSomebody(Practice& game) {
    ExpeditionProxy::inst().ClearAllDispatchTeam();
    const auto teams = ExpeditionProxy::inst().GetTasksHeroTeams();
    if (teams.empty()) return;
    ExpeditionProxy::inst().SetExpeditionSelectTeam(teams.begin()->first, teams.begin()->second);
    ExpeditionProxy::inst().QuickDispatchTask();
    game.run(1);
}

// One is back, one on the road, the others wait.
static void showErrands(Practice& game) {
    sendSomebody(game);
    game.debug({"home 1"});
    sendSomebody(game);
    openErrands(game);
}

// Those on the road stand at the end.
static void showAway(Practice& game) {
    openErrands(game);
    if (auto* list = dynamic_cast<engine::ui::List*>(game.find("TaskView/expeditionItemList")))
        list->scrollToView(list->numItems() - 1);
}

static void showLevelUp(Practice& game) {
    openErrands(game);
    uiWindowManager::inst().GetWindow<TaskView>()->ShowLvUpVfx();
}

static void prepareErrand(Practice& game) {
    openErrands(game);
    if (const ExpeditionRef errand = waitingErrand()) ExpeditionSys::inst().ShowExpeditionDispatchView(errand->index);
}

static void chooseSome(Practice& game) {
    prepareErrand(game);
    const ExpeditionRef errand = ExpeditionProxy::inst().GetCurrSelectExpeditionData();
    const auto team = ExpeditionProxy::GetHeroTeamMinPower(
        1, ExpeditionProxy::inst().AtHome(E_HeroColor::GREEN), ExpeditionProxy::inst().AtHome(E_HeroColor::RED),
        ExpeditionProxy::inst().AtHome(E_HeroColor::BLUE), ExpeditionProxy::inst().AtHome(E_HeroColor::YELLOW));
    if (!errand || !team) return;
    team->heroes[E_HeroColor::YELLOW] = nullptr;
    ExpeditionProxy::inst().SetExpeditionSelectTeam(errand->index, team);
    ExpeditionSys::inst().RefreshDispatchView();
}

// As in a guild.
static void inviteHelpers(Practice& game) {
    chooseSome(game);
    gameDataPorx::inst()._data.guildId = "7";
    std::vector<ExpeditionAssistPlayerData>& helpers = ExpeditionProxy::inst().data.assistPlayerDatas;
    const auto borrowed = [](int id, int level, int power) {
        return heroProxy::OneHero2HeroInfoData({id, level, power});
    };
    helpers.clear();
    for (const char* name : {"Marlene", "小林", "Bartholomäus", "Old Fox", "Wren"})
        helpers.push_back({.uid = name,
                           .nickName = name,
                           .guildName = "Three Owls",
                           .guildId = "1001",
                           .avatarId = 50002,
                           .cup = 1180,
                           .heroes = HeroTeamData(borrowed(20017, 9, 27), borrowed(20018, 5, 10),
                                                  borrowed(20015, 7, 12), borrowed(20023, 4, 5))});
    ExpeditionProxy::inst().data.guildAssistRemainTime = 26500;
}

static void helped(Practice& game) {
    inviteHelpers(game);
    const ExpeditionRef errand = ExpeditionProxy::inst().GetCurrSelectExpeditionData();
    const ExpeditionAssistPlayerData& helper = ExpeditionProxy::inst().data.assistPlayerDatas.front();
    if (!errand) return;
    errand->guildAssistUid = errand->guildAssistNickName = helper.nickName;
    errand->guildAssistHero = helper.heroes.heroes.at(E_HeroColor::GREEN);
    ExpeditionSys::inst().RefreshDispatchView();
}

static const Windows expeditions(
    {"hero 20005", "hero 20006", "hero 20007", "hero 20008", "hero 20011", "hero 20014", "hero 20020",   "hero 20021",
     "hero 20005", "hero 20007", "hero 20011", "hero 20020", "hero 20005", "hero 20007", "hero 20011",   "hero 20020",
     "hero 20005", "hero 20007", "hero 20011", "hero 20020", "hero 20015", "hero 20012", "expeditions 5"},
    {
        {"errands", showErrands},
        {"errands-away", showAway},
        {"errands-new-level", showLevelUp, 0.7},
        {"errand", prepareErrand},
        {"errand-some", chooseSome},
        {"errand-helped", helped},
        {"errand-helpers",
         [](Practice& game) {
             inviteHelpers(game);
             uiWindowManager::inst().ShowWindow("ExpeditionAssistView");
         }},
        {"errand-heroes",
         [](Practice& game) {
             chooseSome(game);
             ExpeditionSys::inst().ShowExpeditionHeroView();
         }},
        {"errand-all",
         [](Practice& game) {
             openErrands(game);
             ExpeditionSys::inst().SendEverybody();
         }},
        {"errand-level", [](Practice&) { ExpeditionSys::inst().ShowExpeditionLevelUpView(); }},
        {"errand-level-top",
         [](Practice& game) {
             game.debug({"expeditions 10"});
             ExpeditionSys::inst().ShowExpeditionLevelUpView();
         }},
        {"errand-hero-away",
         [](Practice& game) {
             sendSomebody(game);
             for (const auto& [id, hero] : heroProxy::inst().HeroData.heroes)
                 if (hero->state == E_HeroState::ExpeditionDispatch) return HeroSys::inst().ShowHeroInfo(hero);
         }},
        {"errand-rules", [](Practice&) { ExpeditionSys::inst().ShowExpeditionHelpView(); }},
        {"errand-list", [](Practice&) { ExpeditionSys::inst().ShowExpeditionView(); }},
    });
