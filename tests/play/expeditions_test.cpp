// Errands outside the town, as players send and collect them, whatever happens to the answers.
#include <algorithm>
#include <cstdlib>
#include <map>

#include "client/expedition/expedition_proxy.h"
#include "client/expedition/expedition_sys.h"
#include "client/heroes/hero_proxy.h"
#include "client/lobby/main_view.h"
#include "client/player/game_data_porx.h"
#include "client/tasks/task_sys.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/clock.h"
#include "engine/toolkit/scroll_pane.h"
#include "server/goals.h"
#include "server/guild/guild.h"
#include "server/handlers/heroes.h"
#include "server/handlers/items.h"
#include "tests/play/play_test.h"
#include "tests/server/caller.h"

namespace {

constexpr int anHour = 3600;

// The server's own count. The game runs in the same process.
struct Counted {
    int sent = 0, collected = 0;
    std::map<int, int> away;  // heroes, and the second at which they are back
    std::string fault;
};
Counted counted;

void count(server::Context& context, server::Player& player, server::Goal goal, int by) {
    if (goal == server::Goal::Expedition) counted.collected += by;
    if (goal != server::Goal::ExpeditionSent) return;
    counted.sent += by;
    const std::vector<int>& team = context.readBook<server::HeroBook>(player.id).team;
    int left = 0;
    for (const OneItem& item : context.readBook<server::ItemBook>(player.id).items) {
        if (item.expeditionRemainTime <= context.seconds()) continue;
        if (std::ranges::count(team, item.itemId) > 0) counted.fault = "somebody fights and is away";
        int& until = counted.away[item.itemId];
        if (until > context.seconds() && until != item.expeditionRemainTime) counted.fault = "somebody left twice";
        left += until != item.expeditionRemainTime;
        until = item.expeditionRemainTime;
    }
    if (left != 4 * by) counted.fault = std::to_string(left) + " left with " + std::to_string(by) + " wagons";
}
const server::AtGoal counting{&count};

// "pact 1": who has said so belongs to one guild.
void swear(server::Context& context, const std::string& name, int, bool& known) {
    if (name != "pact") return;
    server::guildBook(context, "77").name = "Three Owls";
    server::joinGuild(context, "77", context.player->id, EGuildJob::Common);
    known = true;
}
const server::DebugCommand swearing{&swear};

class Expeditions : public PlayTest {
  protected:
    // On the page of errands, with so many teams beside the one that fights.
    void begin(int teams = 1, const Practice::Options& options = {}) {
        m_play = &start(options);
        ASSERT_TRUE(game().enterGame());
        static constexpr int heroes[][4] = {
            {20005, 20007, 20011, 20020}, {20006, 20008, 20014, 20021}, {20009, 20004, 20019, 20022}};
        for (int team = 0; team < teams; ++team)
            for (const int hero : heroes[team])
                for (int level = 0; level < 5; ++level) game().debug({"hero " + std::to_string(hero)});
        game().debug({"cup 100"});
        openPage();
    }
    void openPage() {
        game().run(3);
        for (int news = 0; news < 9 && !uiWindowManager::inst().IsOnTop("MainView"); ++news) {
            game().back();
            game().run(1);
        }
        TaskSys::inst().ShowTaskByView(E_TaskViewType::Expedition);
        ASSERT_TRUE(soon([&] { return game().shows("TaskView/expeditionItemList") && !all().expedtionDatas.empty(); }));
        // The owl explains both tabs.
        for (int quiet = 0; quiet < 3; ++quiet) {
            game().run(0.7);
            if (game().shows("GuideView") && game().tap("GuideView/window")) quiet = 0;
        }
        game().back();  // from the rules
        game().run(1);
    }
    Practice& game() { return *m_play; }
    bool soon(const std::function<bool()>& condition) { return game().waitFor(condition, 15); }
    // Hours go by in seconds.
    bool later(const std::function<bool()>& condition, double seconds) {
        engine::Clock::stepByHand(1);
        const bool came = game().waitFor(condition, seconds);
        engine::Clock::stepByHand(Practice::frameTime);
        game().run(1);
        return came;
    }
    static const ExpeditionModel& all() { return ExpeditionProxy::inst().data; }
    std::string row(int place, const char* part) {
        return "TaskView/expeditionItemList/" + std::to_string(place) + "/" + part;
    }
    std::string redPoint() {
        return game().shows("TaskView/expeditionRedPoint") ? game().text("TaskView/expeditionRedPoint/count") : "";
    }
    // One hero from the top of each queue.
    void choose() {
        ASSERT_TRUE(game().tap("ExpeditionDispatchView/hero2"));
        ASSERT_TRUE(soon([&] { return game().shows("ExpeditionHeroView"); }));
        game().run(0.5);
        for (int colour = 0; colour < 4; ++colour)
            ASSERT_TRUE(game().tap("ExpeditionHeroView/heroList/" + std::to_string(colour)));
    }

  private:
    Practice* m_play = nullptr;
};

static bool explains(Practice& game, const char* what) {
    return game.waitFor([&] { return game.text("GuideView/desc").find(what) != std::string::npos; }, 5);
}

// On the page of tasks for the first time, with a rank that lets him go.
static void comeToTasks(Practice& game) {
    ASSERT_TRUE(game.enterGame());
    game.debug({"cup 100"});
    game.run(5);
    while (!uiWindowManager::inst().IsOnTop("MainView")) {
        game.back();
        game.run(1);
    }
    ASSERT_TRUE(game.tap("MainView/botomlist/4"));
    ASSERT_TRUE(explains(game, "Here are some small jobs"));
    ASSERT_TRUE(game.tap("GuideView/window"));
}

TEST_F(Expeditions, NeedNoGuideForWhoFindsThemAlone) {
    Practice& game = start();
    ASSERT_NO_FATAL_FAILURE(comeToTasks(game));
    game.run(0.1);
    ASSERT_TRUE(game.tap("TaskView/expeditionLabel"));
    ASSERT_TRUE(game.waitFor([&] { return game.shows("GuideView"); }, 5));
    EXPECT_TRUE(explains(game, "All the rules")) << "not where the tab is";
    ASSERT_TRUE(game.tap("GuideView/n4"));
    game.run(2);
    EXPECT_FALSE(game.shows("GuideView")) << "a tap anywhere ends it";
    EXPECT_FALSE(game.shows("ExpeditionHelpView"));
}

TEST_F(Expeditions, AreShownToWhoeverReachesTheirRank) {
    Practice& game = start();
    ASSERT_NO_FATAL_FAILURE(comeToTasks(game));
    ASSERT_TRUE(explains(game, "Heroes who don't fight"));
    game.run(1);
    ASSERT_TRUE(game.tap("GuideView/window"));
    ASSERT_TRUE(explains(game, "All the rules"));
    EXPECT_TRUE(game.shows("TaskView/expeditionItemList"));
    game.run(1);
    ASSERT_TRUE(game.tap("GuideView/window"));
    game.run(2);
    EXPECT_FALSE(game.shows("GuideView"));
    EXPECT_TRUE(game.shows("ExpeditionHelpView"));
}

TEST_F(Expeditions, TakeATeamAndBringItBack) {
    begin();
    EXPECT_EQ(redPoint(), "1") << "one team can go, though three errands wait";
    ASSERT_TRUE(game().tap(row(0, "startBtn")));
    ASSERT_TRUE(soon([&] { return game().shows("ExpeditionDispatchView"); }));
    game().run(1);
    ASSERT_NO_FATAL_FAILURE(choose());
    ASSERT_TRUE(game().tap("ExpeditionHeroView/okBtn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("ExpeditionDispatchView/startBtn"));
    game().tap("ExpeditionDispatchView/startBtn");  // an eager finger
    ASSERT_TRUE(soon([&] { return !game().shows("ExpeditionDispatchView"); }));
    game().run(1);
    EXPECT_EQ(all().dispatchCount, 1);
    EXPECT_EQ(redPoint(), "");
    const HeroRef hero = heroProxy::inst().GetHeroById(20005);
    EXPECT_EQ(hero->state, E_HeroState::ExpeditionDispatch);
    EXPECT_EQ(hero->expeditionRemainTime, all().expedtionDatas[2]->remainTime);

    const int hours = all().expedtionDatas[2]->remainTime;
    ASSERT_TRUE(later([] { return all().canRewardCount == 1; }, hours + 60));
    EXPECT_EQ(heroProxy::inst().GetHeroById(20005)->state, E_HeroState::None);
    EXPECT_EQ(redPoint(), "2") << "he is back, and could leave again";
    ASSERT_TRUE(game().tap(row(0, "startBtn")));
    game().tap(row(0, "startBtn"));
    ASSERT_TRUE(soon([] { return all().canRewardCount == 0; }));
    game().run(2);
    EXPECT_EQ(all().expedtionDatas.size(), 2u);
    EXPECT_EQ(counted.sent, 1);
    EXPECT_EQ(counted.collected, 1);
    EXPECT_EQ(counted.fault, "");
}

TEST_F(Expeditions, KeepWhoIsChosenUntilTheCrossOrTheLogOut) {
    begin();
    const auto open = [&] {
        ASSERT_TRUE(game().tap(row(0, "startBtn")));
        game().run(1);
    };
    const auto seats = [] {
        const ExpeditionRef errand = ExpeditionProxy::inst().GetCurrSelectExpeditionData();
        return errand && errand->dispatchHeroTeam->CheckTeamFull();
    };
    open();
    ASSERT_NO_FATAL_FAILURE(choose());
    game().back();
    game().run(0.5);
    ASSERT_FALSE(game().shows("ExpeditionHeroView"));
    EXPECT_EQ(game().text("ExpeditionDispatchView/hero1/name"), "Bramble") << "what it shows is what it sends";
    game().back();
    game().run(0.5);
    ASSERT_FALSE(game().shows("ExpeditionDispatchView"));
    open();
    EXPECT_TRUE(seats());
    ASSERT_TRUE(game().tap("ExpeditionDispatchView/closeBtn"));
    open();
    EXPECT_FALSE(seats());
    ASSERT_TRUE(game().tap("ExpeditionDispatchView/startBtn"));
    game().run(1);
    EXPECT_TRUE(game().shows("ExpeditionDispatchView")) << "the server refused an empty wagon";
    EXPECT_EQ(counted.sent, 0);

    game().back();
    game().run(0.5);
    MainView::Open(E_MainViewRelevanceView::BATTLE_MAIN);
    game().run(1);
    ASSERT_TRUE(game().openSettings() && game().tap("SettingView/loginOutBtn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("MsgBoxView/double_okBtn"));
    ASSERT_TRUE(soon([&] { return !game().shows("MainView"); }));
    EXPECT_TRUE(all().expedtionDatas.empty());
    ASSERT_TRUE(game().enterGame());
    EXPECT_TRUE(soon([] { return all().expedtionDatas.size() == 3; }));
}

TEST_F(Expeditions, BecomeOthersUnderAnOpenWindow) {
    begin(2);
    ASSERT_TRUE(game().tap(row(0, "startBtn")));
    game().run(1);
    ASSERT_NO_FATAL_FAILURE(choose());
    ASSERT_TRUE(ExpeditionProxy::inst().GetCurrSelectExpeditionData());
    game().debug({"expeditions 10"});  // nothing with so few stars is among them
    ASSERT_TRUE(soon([&] { return !game().shows("ExpeditionHeroView"); }));
    EXPECT_FALSE(game().shows("ExpeditionDispatchView")) << "nobody is sent where he wasn't meant to go";
    game().run(1);
    EXPECT_TRUE(ExpeditionProxy::inst().ReadyToLeave().empty()) << "who was chosen stays";
    EXPECT_EQ(counted.sent, 0);

    // They also become others by themselves, while he looks at them.
    ASSERT_TRUE(later([] { return all().remainTime < 10; }, 9 * anHour));
    ASSERT_TRUE(later([] { return all().remainTime > 7 * anHour; }, 60));
    EXPECT_TRUE(game().tap(row(0, "startBtn")));
    EXPECT_TRUE(game().shows("ExpeditionDispatchView"));
}

TEST_F(Expeditions, StayWhereThePlayerReadsThem) {
    begin(2);
    game().debug({"expeditions 10"});
    ASSERT_TRUE(soon([] { return all().expedtionDatas.size() > 5; }));
    game().run(1);
    engine::ui::ScrollPane& list = *game().find("TaskView/expeditionItemList")->scrollPane();
    list.scrollBottom();
    game().run(0.5);
    const float place = list.position().y;
    ASSERT_GT(place, 100);
    const ExpeditionRef before = all().expedtionDatas[0];
    ExpeditionProxy::inst().ExpeditionDataRqst();
    ASSERT_TRUE(soon([&] { return all().expedtionDatas[0] != before; }));
    game().run(1);
    EXPECT_EQ(list.position().y, place);

    ExpeditionSys::inst().ExchangeErrands();
    EXPECT_TRUE(soon([&] { return list.position().y == 0; })) << "new ones are seen";
}

TEST_F(Expeditions, AreEasierWithAFriend) {
    begin();
    Caller other(game().server(), "a friend");
    for (const char* command : {"pact 1", "hero 20009", "hero 20009", "hero 20009"}) other.debug(command);
    game().debug({"pact 1"});
    gameDataPorx::inst().SendGetUserDataRsst();
    game().run(1);
    ASSERT_TRUE(game().tap(row(0, "startBtn")));
    game().run(1);
    ASSERT_NO_FATAL_FAILURE(choose());
    ASSERT_TRUE(game().tap("ExpeditionHeroView/okBtn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("ExpeditionDispatchView/assistBtn"));
    ASSERT_TRUE(soon([&] { return game().shows("ExpeditionAssistView/assistPlayerList/0"); }));
    game().run(0.5);
    EXPECT_EQ(game().text("ExpeditionAssistView/assistPlayerList/0/hero1/name"), "Nettle");
    ASSERT_TRUE(game().tap("ExpeditionAssistView/assistPlayerList/0/hero2"));
    ASSERT_TRUE(game().tap("ExpeditionAssistView/assistPlayerList/0/hero1"));
    ASSERT_TRUE(game().tap("ExpeditionAssistView/assistPlayerList/0/hero1")) << "once more, and he stays";
    ASSERT_TRUE(game().tap("ExpeditionAssistView/assistPlayerList/0/hero1"));
    ASSERT_TRUE(game().tap("ExpeditionAssistView/okBtn"));
    game().run(0.5);
    ASSERT_TRUE(game().shows("ExpeditionDispatchView/assistHeroBtn"));
    EXPECT_EQ(ExpeditionProxy::inst().GetCurrSelectExpeditionData()->guildAssistHero->ID, 20009);
    const std::string power = game().text("ExpeditionDispatchView/targetTeamPowerTxt");
    ASSERT_TRUE(game().tap("ExpeditionDispatchView/hero2"));
    ASSERT_TRUE(soon([&] { return game().shows("ExpeditionHeroView"); }));
    game().run(0.5);
    EXPECT_EQ(game().text("ExpeditionHeroView/targetTeamPowerTxt"), power) << "the helper counts here, too";
    ASSERT_TRUE(game().tap("ExpeditionHeroView/okBtn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("ExpeditionDispatchView/startBtn"));
    ASSERT_TRUE(soon([&] { return !game().shows("ExpeditionDispatchView"); }));
    EXPECT_EQ(all().guildAssistCount, 1);
    EXPECT_EQ(counted.fault, "") << "he only lent a hand";
}

class TroubledExpeditions : public Expeditions, public testing::WithParamInterface<Mishap> {};

TEST_P(TroubledExpeditions, LeaveAndPayOnce) {
    begin();
    const auto trouble = [&](int command) {
        server::Misbehaviour kind = GetParam().kind;
        kind.command = command;
        game().server().misbehave(kind);
    };
    trouble(CG_Expedition_Dispatch_Rqst::wCmd);
    ASSERT_TRUE(game().tap(row(0, "startBtn")));
    game().run(1);
    ASSERT_NO_FATAL_FAILURE(choose());
    ASSERT_TRUE(game().tap("ExpeditionHeroView/okBtn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("ExpeditionDispatchView/startBtn"));
    game().run(GetParam().seconds);
    game().server().misbehave({});
    ASSERT_TRUE(game().waitFor([] { return all().dispatchCount == 1; }, 60));
    game().run(1);
    EXPECT_FALSE(game().shows("ExpeditionDispatchView"));
    game().debug({"home 1"});
    ASSERT_TRUE(soon([] { return all().canRewardCount == 1; }));

    const int item = all().expedtionDatas[0]->itemId, count = all().expedtionDatas[0]->count;
    const int gold = gameDataPorx::inst()._data.coin;
    trouble(CG_Expedition_Reward_Rqst::wCmd);
    game().run(1);
    ASSERT_TRUE(game().tap("TaskView/quickCliamBtn"));
    game().run(GetParam().seconds);
    game().server().misbehave({});
    ASSERT_TRUE(game().waitFor([] { return all().canRewardCount == 0; }, 60));
    game().run(2);
    EXPECT_EQ(gameDataPorx::inst()._data.coin, gold + (item == 2 ? count : 0));
    EXPECT_EQ(counted.sent, 1);
    EXPECT_EQ(counted.collected, 1);
    EXPECT_EQ(counted.fault, "");
}

INSTANTIATE_TEST_SUITE_P(Replies, TroubledExpeditions, mishaps(), nameOfMishap);

TEST_F(Expeditions, GoOnWithoutTheGame) {
    const std::string kept = folder();
    // The game is killed while the wagon leaves.
    ASSERT_TRUE(Practice::earlier([&] {
        begin(1, {.folder = kept});
        game().server().misbehave({.dropShare = 1, .command = CG_Expedition_Dispatch_Rqst::wCmd});
        game().tap(row(0, "startBtn"));
        game().run(1);
        choose();
        game().tap("ExpeditionHeroView/okBtn");
        game().run(0.5);
        game().tap("ExpeditionDispatchView/startBtn");
        game().run(0.5);
        return counted.sent == 1 && all().dispatchCount == 0;
    }));
    const auto isAway = [] { return heroProxy::inst().GetHeroById(20005)->state == E_HeroState::ExpeditionDispatch; };
    // Then once more, while the gift is handed over.
    ASSERT_TRUE(Practice::earlier([&] {
        Practice& game = start({.folder = kept});
        const bool knows = game.enterGame() && game.waitFor([] { return all().dispatchCount == 1; }, 15) && isAway();
        game.debug({"home 1"});
        game.waitFor([] { return all().canRewardCount == 1; }, 15);
        game.server().misbehave({.dropShare = 1, .command = CG_Expedition_Reward_Rqst::wCmd});
        ExpeditionSys::inst().CollectAll();
        game.run(0.5);
        return knows && !isAway() && counted.collected == 1 && all().canRewardCount == 1;
    }));
    Practice& game = start({.folder = kept});
    ASSERT_TRUE(game.enterGame());
    ASSERT_TRUE(game.waitFor([] { return all().expedtionDatas.size() == 2; }, 15)) << "it was collected";
    EXPECT_EQ(all().notFightCount, 2);
    game.restartServer();
    ExpeditionProxy::inst().ExpeditionRewardRqst(-1);
    game.run(2);
    EXPECT_EQ(counted.collected, 0);
}

// With a connection that loses, doubles and damages answers. HALFBOARD_DAYS=10 goes on for longer.
TEST_F(Expeditions, LastForDays) {
    const char* wish = std::getenv("HALFBOARD_DAYS");
    const double days = wish ? std::atof(wish) : 1 / 6.;
    begin(3, {.server = [](server::Options& options) { options.seed = 1; }});
    game().debug({"expeditions 5"});
    game().server().misbehave({.delayShare = 0.05,
                               .delaySeconds = 0.1,
                               .dropShare = 0.1,
                               .httpErrorShare = 0.03,
                               .emptyShare = 0.03,
                               .repeatShare = 0.2,
                               .cutShare = 0.03,
                               .garbleShare = 0.05});
    std::map<int, int> got;  // by item
    const auto isOut = [](int id) {
        return std::ranges::any_of(all().expedtionDatas, [id](const ExpeditionRef& one) {
            return one->id == id && one->state != EExpeditionState::NotFight;
        });
    };
    const int gold = gameDataPorx::inst()._data.coin, gems = gameDataPorx::inst()._data.gems;
    for (int hours = 0; hours < 24 * days; hours += 2) {
        MainView::Open(E_MainViewRelevanceView::BATTLE_MAIN);
        later([] { return false; }, 2 * anHour);
        TaskSys::inst().ShowTaskByView(E_TaskViewType::Expedition);
        game().run(1);
        if (all().canRewardCount > 0 && game().shows("TaskView/quickCliamBtn")) {
            const std::vector<ExpeditionRef> before = all().expedtionDatas;
            game().tap("TaskView/quickCliamBtn");
            ASSERT_TRUE(game().waitFor([] { return all().canRewardCount == 0; }, 300)) << hours;
            game().run(1);
            // One may have come home in that very moment.
            for (const ExpeditionRef& one : before)
                if (one->state != EExpeditionState::NotFight && !isOut(one->id)) got[one->itemId] += one->count;
        }
        game().run(1);
        if (ExpeditionProxy::inst().RedPoint() == 0) continue;
        ASSERT_TRUE(game().tap("TaskView/quickDispatchBtn"));
        ASSERT_TRUE(soon([&] { return game().shows("ExpeditionQuickDispatchView"); })) << hours;
        game().run(0.5);
        game().tap("ExpeditionQuickDispatchView/okBtn");
        ASSERT_TRUE(game().waitFor([&] { return !game().shows("ExpeditionQuickDispatchView"); }, 300)) << hours;
        ASSERT_EQ(counted.fault, "") << hours;
    }
    game().server().misbehave({});
    game().run(20);
    EXPECT_EQ(counted.sent, counted.collected + all().dispatchCount + all().canRewardCount);
    EXPECT_GE(counted.sent, 6 * days);
    EXPECT_EQ(gameDataPorx::inst()._data.coin, gold + got[2]);
    EXPECT_EQ(gameDataPorx::inst()._data.gems, gems + got[3]);
    std::printf("%g days: %d sent, %d collected\n", days, counted.sent, counted.collected);
}

}  // namespace
