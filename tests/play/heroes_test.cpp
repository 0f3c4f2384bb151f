// Heroes grow, change places in the team and prove themselves; players learn talents.
#include <algorithm>

#include "client/account/account_prox.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/play_logic.h"
#include "client/config/hero_config.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/heroes/hero_proxy.h"
#include "client/heroes/hero_sys.h"
#include "client/heroes/talent_proxy.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/item_proxy.h"
#include "common/messages/shop.h"
#include "engine/toolkit/list.h"
#include "engine/toolkit/root.h"
#include "engine/toolkit/scroll_pane.h"
#include "tests/play/fight_player.h"
#include "tests/play/play_test.h"
#include "tests/server/caller.h"

namespace {

constexpr int pip = 20002, oona = 20006;  // green both

class Heroes : public PlayTest {
  protected:
    // A game on the page of heroes, after debug commands.
    void begin(std::initializer_list<std::string> commands) {
        m_play = &start({.server = [](server::Options& options) { options.seed = 1; }});
        ASSERT_TRUE(game().enterGame());
        change(commands);
        game().settle();
        ASSERT_TRUE(game().tap("MainView/botomlist/1"));
        game().run(1);
    }
    Practice& game() { return *m_play; }

    // The game hears of it when it asks next.
    void change(std::initializer_list<std::string> commands) {
        Caller same(game().server());
        same.token = AccountProx::inst().account.token;
        for (const std::string& command : commands) same.debug(command);
        const int answers = game().server().requestCount(CG_Item_Data_Rqst::wCmd);
        gameDataPorx::inst().SendGetUserDataRsst();
        CG_Item_Data_Rqst().Send(0);
        ASSERT_TRUE(
            game().waitFor([&] { return game().server().requestCount(CG_Item_Data_Rqst::wCmd) > answers; }, 10));
        game().run(0.5);
    }
    void change(const std::string& command) { change({command}); }

    int level(int hero) { return ItemProxy::inst().GetItemData(hero)->level; }
    int gold() { return gameDataPorx::inst()._data.coin; }
    bool soon(const std::function<bool()>& condition) { return game().waitFor(condition, 15); }

    void openFirstOfTheTeam() {
        ASSERT_TRUE(game().tap("HeroView/ui_box/0/topherolist/0"));
        ASSERT_TRUE(soon([&] { return game().shows("HeroInfoView"); }));
        game().run(0.5);
    }
    void openTalents() {
        ASSERT_TRUE(game().tap("HeroView/ui_box/0/talentBtn"));
        ASSERT_TRUE(soon([] { return TalentProxy::inst().data.TalentPoint == 1; }));
        game().run(1);
        while (game().shows("GuideView")) {
            game().tap("GuideView/n12");
            game().run(0.5);
        }
    }
    // The longest line of one colour, as the game's own hint finds it.
    void drawALine() {
        std::vector<int> best;
        for (int colour = 1; colour <= 4; ++colour) {
            const std::vector<int> line = LocalplayLogic::inst().FindPieceLine(colour);
            if (line.size() > best.size()) best = line;
        }
        std::string cells;
        for (const int cell : best)
            cells += (cells.empty() ? "" : ",") + std::to_string(cell % 5) + "_" + std::to_string(cell / 5);
        game().draw(cells);
    }

  private:
    Practice* m_play = nullptr;
};

}  // namespace

TEST_F(Heroes, RiseJoinTheTeamAndFight) {
    begin({"hero 20006", "cards 20002", "cup 5"});
    const int before = gold();
    openFirstOfTheTeam();
    engine::ui::Root::inst().tap(game().find("HeroInfoView/levelupBtn"));  // an eager finger pays once
    ASSERT_TRUE(game().tap("HeroInfoView/levelupBtn"));
    ASSERT_TRUE(soon([&] { return game().shows("HeroLevelUpView"); }));
    EXPECT_TRUE(game().tap("HeroLevelUpView")) << "another quick tap";
    game().run(4);
    EXPECT_EQ(level(pip), 2);
    EXPECT_EQ(gold(), before - 20);
    EXPECT_EQ(HeroSys::inst().GetCurCombat(), 5) << "the line-up counts him anew";
    EXPECT_EQ(game().text("HeroLevelUpView/hero_lvup_atk/atkLastText"), "2");
    const OneItem& cards = *ItemProxy::inst().GetItemData(pip);
    EXPECT_GT(cards.count, 0);
    EXPECT_EQ(game().text("HeroLevelUpView/barText"), std::to_string(cards.count) + "/4") << "he keeps the others";
    ASSERT_TRUE(game().tap("HeroLevelUpView"));
    game().run(0.5);
    EXPECT_FALSE(game().shows("HeroInfoView"));

    // Oona stands below Pip: both are his.
    ASSERT_TRUE(game().tap("HeroView/ui_box/0/herolist/4"));
    game().run(0.5);
    ASSERT_EQ(game().text("HeroInfoView/tiptitle"), "Oona");
    ASSERT_TRUE(game().tap("HeroInfoView/addBtn"));
    ASSERT_TRUE(soon([] { return heroProxy::inst().CheckInTeam(oona); }));
    EXPECT_FALSE(heroProxy::inst().CheckInTeam(pip));
    game().run(0.5);
    EXPECT_EQ(game().text("HeroView/ui_box/0/topherolist/0/name"), "Oona");

    engine::ui::ScrollPane& page = *static_cast<engine::ui::List*>(game().find("HeroView/ui_box"))->scrollPane();
    page.setPos(0, 1000);
    for (const char* way : {"HeroUpTipsView/ToHeroBtn", ""}) {
        ASSERT_TRUE(game().tap("MainView/botomlist/2"));
        game().run(1);
        ASSERT_TRUE(game().tap("BattleMainView/battleBtn"));
        ASSERT_TRUE(soon([&] { return game().shows("HeroUpTipsView"); })) << "the others could rise, too";
        game().run(0.5);
        if (*way == 0) break;
        ASSERT_TRUE(game().tap(way));
        game().run(1);
        EXPECT_EQ(page.posY(), 0) << "it leads to the team";
    }
    ASSERT_TRUE(game().tap("HeroUpTipsView/ToBattleBtn"));
    ASSERT_TRUE(game().waitFor([] { return GamePlayController::isInBattle; }, 60));
    const OneHero* green = PvpDataProxy::inst().GetSelfBattleHeroByColor(static_cast<int>(E_HeroColor::GREEN));
    ASSERT_TRUE(green);
    EXPECT_EQ(green->heroId, oona);
}

TEST_F(Heroes, GrowWithGemsWhereGoldAndRunesAreMissing) {
    begin({"hero 20002", "hero 20002", "cards 20002", "gem 500"});  // his fourth level takes runes
    change({"runes -20", "coin -" + std::to_string(gold())});
    openFirstOfTheTeam();
    ASSERT_TRUE(game().tap("HeroInfoView/levelupBtn"));
    ASSERT_TRUE(soon([&] { return game().shows("MsgBoxView/okBtn"); })) << "gold for gems";
    game().run(0.5);
    ASSERT_TRUE(game().tap("MsgBoxView/okBtn"));
    ASSERT_TRUE(soon([&] { return gold() >= 120 && game().shows("MsgBoxView/okBtn"); })) << "then runes for gems";
    game().run(0.5);
    ASSERT_TRUE(game().tap("MsgBoxView/okBtn"));
    ASSERT_TRUE(soon([&] { return level(pip) == 4; }));
    EXPECT_EQ(gameDataPorx::inst()._data.runeData.spriteGreen, 0);
}

TEST_F(Heroes, AreRaisedWithGemsThatAreTakenOnce) {
    begin({"cards 20002", "gem 500"});
    change("coin -" + std::to_string(gold()));
    const int gems = gameDataPorx::inst()._data.gems;
    openFirstOfTheTeam();
    ASSERT_TRUE(game().tap("HeroInfoView/levelupBtn"));
    ASSERT_TRUE(soon([&] { return game().shows("MsgBoxView/okBtn"); }));
    game().run(0.5);
    game().server().misbehave({.delayShare = 1, .delaySeconds = 0.3, .command = CG_Item_GemBuyCoin_Rqst::wCmd});
    ASSERT_TRUE(game().tap("MsgBoxView/okBtn"));
    ASSERT_TRUE(game().tap("HeroInfoView/levelupBtn")) << "he can't wait";
    EXPECT_FALSE(game().shows("MsgBoxView")) << "the same offer again";
    ASSERT_TRUE(soon([&] { return level(pip) == 2; }));
    EXPECT_EQ(gameDataPorx::inst()._data.gems, gems - 1);
}

TEST_F(Heroes, StayAsTheyAreWithoutCardsOrGems) {
    begin({});
    change({"gem -" + std::to_string(gameDataPorx::inst()._data.gems), "coin -" + std::to_string(gold())});
    openFirstOfTheTeam();
    ASSERT_TRUE(game().tap("HeroInfoView/levelupBtn"));
    game().run(1);
    EXPECT_EQ(level(pip), 1);
    EXPECT_TRUE(game().shows("ShopView")) << "off to where gold is";
    EXPECT_FALSE(game().shows("HeroInfoView")) << "it would lie over it";
    ASSERT_TRUE(game().tap("MainView/botomlist/1"));
    game().run(1);

    change({"hero 20002", "coin 100"});
    openFirstOfTheTeam();
    EXPECT_TRUE(game().shows("HeroInfoView/levelupBtn/noCards")) << "two cards, and four are needed";
    ASSERT_TRUE(game().tap("HeroInfoView/levelupBtn"));
    game().run(1);
    EXPECT_FALSE(game().shows("HeroView")) << "off to where cards are";
    EXPECT_EQ(level(pip), 2);
}

TEST_F(Heroes, LoseATrialAndWinIt) {
    begin({"cup 200", "exp 2000"});
    for (int rise = 0; rise < 14; ++rise) change("hero 20002");
    openFirstOfTheTeam();
    const auto startTrial = [&] {
        game().run(1);
        ASSERT_TRUE(game().tap("HeroTrialView/startBtn"));
        ASSERT_TRUE(game().waitFor(mayDraw, 90));
    };
    ASSERT_TRUE(game().tap("HeroInfoView/trialBtn"));
    ASSERT_NO_FATAL_FAILURE(startTrial());
    // The server lets nobody go in the first round, nor in the rival's turn.
    const auto isBack = [&] { return game().shows("HeroTrialView"); };
    for (int tries = 0; tries < 60 && !game().waitFor(isBack, 3); ++tries)
        if (mayDraw()) PvpDataProxy::inst().GiveUpToFight();
    ASSERT_TRUE(isBack());
    EXPECT_EQ(heroProxy::inst().GetHeroById(pip)->heroTrialLevel, 0);

    ASSERT_NO_FATAL_FAILURE(startTrial());
    const int before = gold();
    while (game().waitFor([&] { return mayDraw() || PvpDataProxy::inst().isOver; }, 200) &&
           !PvpDataProxy::inst().isOver) {
        drawALine();
        ASSERT_TRUE(game().waitFor([] { return !mayDraw(); }, 5)) << "the line wasn't taken";
    }
    ASSERT_TRUE(game().waitFor([&] { return game().shows("HeroTrialWinView"); }, 60));
    EXPECT_EQ(gold(), before + 200);
    game().run(1);
    ASSERT_TRUE(game().tap("HeroTrialWinView/okBtn"));
    ASSERT_TRUE(soon([&] { return game().shows("HeroTrialView"); })) << "back to the ladder";
    EXPECT_EQ(heroProxy::inst().GetHeroById(pip)->heroTrialLevel, 1);
}

TEST_F(Heroes, LeaveTheirPlayerTimeToLearnTalents) {
    begin({"gem 500"});
    ASSERT_NO_FATAL_FAILURE(openTalents());
    const auto reset = [&] {
        if (!game().tap("TalentView/ResetBtn") || !soon([&] { return game().shows("MsgBoxView/double_okBtn"); }))
            return false;
        game().run(0.5);
        return game().tap("MsgBoxView/double_okBtn");
    };
    const auto learn = [&] {
        return game().tap("TalentView/upgradeBtn") && soon([] { return TalentProxy::inst().data.TalentPoint == 0; });
    };
    ASSERT_TRUE(learn());
    EXPECT_EQ(game().text("TalentView/list/6/level"), "1/5");
    ASSERT_TRUE(reset());
    ASSERT_TRUE(soon([&] { return game().text("TalentView/list/6/level") == "0/5"; })) << "the first time is free";

    ASSERT_TRUE(learn());
    const int gems = gameDataPorx::inst()._data.gems;
    ASSERT_TRUE(reset());
    ASSERT_TRUE(soon([] { return TalentProxy::inst().data.TalentPoint == 1; }));
    EXPECT_EQ(gameDataPorx::inst()._data.gems, gems - 100);
    ASSERT_TRUE(game().tap("TalentView/backBtn"));
    ASSERT_TRUE(soon([&] { return !game().shows("TalentView") && game().shows("HeroView"); }));
}

namespace {
class TroubledHeroes : public Heroes, public testing::WithParamInterface<Mishap> {
  protected:
    void tapInTrouble(const std::string& button, int command) {
        server::Misbehaviour trouble = GetParam().kind;
        trouble.command = command;
        game().server().misbehave(trouble);
        ASSERT_TRUE(game().tap(button));
        game().run(GetParam().seconds);
        game().server().misbehave({});
    }
    void close(const std::string& window, const std::string& button) {
        game().run(1);
        if (game().shows(window)) {
            EXPECT_TRUE(game().tap(window + button));
        }
        game().run(0.5);
    }
};
}  // namespace

TEST_P(TroubledHeroes, GetWhatIsPaidForOnce) {
    begin({"hero 20006", "cards 20002"});
    const int before = gold();
    openFirstOfTheTeam();
    ASSERT_NO_FATAL_FAILURE(tapInTrouble("HeroInfoView/levelupBtn", CG_Hero_LevelUp_Rqst::wCmd));
    ASSERT_TRUE(soon([&] { return level(pip) == 2 && gold() == before - 20; })) << level(pip) << ", " << gold();
    close("HeroLevelUpView", "");
    close("HeroInfoView", "/closetipbtn");

    ASSERT_TRUE(game().tap("HeroView/ui_box/0/herolist/4"));
    game().run(0.5);
    ASSERT_NO_FATAL_FAILURE(tapInTrouble("HeroInfoView/addBtn", CG_Hero_AddTeam_Rqst::wCmd));
    ASSERT_TRUE(soon([] { return heroProxy::inst().CheckInTeam(oona); }));
    close("HeroInfoView", "/closetipbtn");

    ASSERT_NO_FATAL_FAILURE(openTalents());
    ASSERT_NO_FATAL_FAILURE(tapInTrouble("TalentView/upgradeBtn", CG_Talent_LevelUp_Rqst::wCmd));
    ASSERT_TRUE(soon([&] { return game().text("TalentView/list/6/level") == "1/5"; }));
    game().run(1);
    ASSERT_TRUE(game().tap("TalentView/ResetBtn"));
    game().run(0.5);
    ASSERT_NO_FATAL_FAILURE(tapInTrouble("MsgBoxView/double_okBtn", CG_Talent_Reset_Rqst::wCmd));
    ASSERT_TRUE(soon([&] { return game().text("TalentView/list/6/level") == "0/5"; }));
    EXPECT_EQ(TalentProxy::inst().data.TalentPoint, 1);
    EXPECT_EQ(level(pip), 2);
}

INSTANTIATE_TEST_SUITE_P(Replies, TroubledHeroes, mishaps(), nameOfMishap);
