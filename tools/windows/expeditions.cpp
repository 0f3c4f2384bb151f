/*
 * Stages the expedition windows by sending out teams and by writing into the data that
 * ExpeditionProxy shares with the views. The scenes build on each other: openExpeditions shows the
 * list, openFreeExpedition picks a free one, chooseIncompleteTeam gives it a team with a gap,
 * addHelpers adds guild members, and showBorrowedHero takes a hero from the first of them. Each of
 * these calls the one before it, so a change to an early step reaches the later scenes. A view
 * that is already open is refreshed after the data has changed.
 */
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

static void openExpeditions(TestGame& game) {
    TaskSys::inst().ShowTaskByView(E_TaskViewType::Expedition);
    // Counts rounds without a tap on the guide, which may show its next step a little later. With
    // no guide the loop ends after three rounds; after a tap the counter goes from 0 to 1, so two
    // more quiet rounds end it.
    for (int idleRounds = 0; idleRounds < 3; ++idleRounds) {
        game.run(0.7);
        if (game.shows("GuideView") && game.tap("GuideView/window")) idleRounds = 0;
    }
    // Comes after the guide rounds, so that a help window opened during them is hidden too.
    uiWindowManager::inst().HideWindow("ExpeditionHelpView");
}

// Returns the first expedition in list order that has not been started, or null if there is none,
// which the caller must check.
static ExpeditionRef findFreeExpedition() {
    for (const ExpeditionRef& one : ExpeditionProxy::inst().data.expedtionDatas)
        if (one->state == EExpeditionState::NotFight) return one;
    return nullptr;
}

static void startExpedition(TestGame& game) {
    // Drops teams chosen earlier, so that the quick dispatch below works with the one selected
    // here.
    ExpeditionProxy::inst().ClearAllDispatchTeam();
    const auto teams = ExpeditionProxy::inst().GetTasksHeroTeams();
    // Without a possible team nothing is sent, and begin() below would have no element to read.
    if (teams.empty()) return;
    // The key of the map is the index of the expedition and the value is the team proposed for it.
    ExpeditionProxy::inst().SetExpeditionSelectTeam(teams.begin()->first, teams.begin()->second);
    ExpeditionProxy::inst().QuickDispatchTask();
    game.run(1);
}

// Shows one finished expedition, one that is running, and others to choose from.
static void showExpeditions(TestGame& game) {
    startExpedition(game);
    // Has to stand between the two starts: it acts on the team sent first, while the second leaves
    // afterwards and is still away when the list opens.
    game.runDebugCommands({"home 1"});
    startExpedition(game);
    openExpeditions(game);
}

// Running expeditions are at the end of the list.
static void showRunningExpeditions(TestGame& game) {
    openExpeditions(game);
    // The cast gives null both when the widget is not found and when it is no list, and then the
    // view stays unscrolled. Items count from 0, so the last of 8 is item 7.
    if (auto* list = dynamic_cast<engine::ui::List*>(game.find("TaskView/expeditionItemList")))
        list->scrollToView(list->numItems() - 1);
}

static void showExpeditionLevelUp(TestGame& game) {
    openExpeditions(game);
    // Plays the effect on the task window that openExpeditions has just brought up. The 0.7 in the
    // table takes the screenshot soon after this.
    uiWindowManager::inst().GetWindow<TaskView>()->ShowLvUpVfx();
}

static void openFreeExpedition(TestGame& game) {
    openExpeditions(game);
    // If no expedition is free, the list stays open and no dispatch window appears.
    if (const ExpeditionRef expedition = findFreeExpedition())
        ExpeditionSys::inst().ShowExpeditionDispatchView(expedition->index);
}

static void chooseIncompleteTeam(TestGame& game) {
    openFreeExpedition(game);
    const ExpeditionRef expedition = ExpeditionProxy::inst().GetCurrSelectExpeditionData();
    // Builds a team from the heroes at home, one group for each colour in the order green, red,
    // blue, yellow.
    const auto team = ExpeditionProxy::GetHeroTeamMinPower(
        1, ExpeditionProxy::inst().AtHome(E_HeroColor::GREEN), ExpeditionProxy::inst().AtHome(E_HeroColor::RED),
        ExpeditionProxy::inst().AtHome(E_HeroColor::BLUE), ExpeditionProxy::inst().AtHome(E_HeroColor::YELLOW));
    // Without a selected expedition or a possible team, the window stays as it was opened.
    if (!expedition || !team) return;
    // The yellow entry stays in the map with a null hero, which makes it an empty place in the
    // team.
    team->heroes[E_HeroColor::YELLOW] = nullptr;
    ExpeditionProxy::inst().SetExpeditionSelectTeam(expedition->index, team);
    // The dispatch window was opened before the team was set, so it has to be drawn again.
    ExpeditionSys::inst().RefreshDispatchView();
}

// Adds guild members whose heroes can be borrowed.
static void addHelpers(TestGame& game) {
    chooseIncompleteTeam(game);
    gameDataPorx::inst()._data.guildId = "7";
    std::vector<ExpeditionAssistPlayerData>& helpers = ExpeditionProxy::inst().data.assistPlayerDatas;
    const auto borrowed = [](int id, int level, int power) {
        return heroProxy::OneHero2HeroInfoData({id, level, power});
    };
    // Removes helpers that are already in the list, so exactly the five below remain, also when
    // the scene is repeated.
    helpers.clear();
    // The name also serves as uid, so no two names may be equal. They mix lengths and scripts,
    // including an umlaut and Chinese characters.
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

static void showBorrowedHero(TestGame& game) {
    addHelpers(game);
    const ExpeditionRef expedition = ExpeditionProxy::inst().GetCurrSelectExpeditionData();
    // The list has an entry here in any case, because addHelpers fills it even when no expedition
    // is selected.
    const ExpeditionAssistPlayerData& helper = ExpeditionProxy::inst().data.assistPlayerDatas.front();
    if (!expedition) return;
    // One text serves for both fields, since addHelpers gives a helper the same uid and nickname.
    expedition->guildAssistUid = expedition->guildAssistNickName = helper.nickName;
    // Uses at(), so the helper's team must have a green entry.
    expedition->guildAssistHero = helper.heroes.heroes.at(E_HeroColor::GREEN);
    ExpeditionSys::inst().RefreshDispatchView();
}

static const FeatureWindows expeditions(
    {"hero 20005", "hero 20006", "hero 20007", "hero 20008", "hero 20011", "hero 20014", "hero 20020",   "hero 20021",
     "hero 20005", "hero 20007", "hero 20011", "hero 20020", "hero 20005", "hero 20007", "hero 20011",   "hero 20020",
     "hero 20005", "hero 20007", "hero 20011", "hero 20020", "hero 20015", "hero 20012", "expeditions 5"},
    {
        {"expeditions", showExpeditions},
        {"expeditions-away", showRunningExpeditions},
        {"expeditions-new-level", showExpeditionLevelUp, 0.7},
        {"expedition", openFreeExpedition},
        {"expedition-some", chooseIncompleteTeam},
        {"expedition-helped", showBorrowedHero},
        {"expedition-helpers",
         [](TestGame& game) {
             addHelpers(game);
             uiWindowManager::inst().ShowWindow("ExpeditionAssistView");
         }},
        {"expedition-heroes",
         [](TestGame& game) {
             chooseIncompleteTeam(game);
             ExpeditionSys::inst().ShowExpeditionHeroView();
         }},
        {"expedition-all",
         [](TestGame& game) {
             openExpeditions(game);
             ExpeditionSys::inst().SendEverybody();
         }},
        {"expedition-level", [](TestGame&) { ExpeditionSys::inst().ShowExpeditionLevelUpView(); }},
        {"expedition-level-top",
         [](TestGame& game) {
             // Replaces the level from "expeditions 5" in the common commands, so the same window
             // appears for a higher level.
             game.runDebugCommands({"expeditions 10"});
             ExpeditionSys::inst().ShowExpeditionLevelUpView();
         }},
        {"expedition-rules", [](TestGame&) { ExpeditionSys::inst().ShowExpeditionHelpView(); }},
        {"expedition-list", [](TestGame&) { ExpeditionSys::inst().ShowExpeditionView(); }},
        {"expedition-hero-away",
         [](TestGame& game) {
             game.runDebugCommands({"expeditions 1"});  // expeditions that any team can do
             startExpedition(game);
             // Opens the first hero found on an expedition and stops there. If startExpedition
             // sent nobody, no window opens.
             for (const auto& [id, hero] : heroProxy::inst().HeroData.heroes)
                 if (hero->state == E_HeroState::ExpeditionDispatch) return HeroSys::inst().ShowHeroInfo(hero);
         }},
    });
