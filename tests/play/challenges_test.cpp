// Challenges as a player meets them: the hall, a run with its fights, and what it brings, whatever happens on the way.
#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <set>

#include "client/account/account_prox.h"
#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/battle/board/game_play_controller.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/player/game_data_porx.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/player.h"
#include "tests/play/fight_player.h"
#include "tests/play/play_test.h"
#include "tests/server/caller.h"

namespace {

const ChallengeActivityData& challenges() {
    return ActivityProxy::inst().challengeActivityData;
}
int gold() {
    return gameDataPorx::inst()._data.coin;
}

// Ends the fight that runs by the server's order.
void order(Practice& game, const char* outcome) {
    CG_Fight_GmCmd_Rqst command;
    command.cmd = outcome;
    command.Send(0);
    game.run(0.5);
}

// What the town has to tell or to give lies over the lobby or the hall. False when there is nothing.
bool readNews(Practice& game) {
    for (const char* place : {"GuideView/window", "OpenBoxView/okBtn", "OpenBoxView/skipBtn", "OpenBoxView/mask"})
        if (game.shows(place)) return game.tap(place), true;
    uiWindowManager& windows = uiWindowManager::inst();
    if (windows.IsOnTop("MainView") || windows.IsOnTop("ChallengeView")) return false;
    game.back();
    return true;
}
void readAllNews(Practice& game) {
    int calm = 0;
    for (int tries = 0; tries < 100 && calm < 5; ++tries, game.run(0.5)) calm = readNews(game) ? 0 : calm + 1;
}

class Challenges : public PlayTest {
  protected:
    void begin(std::initializer_list<std::string> orders = {}) {
        m_play = &start();
        ASSERT_TRUE(game().enterGame());
        game().debug({"cup 400", "coin 5000", "gem 500"});
        game().debug(orders);
        ActivityProxy::inst().ActivityDataRqst();
        game().run(1);
        readAllNews(game());
        ASSERT_TRUE(enterHall());
    }
    bool enterHall() {
        ActivitySys::inst().ShowChallengeView();
        readAllNews(game());
        return game().shows("ChallengeView/list/0");
    }
    Practice& game() { return *m_play; }
    bool soon(const std::function<bool()>& condition) { return game().waitFor(condition, 20); }
    bool appears(const char* window) {
        const bool there = soon([&] { return game().shows(window); });
        game().run(0.7);
        return there;
    }
    void fight(const char* button, const char* outcome, const char* then) {
        ASSERT_TRUE(game().tap(button));
        ASSERT_TRUE(game().waitFor([] { return GamePlayController::isInBattle; }, 60));
        for (int i = 0; i < 100 && !game().shows(then); ++i) order(game(), outcome);
        ASSERT_TRUE(appears(then));
    }
    void closeGifts() {
        ASSERT_TRUE(appears("OpenBoxView"));
        if (game().shows("OpenBoxView/skipBtn")) game().tap("OpenBoxView/skipBtn");
        ASSERT_TRUE(soon([&] { return game().shows("OpenBoxView/okBtn"); }));
        game().run(1);
        ASSERT_TRUE(game().tap("OpenBoxView/okBtn"));
        game().run(0.5);
    }

  private:
    Practice* m_play = nullptr;
};

TEST_F(Challenges, ARunLeadsFromTheHallToItsChest) {
    begin();
    const int before = gold();
    EXPECT_TRUE(game().shows("ChallengeView/list/1/locakTxt"));
    EXPECT_TRUE(game().tap("ChallengeView/list/1"));
    EXPECT_FALSE(game().shows("ChallengeExplainView")) << "the final one is locked";
    ASSERT_TRUE(game().tap("ChallengeView/list/0") && appears("ChallengeExplainView"));
    EXPECT_EQ(game().text("ChallengeExplainView/joinFeeGemCountTxt"), "200");
    ASSERT_TRUE(game().tap("ChallengeExplainView/joinBtn") && appears("ChallengeInfoView"));
    EXPECT_FALSE(game().shows("ChallengeExplainView"));
    EXPECT_EQ(gold(), before - 200);

    ASSERT_NO_FATAL_FAILURE(fight("ChallengeInfoView/fightBtn", "win", "ChallengeWinView"));
    EXPECT_EQ(game().text("ChallengeWinView/content/cardAddNum"), "+2");
    EXPECT_EQ(game().text("ChallengeWinView/content/goldAddNum"), "+10");
    ASSERT_TRUE(game().tap("ChallengeWinView/okBtn") && appears("ChallengeInfoView"));
    EXPECT_EQ(game().text("ChallengeInfoView/winCount"), "1");
    EXPECT_EQ(game().text("ChallengeInfoView/goldCountTxt"), "x50");
    EXPECT_EQ(game().text("ChallengeInfoView/nextGoldCountTxt"), "+50");
    ASSERT_NO_FATAL_FAILURE(fight("ChallengeInfoView/fightBtn", "lose", "ChallengeInfoView"));
    EXPECT_FALSE(game().shows("ChallengeInfoView/lastMalletTxt"));
    ASSERT_NO_FATAL_FAILURE(fight("ChallengeInfoView/fightBtn", "lose", "ChallengeInfoView"));
    EXPECT_TRUE(game().shows("ChallengeInfoView/lastMalletTxt"));

    // He has a look at the town, and finds the run where it was.
    game().back();
    ASSERT_TRUE(enterHall());
    EXPECT_EQ(game().text("ChallengeView/list/0/winTimesTxt"), "1");
    game().back();
    game().run(0.5);
    EXPECT_FALSE(game().shows("ChallengeView"));
    ASSERT_TRUE(enterHall() && game().tap("ChallengeView/list/0") && appears("ChallengeInfoView"));
    ASSERT_NO_FATAL_FAILURE(fight("ChallengeInfoView/fightBtn", "lose", "ChallengeInfoView"));
    EXPECT_FALSE(game().shows("ChallengeInfoView/fightBtn"));
    const int after = gold();
    ASSERT_TRUE(game().tap("ChallengeInfoView/openChestClick"));
    ASSERT_NO_FATAL_FAILURE(closeGifts());
    EXPECT_EQ(gold(), after + 50);
    EXPECT_EQ(challenges().currentType, EChallengeType::None);
    EXPECT_TRUE(game().shows("ChallengeView") && !game().shows("ChallengeInfoView"));
    EXPECT_EQ(challenges().commonChallenge->runsLeft, 1) << "today";
}

TEST_F(Challenges, InviteWhoeverHasComeSoFarUntilHeWantsNoMore) {
    const std::string kept = folder();
    const auto isInvited = [&](Practice& game) {
        for (int second = 0; second < 25; ++second) {
            if (game.shows("ChallengeJoinView")) return true;
            if (!game.closeNews()) game.openChests();
            game.run(1);
        }
        return false;
    };
    ASSERT_TRUE(Practice::earlier([&] {
        Practice game({.folder = kept});
        if (!game.enterGame()) return false;
        game.debug({"cup 400"});
        game.settle();
        game.openChests();
        if (!isInvited(game) || !game.tap("ChallengeJoinView/double_cancelBtn")) return false;
        game.run(1);
        return !game.shows("ChallengeJoinView");
    }));
    ASSERT_TRUE(Practice::earlier([&] {
        Practice game({.folder = kept});
        return game.enterGame() && isInvited(game) && game.tap("ChallengeJoinView/notipbtn") && (game.back(), true);
    }));
    Practice& game = start({.folder = kept});
    ASSERT_TRUE(game.enterGame());
    EXPECT_FALSE(isInvited(game));
}

TEST_F(Challenges, ATimedModeHasAPrizeForEachWin) {
    begin({"mode 3"});
    const int before = gold();
    ASSERT_TRUE(game().tap("ChallengeView/list/2") && appears("ChallengeCopyExplainView"));
    ASSERT_TRUE(game().tap("ChallengeCopyExplainView/freejoinBtn") && appears("ChallengeCopyInfoView"));
    ASSERT_NO_FATAL_FAILURE(fight("ChallengeCopyInfoView/fightBtn", "win", "ChallengeCopyInfoView"));
    ASSERT_TRUE(game().shows("ChallengeRewardInfoView")) << "the prize makes itself known";
    EXPECT_EQ(game().text("ChallengeRewardInfoView/number"), "100");
    ASSERT_TRUE(game().tap("ChallengeRewardInfoView/icon"));
    ASSERT_NO_FATAL_FAILURE(closeGifts());
    EXPECT_EQ(gold(), before + 100);
    EXPECT_FALSE(game().shows("ChallengeRewardInfoView")) << "nothing is left to take";
    ASSERT_TRUE(game().tap("ChallengeCopyInfoView/rewardsList/0") && appears("ChallengeRewardInfoView"));
    EXPECT_EQ(game().text("ChallengeRewardInfoView/number"), "1");
    game().back();
    game().run(0.3);
    EXPECT_TRUE(game().shows("ChallengeCopyInfoView") && !game().shows("ChallengeRewardInfoView"));

    for (int loss = 0; loss < 3; ++loss)
        ASSERT_NO_FATAL_FAILURE(fight("ChallengeCopyInfoView/fightBtn", "lose", "ChallengeCopyInfoView"));
    EXPECT_FALSE(game().shows("ChallengeCopyInfoView/fightBtn"));
    ASSERT_TRUE(game().tap("ChallengeCopyInfoView/returnBtn") && enterHall());
    ASSERT_TRUE(game().tap("ChallengeView/list/2") && appears("ChallengeCopyExplainView"));
    EXPECT_EQ(game().text("ChallengeCopyExplainView/joinFeeGemCountTxt"), "60");

    // The mode closes while he reads.
    const int left = challenges().GetTimedMode(EMatchType::Mirror)->remainTime;
    game().debug({"time " + std::to_string(left)});
    ActivityProxy::inst().ActivityDataRqst();
    ASSERT_TRUE(soon([&] { return !game().shows("ChallengeCopyExplainView"); }));
    EXPECT_FALSE(game().shows("ChallengeView/list/2"));
}

class TroubledChallenge : public Challenges, public testing::WithParamInterface<Mishap> {};

TEST_P(TroubledChallenge, CostsAndBringsOnce) {
    begin();
    const int before = gold();
    const auto during = [&](int command, const char* button, const std::function<bool()>& isDone) {
        server::Misbehaviour trouble = GetParam().kind;
        trouble.command = command;
        game().server().misbehave(trouble);
        game().tap(button);
        if (game().shows(button)) game().tap(button);  // he is in a hurry
        game().run(GetParam().seconds);
        game().server().misbehave({});
        for (int tries = 0; tries < 3 && !isDone(); ++tries) {
            if (game().shows(button)) game().tap(button);
            game().run(5);
        }
        EXPECT_TRUE(isDone());
    };
    ASSERT_TRUE(game().tap("ChallengeView/list/0") && appears("ChallengeExplainView"));
    during(CG_Activity_ChallengeStart_Rqst::wCmd, "ChallengeExplainView/joinBtn",
           [] { return challenges().currentType == EChallengeType::Common; });
    Caller same(game().server());
    same.token = AccountProx::inst().account.token;
    EXPECT_EQ(same.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).coin, before - 200);

    game().debug({"losses 3"});
    ActivityProxy::inst().GetActivityChallengeData();
    ActivitySys::inst().ShowChallengeInfoView(EChallengeType::Common, false, false);
    ASSERT_TRUE(appears("ChallengeInfoView/openChestClick"));
    during(CG_Activity_ChallengeReward_Rqst::wCmd, "ChallengeInfoView/openChestClick",
           [] { return challenges().currentType == EChallengeType::None; });
    EXPECT_EQ(same.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).coin, before - 200 + 40);
}

INSTANTIATE_TEST_SUITE_P(Replies, TroubledChallenge, mishaps(), nameOfMishap);
INSTANTIATE_TEST_SUITE_P(Refusals, TroubledChallenge,
                         testing::Values(Mishap{"Refused", {.refuseShare = 1, .times = 1}, 3}), nameOfMishap);

// ---- Whole runs, with something in the way at each step

enum class Strike { NoNetwork, NoServer, Killed };

struct Plan {
    const char* name;
    int kind;  // of the timed mode, or of the challenge
    bool wins;
    Strike trouble;
};

// What a run has been through, over all starts of the game.
class Diary {
  public:
    explicit Diary(std::string file) : m_file(std::move(file)) {
        std::ifstream in(m_file);
        for (std::string line; std::getline(in, line);) lines.insert(line);
    }
    bool has(const std::string& line) const { return lines.contains(line); }
    // False when it stood there already.
    bool write(const std::string& line) {
        if (!lines.insert(line).second) return false;
        std::ofstream(m_file, std::ios::app) << line << std::endl;
        return true;
    }
    std::string first() const {
        std::string line;
        std::ifstream in(m_file);
        std::getline(in, line);
        return line;
    }
    std::set<std::string> lines;

  private:
    const std::string m_file;
};

// Plays a run as its player does, always the next thing that the screen offers.
class Runner {
  public:
    Runner(Practice& game, const Plan& plan) : m_game(game), m_plan(plan) {}

    // One thing, which it names; "over" once nothing is left to do.
    std::string step() {
        if (m_game.shows("MsgBoxView/okBtn")) return did("a question", "MsgBoxView/okBtn");
        if (m_game.shows("OpenBoxView")) return unpack();
        if (m_game.shows("MatchingBattleView")) return waits("the search");
        if (GamePlayController::isInBattle && !m_game.shows("ChallengeWinView")) return fight();
        if (m_game.shows("ChallengeWinView")) return did("a win", "ChallengeWinView/okBtn");
        if (m_game.shows("ChallengeRewardInfoView")) return did("a prize", "ChallengeRewardInfoView/icon");
        if (m_game.shows("ChallengeInfoView/openChestClick"))
            return did("the chest", "ChallengeInfoView/openChestClick");
        if (m_game.shows("ChallengeInfoView")) return did("the way into a fight", "ChallengeInfoView/fightBtn");
        if (m_game.shows("ChallengeCopyInfoView/fightBtn"))
            return did("the way into a fight", "ChallengeCopyInfoView/fightBtn");
        if (m_game.shows("ChallengeCopyInfoView")) return did("the way home", "ChallengeCopyInfoView/returnBtn");
        if (isOver()) return "over";
        if (m_game.shows("ChallengeExplainView")) return did("the fee", "ChallengeExplainView/joinBtn");
        if (m_game.shows("ChallengeCopyExplainView")) return did("the fee", "ChallengeCopyExplainView/freejoinBtn");
        if (readNews(m_game)) return waits("the news");
        if (m_game.shows("ChallengeView")) return did("the hall", tent().c_str());
        ActivitySys::inst().ShowChallengeView();
        return waits("the lobby");
    }
    bool hasFought = false;

  private:
    bool isMode() const { return m_plan.kind >= static_cast<int>(EMatchType::Mirror); }
    std::string tent() const {
        return isMode() ? "ChallengeView/list/2" : "ChallengeView/list/" + std::to_string(m_plan.kind - 1);
    }
    bool isOver() const {
        if (!hasFought) return false;
        const GlobalChallengeActivity* mode = challenges().GetTimedMode(static_cast<EMatchType>(m_plan.kind));
        if (isMode()) return mode && mode->challengeState == EChallengeState::EndChallenge && !hasPrize(*mode);
        return challenges().currentType == EChallengeType::None;
    }
    std::string waits(const char* what) {
        m_game.run(0.5);
        return what;
    }
    std::string did(const char* what, const char* button) {
        m_game.run(0.4);
        if (m_game.shows(button)) m_game.tap(button);
        return what;
    }
    std::string unpack() {
        if (m_game.shows("OpenBoxView/okBtn")) return did("a reveal", "OpenBoxView/okBtn");
        return did("a reveal", m_game.shows("OpenBoxView/skipBtn") ? "OpenBoxView/skipBtn" : "OpenBoxView/mask");
    }
    std::string fight() {
        if (m_game.shows("ChooseHeroView/leftHero")) return did("the draft", "ChooseHeroView/leftHero");
        if (PvpDataProxy::inst().isOver) return waits("the last blow");
        order(m_game, m_plan.wins ? "win" : "lose");
        return "a fight";
    }
    Practice& m_game;
    const Plan& m_plan;
};

void strikeAt(Practice& game, Strike trouble) {
    if (trouble == Strike::NoServer) return game.restartServer();
    game.server().setReachable(false);
    game.run(8);
    game.server().setReachable(true);
}

// From a start of the game to its end: that of the run, or a sudden one.
bool playOn(const std::string& folder, const Plan& plan) {
    auto* game = new Practice({.folder = folder, .width = 270, .height = 480});  // nobody says goodbye to it
    Diary diary(folder + "/diary.txt");
    if (!game->enterGame()) return false;
    if (diary.lines.empty()) {
        game->debug({"cup 900", "coin 5000"});
        if (plan.kind >= static_cast<int>(EMatchType::Mirror)) game->debug({"mode " + std::to_string(plan.kind)});
        ActivityProxy::inst().ActivityDataRqst();
        readAllNews(*game);
        diary.write(std::to_string(gold()));
        return true;  // what his ranks owe him waits in letters when he comes back
    }
    Runner runner(*game, plan);
    constexpr int patience = 4000;
    for (int i = 0; i < patience; ++i) {
        runner.hasFought = diary.has("the last blow");
        const std::string what = runner.step();
        const GlobalChallengeActivity* mode = challenges().GetTimedMode(static_cast<EMatchType>(plan.kind));
        if (const ChallengeData* run = challenges().GetCurrentChallengeData())
            if (run->challengeState == EChallengeState::EndChallenge)
                diary.write("ended " + std::to_string(run->winCount) + ":" + std::to_string(run->loseCount) + " for " +
                            std::to_string(std::atoi(diary.first().c_str()) - gold()));
        if (what == "over" && mode)
            diary.write("ended " + std::to_string(mode->winCount) + ":" + std::to_string(mode->loseCount));
        const bool isNew = diary.write(what);
        if (what == "over") return true;
        if (!isNew) continue;
        if (plan.trouble == Strike::Killed) return true;
        strikeAt(*game, plan.trouble);
    }
    std::printf("it stands still: %s\n", game->picture("failed-" + std::string(plan.name)).c_str());
    return false;
}

// HALFBOARD_RUNS=1 plays all kinds, won and lost, with each trouble.
TEST_F(PlayTest, EveryRunComesToItsEndWhateverHappens) {
    const struct {
        const char* name;
        int kind;
        const char *won, *lost;
    } kinds[] = {{"common", 1, "ended 9:0 for 200", "ended 0:3 for 200"},
                 {"final", 2, "ended 12:0 for 1000", "ended 0:3 for 1000"},
                 {"mirror", 3, "ended 9:0", "ended 0:3"},
                 {"surprise", 4, "ended 9:0", "ended 0:3"},
                 {"draft", 5, "ended 9:0", "ended 0:3"}};
    const bool isLong = std::getenv("HALFBOARD_RUNS");
    int runs = 0, troubles = 0;
    for (const auto& kind : kinds)
        for (const bool wins : {false, true})
            for (const Strike trouble : {Strike::NoNetwork, Strike::NoServer, Strike::Killed}) {
                const bool isShort = !wins && ((kind.kind == 1 && trouble == Strike::Killed) ||
                                               (kind.kind == 5 && trouble == Strike::NoServer));
                if (!isLong && !isShort) continue;
                const Plan plan{kind.name, kind.kind, wins, trouble};
                const std::string own = folder() + "/run" + std::to_string(++runs);
                std::filesystem::create_directories(own);
                int starts = 0;
                while (!Diary(own + "/diary.txt").has("over") && ++starts < 40)
                    ASSERT_TRUE(Practice::earlier([&] { return playOn(own, plan); })) << kind.name << wins;
                const Diary diary(own + "/diary.txt");
                EXPECT_TRUE(diary.has(wins ? kind.won : kind.lost)) << kind.name << testing::PrintToString(diary.lines);
                troubles += static_cast<int>(diary.lines.size()) - 3;
            }
    std::printf("%d runs, %d troubles\n", runs, troubles);
}

}  // namespace
