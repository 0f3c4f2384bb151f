// What there is to do, as the player meets it: he sees what is done, collects it once, and finds the way to the rest.
#include "client/guide/guide_sys.h"
#include "client/lobby/battle_main_sys.h"
#include "client/lobby/main_view.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/tasks/achieve_data_porx.h"
#include "client/tasks/activity_task_proxy.h"
#include "client/tasks/task_data_prox.h"
#include "client/tasks/task_sys.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/guide.h"
#include "common/messages/player.h"
#include "engine/toolkit/root.h"
#include "engine/toolkit/widget.h"
#include "tests/play/fight_player.h"
#include "tests/play/play_test.h"

namespace {

// He has read what the page says when it first opens.
void forgetTheGuide(Practice& game) {
    for (const int explanation : {2, 3}) GuideSys::inst().SetNetGuideIndex(9, explanation);
    game.waitFor([] { return !NetManager::inst().isQueued(CG_User_SetGuide_Rqst::wCmd); });
    CG_User_Data_Rqst().Send(0);
    game.run(0.5);
}

using Tab = E_MainViewRelevanceView;

class ToDo : public PlayTest {
  protected:
    void begin(const Practice::Options& options = {}) {
        m_play = &start(options);
        ASSERT_TRUE(game().enterGame());
        game().run(1);
        forgetTheGuide(game());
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

// A short while after a fight; the fight itself is on the screen before.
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
    game().debug({"task 2"});
    ASSERT_TRUE(soon(line));
    game().run(0.5);
    const std::string picture = game().picture("tasks-line");
    for (const char* part : {"BattleMainView/avatarBtn", "BattleMainView/otherBtn", "BattleMainView/battleBtn"})
        EXPECT_TRUE(engine::ui::Root::inst().reaches(game().find(part))) << part;
    BattleMainSys::inst().ShowSettingView();
    game().run(0.1);
    EXPECT_FALSE(line()) << "it gives way";
}

}  // namespace
