// What there is to do, as the player meets it: he sees what is done, collects it once, and finds the way to the rest.
#include <cstdlib>
#include <fstream>

#include "client/account/account_prox.h"
#include "client/config/item_config.h"
#include "client/config/task_config.h"
#include "client/guide/guide_sys.h"
#include "client/lobby/battle_main_sys.h"
#include "client/lobby/main_view.h"
#include "client/player/game_data_porx.h"
#include "client/tasks/achieve_data_porx.h"
#include "client/tasks/activity_task_proxy.h"
#include "client/tasks/task_data_prox.h"
#include "client/tasks/task_sys.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/player.h"
#include "common/messages/rewards.h"
#include "engine/toolkit/list.h"
#include "engine/toolkit/root.h"
#include "engine/toolkit/widget.h"
#include "tests/play/fight_player.h"
#include "tests/play/play_test.h"
#include "tests/server/caller.h"
#include "ui_packages/TaskUI/UI_activityTaskItem.h"

namespace {

// He has read what the page says when it first opens.
void forgetTheGuide(Practice& game) {
    for (const int explanation : {2, 3}) GuideSys::inst().SetNetGuideIndex(9, explanation);
    game.run(1);
    GuideSys::inst().Forget();
    CG_User_Data_Rqst().Send(0);
    game.run(0.5);
}

// Two taps where one is enough.
void tapTwice(Practice& game, const std::string& button) {
    for (int times = 0; times < 2 && game.shows(button); ++times) game.tap(button);
    game.run(0.5);
}

// One step towards having all that is ready. False when there is nothing left.
bool collectNext(Practice& game) {
    if (game.closeNews()) return true;
    if (AchieveDataPorx::inst().AchieveRewardCount > 0) {
        BattleMainSys::inst().ShowAchievementView();
        game.run(0.5);
        tapTwice(game, "AchieveView/achievelist/0/lq_btn");
        return true;
    }
    const bool hasTasks = TaskDataProx::inst().RedPoint() > 0;
    if (!hasTasks && ActivityTaskProxy::inst().RedPoint() == 0) return false;
    TaskSys::inst().ShowTaskByView(hasTasks ? E_TaskViewType::Task : E_TaskViewType::Activity);
    game.run(0.5);
    for (const char* part : {"tasklist/0/getbtn", "tasklist/1/getbtn", "tasklist/2/getbtn", "getall_btn"})
        if (game.shows(std::string("TaskView/") + part)) {
            tapTwice(game, std::string("TaskView/") + part);
            return true;
        }
    for (const char* gift : {"TaskView/gift0", "TaskView/gift1", "TaskView/gift2", "TaskView/gift3", "TaskView/reward"})
        if (game.shows(std::string(gift) + "/get")) {
            game.tap(gift);
            game.tap(gift);
            return true;
        }
    return true;
}

using Tab = E_MainViewRelevanceView;

class ToDo : public PlayTest {
  protected:
    void begin(bool knowsThePage = true) {
        m_play = &start({.width = 270, .height = 480});
        ASSERT_TRUE(game().enterGame());
        game().run(1);
        if (knowsThePage) forgetTheGuide(game());
    }
    Practice& game() { return *m_play; }
    bool soon(const std::function<bool()>& condition) { return game().waitFor(condition, 15); }

    void openPage(E_TaskViewType type = E_TaskViewType::Task) {
        TaskSys::inst().ShowTaskByView(type);
        game().run(1);
        ASSERT_TRUE(game().shows("TaskView"));
        ASSERT_FLOAT_EQ(game().find("TaskView")->localToRoot(engine::Vec2{}).x, 0);
    }
    // Whatever was opened is looked at to its end.
    void closeGifts() {
        ASSERT_TRUE(soon([&] { return game().shows("OpenBoxView"); }));
        ASSERT_TRUE(soon([&] {
            if (game().shows("OpenBoxView/skipBtn")) game().tap("OpenBoxView/skipBtn");
            return game().shows("OpenBoxView/okBtn");
        }));
        game().run(1);
        ASSERT_TRUE(game().tap("OpenBoxView/okBtn"));
        ASSERT_TRUE(soon([&] { return !game().shows("OpenBoxView"); }));
        game().run(2);
    }
    // The number on the tab; empty without a red point.
    std::string redPoint() {
        const std::string point = "MainView/botomlist/4/redPoint";
        return game().shows(point) ? game().text(point + "/count") : "";
    }
    static std::string task(int place, const char* part) {
        return "TaskView/tasklist/" + std::to_string(place) + "/" + part;
    }

  private:
    Practice* m_play = nullptr;
};

TEST_F(ToDo, ThreeSignsOpenTheChest) {
    begin();
    EXPECT_EQ(redPoint(), "");
    game().debug({"task 1", "task 2", "task 3"});
    EXPECT_TRUE(soon([&] { return redPoint() == "3"; })) << "told while the page is closed";
    ASSERT_NO_FATAL_FAILURE(openPage());
    for (int place = 0; place < 3; ++place) {
        EXPECT_FALSE(game().shows("TaskView/getall_btn"));
        ASSERT_TRUE(game().tap(task(place, "getbtn"))) << place;
        ASSERT_NO_FATAL_FAILURE(closeGifts());
        EXPECT_TRUE(game().shows(task(place, "doneTxt")));
        EXPECT_EQ(redPoint(), place == 0 ? "2" : "1") << "the last one opens the chest";
        EXPECT_TRUE(game().shows(
            std::array{"TaskView/circle", "TaskView/square", "TaskView/star"}.at(static_cast<size_t>(place))));
    }
    ASSERT_TRUE(game().tap("TaskView/getall_btn"));
    ASSERT_NO_FATAL_FAILURE(closeGifts());
    EXPECT_EQ(redPoint(), "");
    ASSERT_TRUE(game().shows("TaskView/skip_btn"));
    game().debug({"gem 100"});
    const int gems = gameDataPorx::inst()._data.gems;
    ASSERT_TRUE(game().tap("TaskView/skip_btn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("MsgBoxView/okBtn"));
    ASSERT_TRUE(soon([&] { return game().shows(task(0, "refreshbtn")); }));
    EXPECT_EQ(gameDataPorx::inst()._data.gems, gems - 40) << "seven full hours and a started one";
}

TEST_F(ToDo, ASecondNewTaskCostsGemsAndLeadsToThem) {
    begin();
    gameDataPorx::inst()._data.adTaskRefreshCount = 0;
    ASSERT_NO_FATAL_FAILURE(openPage());
    ASSERT_TRUE(game().tap(task(0, "refreshbtn")));
    ASSERT_TRUE(soon([] { return TaskDataProx::inst().TimeToRefresh() > 0; }));
    game().run(2);
    game().debug({"gem -" + std::to_string(gameDataPorx::inst()._data.gems)});
    ASSERT_TRUE(game().tap(task(0, "refreshbtn")));
    game().run(0.5);
    ASSERT_TRUE(game().tap("MsgBoxView/okBtn"));
    EXPECT_TRUE(soon([&] { return game().shows("ShopView"); }));
}

TEST_F(ToDo, NewTasksComeWhileHeLooksOn) {
    begin();
    game().debug({"task 1", "task 2", "task 3"});
    while (collectNext(game())) continue;
    ASSERT_NO_FATAL_FAILURE(openPage());
    game().debug({"time " + std::to_string(TaskDataProx::inst().TimeToAccept() - 4)});
    game().run(1);
    EXPECT_TRUE(game().shows("TaskView/skip_btn"));
    EXPECT_TRUE(soon([&] { return game().shows(task(0, "refreshbtn")); }));
}

// He never opens the page, as after a start in the middle of the wait.
TEST_F(ToDo, NewTasksCountWhileHeIsElsewhere) {
    begin();
    game().debug({"task 1", "task 2", "task 3"});
    Caller same(game().server());
    same.token = AccountProx::inst().account.token;
    CG_Task_Reward_Rqst collecting;
    for (const Task& task : same.ask<GC_Task_Data_Rspd>(CG_Task_Data_Rqst()).taskList) {
        collecting.taskId = task.taskId;
        same.ask<GC_Task_Reward_Rspd>(collecting);
    }
    collecting.taskId = 0;
    same.ask<GC_Task_Reward_Rspd>(collecting);
    TaskDataProx::inst().TaskRqstEvent();
    ASSERT_TRUE(soon([] { return TaskDataProx::inst().TimeToAccept() > 0; }));
    game().debug({"time " + std::to_string(TaskDataProx::inst().TimeToAccept() - 4)});
    game().run(8);
    EXPECT_EQ(redPoint(), "");
    game().debug({"task 1"});
    EXPECT_TRUE(soon([&] { return redPoint() == "1"; }));
}

TEST_F(ToDo, TellsAfterAFightHowFarItBroughtHim) {
    begin();
    const auto line = [&] { return game().shows("TaskStatusChangeView"); };
    FightPlayer fighter(game());
    ASSERT_TRUE(fighter.findRival());
    ASSERT_TRUE(fighter.playToEnd());
    ASSERT_TRUE(game().waitFor([&] { return game().shows("GameOverView/sureBtn"); }, 60));
    game().run(4);
    EXPECT_FALSE(line()) << "over the result";
    EXPECT_EQ(ActivityTaskProxy::inst().data.taskList.at(0).value, 1) << "a fight of three";
    leaveFight(game());
    game().settle();
    game().debug({"task 2"});
    ASSERT_TRUE(soon(line));
    game().run(0.5);
    const std::string picture = game().picture("tasks-line");
    for (const char* part : {"BattleMainView/avatarBtn", "BattleMainView/otherBtn", "BattleMainView/battleBtn"})
        EXPECT_TRUE(engine::ui::Root::inst().reaches(game().find(part))) << part;
    ASSERT_TRUE(game().tap("BattleMainView/otherBtn"));
    EXPECT_FALSE(line()) << "it gives way to the menu";
}

TEST_F(ToDo, LeadsToWhereItIsDone) {
    begin();
    game().debug({"cup 300"});
    game().settle();
    ASSERT_NO_FATAL_FAILURE(openPage(E_TaskViewType::Activity));
    const size_t ways = ActivityTaskProxy::inst().data.taskList.size();
    ASSERT_GT(ways, 4u);
    for (size_t way = 0; way < ways; ++way) {
        auto* list = dynamic_cast<engine::ui::List*>(game().find("TaskView/activityTaskList"));
        ASSERT_TRUE(list);
        list->scrollToView(static_cast<int>(way));
        game().run(0.5);
        const auto* row = list->row<TaskUI::UI_activityTaskItem>(static_cast<int>(way));
        ASSERT_TRUE(row && engine::ui::Root::inst().tap(row->m_gotoBtn)) << way;
        game().run(1.5);
        const bool isOnTab = game().shows("TaskView") && uiWindowManager::inst().IsOnTop("MainView");
        const bool showsExpeditions = isOnTab && game().shows("TaskView/expeditionLabel");
        EXPECT_TRUE(!isOnTab || showsExpeditions) << row->m_activityTaskTitle->text();
        game().settle();
        ASSERT_NO_FATAL_FAILURE(openPage(E_TaskViewType::Activity));
    }
}

TEST_F(ToDo, ExplainsItselfOnce) {
    begin(false);
    game().debug({"cup 300"});
    const auto comesBack = [&] {
        MainView::Open(Tab::BATTLE_MAIN);
        game().settle();
        openPage();
        game().run(1);
    };
    const auto owl = [&] { return game().shows("GuideView") ? game().text("GuideView/desc") : ""; };
    comesBack();
    EXPECT_EQ(owl(), "Here are some small jobs. Finish them all and open the task chest!");
    ASSERT_TRUE(game().tap("GuideView/window"));
    comesBack();
    EXPECT_EQ(owl(), "Heroes who don't fight can go on an expedition and bring something back.");
    ASSERT_TRUE(game().tap("GuideView/window"));
    game().run(1);
    EXPECT_TRUE(game().shows("TaskView/tipsBtn")) << "it leads to the expeditions";
    ASSERT_TRUE(game().tap("GuideView/window"));
    game().settle();
    comesBack();
    EXPECT_EQ(owl(), "");
}

// Nobody leaves the page; the clock does all.
TEST_F(ToDo, BeginsANewDayUnderTheOpenPage) {
    begin();
    game().debug({"today 1", "today 2"});
    ASSERT_NO_FATAL_FAILURE(openPage(E_TaskViewType::Activity));
    const ActivityTaskModel& today = ActivityTaskProxy::inst().data;
    EXPECT_EQ(redPoint(), "2");
    ASSERT_TRUE(game().tap("TaskView/gift0"));
    ASSERT_TRUE(soon([&] { return today.redPoint == 1; }));
    game().debug({"time " + std::to_string(today.refreshRemainTime - 4)});
    ActivityTaskProxy::inst().DailyTaskDataRqst(0);
    game().run(2);
    EXPECT_EQ(game().text("TaskView/currActivityVakueTxt"), "50");
    ASSERT_TRUE(soon([&] { return game().text("TaskView/currActivityVakueTxt") == "0"; }));
    EXPECT_EQ(redPoint(), TaskDataProx::inst().RedPoint() == 0 ? "" : "1") << "his gold may have finished a task";
    EXPECT_TRUE(game().shows("TaskView/activityTaskList/0/gotoBtn"));
    EXPECT_GT(today.refreshRemainTime, 86000);
}

TEST_F(ToDo, AchievementsLeadOn) {
    begin();
    game().debug({"deed 1"});
    const int waiting = AchieveDataPorx::inst().AchieveRewardCount;
    EXPECT_GT(waiting, 0);
    ASSERT_TRUE(game().tap("BattleMainView/otherBtn") && game().tap("BattleMainView/achievementBtn"));
    game().run(1);
    const int gems = gameDataPorx::inst()._data.gems;
    ASSERT_EQ(game().text("AchieveView/achievelist/0/itemdesc"), "Win your first fight");
    ASSERT_TRUE(game().tap("AchieveView/achievelist/0/lq_btn"));
    ASSERT_TRUE(soon([&] { return AchieveDataPorx::inst().AchieveRewardCount == waiting - 1; }));
    EXPECT_EQ(gameDataPorx::inst()._data.gems, gems + 10);
    EXPECT_TRUE(std::ranges::any_of(AchieveDataPorx::inst().GetAchieveData(),
                                    [](const AchievementItem& one) { return one.achievementId == 102; }));
    auto* shelves = static_cast<engine::ui::List*>(game().find("AchieveView/achievelist"));
    shelves->scrollToView(shelves->numItems() - 1);
    game().run(0.5);
    game().back();
    game().run(0.5);
    EXPECT_FALSE(game().shows("AchieveView"));
    game().debug({"deed 7"});
    BattleMainSys::inst().ShowAchievementView();
    game().run(1);
    EXPECT_TRUE(game().tap("AchieveView/achievelist/0/lq_btn")) << "what waits for him is in view";
}

class TroubledToDo : public ToDo, public testing::WithParamInterface<Mishap> {
  protected:
    // Taps twice, in a hurry, and later again if it didn't help.
    void collect(int command, const std::string& button, const std::function<bool()>& isCollected) {
        server::Misbehaviour trouble = GetParam().kind;
        trouble.command = command;
        game().server().misbehave(trouble);
        ASSERT_TRUE(game().tap(button)) << button;
        if (game().shows(button)) game().tap(button);
        game().run(GetParam().seconds);
        game().server().misbehave({});
        for (int tries = 0; tries < 3 && !isCollected(); ++tries) {
            if (game().shows(button)) game().tap(button);
            game().run(5);
        }
        EXPECT_TRUE(isCollected()) << button;
    }
};

TEST_P(TroubledToDo, PaysOnce) {
    begin();
    game().debug({"task 1", "today 1", "deed 1"});
    Caller same(game().server());
    same.token = AccountProx::inst().account.token;
    const GC_User_Data_Rspd before = same.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst());

    ASSERT_NO_FATAL_FAILURE(openPage(E_TaskViewType::Activity));
    ASSERT_NO_FATAL_FAILURE(collect(CG_DailyTask_Reward_Rqst::wCmd, "TaskView/gift0",
                                    [] { return ActivityTaskProxy::inst().RedPoint() == 0; }));
    ASSERT_NO_FATAL_FAILURE(openPage());
    // What it brings may finish another one.
    const std::vector<Task>& tasks = TaskDataProx::inst().GetTaskData().taskList;
    const int done = std::ranges::find(tasks, ETaskStatus::Achieved, &Task::taskStatus)->taskId;
    ASSERT_NO_FATAL_FAILURE(collect(CG_Task_Reward_Rqst::wCmd, task(0, "getbtn"), [&] {
        return std::ranges::find(tasks, done, &Task::taskId)->taskStatus == ETaskStatus::Rewarded;
    }));
    if (game().shows("OpenBoxView")) closeGifts();
    BattleMainSys::inst().ShowAchievementView();
    game().run(1);
    const int waiting = AchieveDataPorx::inst().AchieveRewardCount;
    ASSERT_NO_FATAL_FAILURE(collect(CG_Achievement_Reward_Rqst::wCmd, "AchieveView/achievelist/0/lq_btn",
                                    [&] { return AchieveDataPorx::inst().AchieveRewardCount < waiting; }));

    const GC_User_Data_Rspd after = same.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst());
    EXPECT_EQ(after.coin, before.coin + 200 + 40);
    EXPECT_EQ(after.gem, before.gem + 10 * (waiting - AchieveDataPorx::inst().AchieveRewardCount));
}
INSTANTIATE_TEST_SUITE_P(Replies, TroubledToDo, mishaps(), nameOfMishap);

// ---- Days of a player in a hurry, whose answers get lost, come late, twice or damaged, and whose game dies

struct Belongings {
    int gems = 0, cards = 0;
};
Belongings ownedBy(Practice& game) {
    Caller same(game.server());
    same.token = AccountProx::inst().account.token;
    Belongings all{.gems = same.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).gem};
    for (const OneItem& item : same.ask<GC_Item_Data_Rspd>(CG_Item_Data_Rqst()).itemList)
        if (ItemconfigManager::Instance().GetConfig(item.itemId)->type == E_ItemType::HERO) all.cards += item.count;
    return all;
}

server::Misbehaviour badDay(unsigned seed) {
    return {.delayShare = 0.05,
            .delaySeconds = 0.1,
            .dropShare = 0.08,
            .httpErrorShare = 0.05,
            .repeatShare = 0.08,
            .cutShare = 0.05,
            .garbleShare = 0.05,
            .seed = seed};
}

// HALFBOARD_DAYS=10 plays so many.
TEST_F(PlayTest, DaysPayEachThingOnce) {
    const char* wanted = std::getenv("HALFBOARD_DAYS");
    const int days = wanted ? std::atoi(wanted) : 1;
    const std::string ledger = folder() + "/first";
    for (int day = 0; day < days; ++day) {
        // In the morning he does everything, begins to collect, and the game dies.
        ASSERT_TRUE(Practice::earlier([&] {
            Practice& game = start({.folder = folder(), .width = 270, .height = 480});
            if (!game.enterGame()) return false;
            if (day == 0) {
                forgetTheGuide(game);
                game.debug({"cup 60"});
                const Belongings first = ownedBy(game);
                std::ofstream(ledger) << first.gems << ' ' << first.cards;
            }
            game.debug({"task 1", "task 2", "task 3", "deed 1", "deed 5", "deed 7"});
            for (const int id : {1, 2, 3, 4, 11}) game.debug({"today " + std::to_string(id)});
            game.server().misbehave(badDay(static_cast<unsigned>(2 * day + 1)));
            for (int step = 0; step < 3 + day * 5 % 11; ++step) collectNext(game);
            return true;
        })) << "morning of day "
            << day;
        // In the evening he collects the rest, and stays on the page until after midnight.
        ASSERT_TRUE(Practice::earlier([&] {
            Practice& game = start({.folder = folder(), .width = 270, .height = 480});
            if (!game.enterGame()) return false;
            game.server().misbehave(badDay(static_cast<unsigned>(2 * day + 2)));
            int steps = 0;
            while (collectNext(game) && steps < 200) ++steps;
            game.server().misbehave({});
            game.run(5);
            while (collectNext(game) && steps < 200) ++steps;
            EXPECT_LT(steps, 200) << "something can't be collected";
            TaskSys::inst().ShowTaskByView(E_TaskViewType::Activity);
            EXPECT_GE(ActivityTaskProxy::inst().data.value, 75);
            game.debug({"time " + std::to_string(ActivityTaskProxy::inst().data.refreshRemainTime - 3)});
            ActivityTaskProxy::inst().DailyTaskDataRqst(0);
            EXPECT_TRUE(game.waitFor([] { return ActivityTaskProxy::inst().data.value == 0; }, 8));
            game.debug({"time 28800"});
            return !HasFailure();
        })) << "evening of day "
            << day;
    }
    Practice& game = start({.folder = folder()});
    ASSERT_TRUE(game.enterGame());
    game.run(1);
    Belongings expected;
    std::ifstream(ledger) >> expected.gems >> expected.cards;
    constexpr int gemsOfTheDay = 10, cardsForATask = 3;
    const chestConfig* chest = ChestconfigManager::Instance().GetConfig(10121);
    expected.gems += days * (gemsOfTheDay + chest->gem);
    expected.cards += days * (cardsForATask + chest->sum);
    const AchieveconfigManager& table = AchieveconfigManager::Instance();
    for (const AchievementItem& one : AchieveDataPorx::inst().GetAchieveData()) {
        const int taken = one.achievementId - (one.state == EAchievementState::Rewarded ? 0 : 1);
        for (const AchieveConfig* row : table.GetAllConfig())
            if (row->type == table.GetConfig(one.achievementId)->type && row->ID <= taken) expected.gems += row->award;
    }
    const Belongings owned = ownedBy(game);
    EXPECT_EQ(owned.gems, expected.gems);
    EXPECT_EQ(owned.cards, expected.cards);
    std::printf("%d days: %d gems, %d cards\n", days, owned.gems, owned.cards);
}

}  // namespace
