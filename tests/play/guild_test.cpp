// The guild's tab as people use it: alone, with residents, and two of them in one house.
#include <algorithm>

#include "client/account/account_prox.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_sys.h"
#include "client/guild/invite_join_guild_view.h"
#include "client/lobby/main_view.h"
#include "client/player/game_data_porx.h"
#include "client/social/mail_proxy.h"
#include "client/ui/auto_pop_view_sys.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/guild.h"
#include "common/messages/social.h"
#include "tests/play/guests.h"
#include "tests/play/play_test.h"
#include "tests/server/band.h"
#include "tests/server/caller.h"

namespace {

const std::string houseName = "Wild Geese";

// To what the owl explains.
void listen(Practice& game) {
    while (game.shows("GuideView/window") && game.tap("GuideView/window")) game.run(1);
}

// On the guild's tab, with a rank and gold for a house.
bool goToGuilds(Practice& game) {
    if (!game.enterGame()) return false;
    game.debug({"cup 300", "coin 3000"});
    game.settle();
    if (!game.tap("MainView/botomlist/3")) return false;
    game.run(1.5);
    listen(game);
    return true;
}

bool found(Practice& game, bool hasBell = false) {
    const bool isWritten =
        game.tap("GuildView/createType") && game.waitFor([&] { return game.shows("GuildCreateView"); }, 3);
    game.run(0.5);
    if (hasBell) game.tap("GuildCreateView/limit_next");
    return isWritten && game.type("GuildCreateView/name_input", houseName) && game.tap("GuildCreateView/create_btn");
}

bool isAtHome(Practice& game) {
    const bool is =
        game.waitFor([&] { return game.shows("GuildHallView") && !GuildProxy::inst().GuildEvents.empty(); }, 30);
    game.run(1.5);
    listen(game);
    // The owl's last word leads to the cards.
    game.run(1);
    if (game.shows("GuildDonationView")) game.tap("GuildDonationView/close");
    game.run(0.5);
    return is;
}

// ---- Two people

EGuildJob neighboursJob() {
    const std::vector<GuildMember>& members = GuildProxy::inst().mData.memberList;
    return members.size() == 2 ? members[1].memberJob : EGuildJob(-1);
}

// The other one's card, and a button on it.
bool actOnNeighbour(Practice& game, const char* button, const std::function<bool()>& done) {
    for (int tries = 0; tries < 5 && !done(); ++tries) {
        if (!game.shows("GuildInfoView")) game.tap("GuildHallView/info_btn");
        game.run(2);
        const bool isFirst = game.text("GuildInfoView/memberlist/0/name") == gameDataPorx::inst()._data.nickName;
        game.tap(isFirst ? "GuildInfoView/memberlist/1" : "GuildInfoView/memberlist/0");
        game.waitFor([&] { return game.shows(button); }, 10);
        game.run(0.5);
        game.tap(button);
        game.waitFor(done, 10);
    }
    game.run(10);  // for him to see it
    return done();
}

bool lead(Practice& game) {
    if (!goToGuilds(game) || !found(game) || !isAtHome(game)) return false;
    const auto has = [](EGuildJob job) { return [job] { return neighboursJob() == job; }; };
    return game.waitFor(has(EGuildJob::Common), 200) &&
           actOnNeighbour(game, "GuildMemberInfoView/ascensionBtn", has(EGuildJob::Senior)) &&
           actOnNeighbour(game, "GuildMemberInfoView/kickoutBtn", has(EGuildJob::Common)) &&
           actOnNeighbour(game, "GuildMemberInfoView/kickoutBtn",
                          [] { return GuildProxy::inst().mData.memberList.size() == 1; });
}

TEST_F(PlayTest, ANeighbourJoinsRisesAndReadsWhyHeHadToLeave) {
    Guests guests;
    const int leader = guests.invite({.folder = folder() + "/leader", .play = &lead});
    Practice& game = start(guests.host());
    guests.open(game);
    ASSERT_TRUE(goToGuilds(game));
    // One answer in five is lost, and the server starts anew at each step.
    const auto trouble = [&] {
        game.restartServer();
        game.server().misbehave({.dropShare = 0.2});
    };
    game.server().misbehave({.dropShare = 0.2});
    const auto seesHouse = [&] {
        if (GuildProxy::inst().mSearchData.empty()) game.tap("GuildView/recommondBtn");
        game.run(1);
        return !GuildProxy::inst().mSearchData.empty();
    };
    ASSERT_TRUE(game.waitFor(seesHouse, 100));
    ASSERT_TRUE(game.tap("GuildView/recommondlist/0"));
    ASSERT_TRUE(game.waitFor([&] { return game.text("GuildInfoView/guildname") == houseName; }, 10));
    game.run(1);
    ASSERT_TRUE(game.tap("GuildInfoView/joinBtn"));
    trouble();
    ASSERT_TRUE(isAtHome(game));
    const auto hasJob = [](EGuildJob job) { return [job] { return GuildProxy::inst().OwnJob() == job; }; };
    EXPECT_TRUE(!game.shows("GuildHallView/reviewBtn") || hasJob(EGuildJob::Senior)()) << "newcomers open to nobody";

    ASSERT_TRUE(game.waitFor(hasJob(EGuildJob::Senior), 200));
    game.run(0.5);
    EXPECT_TRUE(game.shows("GuildHallView/reviewBtn")) << "it is his job now";
    trouble();
    ASSERT_TRUE(game.waitFor(hasJob(EGuildJob::Common), 200));
    trouble();
    ASSERT_TRUE(game.waitFor([&] { return game.shows("GuildView"); }, 200)) << "he had to leave";
    const auto hasLetter = [] {
        const std::vector<MailData>& box = MailProxy::inst().mailDatas.MailDict;
        return std::ranges::any_of(
            box, [](const MailData& mail) { return mail.Detail().title.find(houseName) != std::string::npos; });
    };
    EXPECT_TRUE(game.waitFor(hasLetter, 30));
    ASSERT_TRUE(game.waitFor([&] { return guests.hasLeft(leader); }, 100));
    EXPECT_TRUE(guests.wentWell(leader));
}

// ---- One person

TEST_F(PlayTest, AGuildsDoorTellsOfAnAnswerUntilItHasCome) {
    Practice& game = start();
    ASSERT_TRUE(goToGuilds(game));
    Caller founder(game.server(), "founder");
    for (const char* gift : {"cup 500", "coin 5000"}) founder.debug(gift);
    CG_Guild_Create_Rqst house;
    house.guildName = houseName;
    house.guildBadge = "1004";
    house.enterSetting = EGuildEnter::Audit;
    ASSERT_EQ(founder.ask<GC_Guild_Create_Rspd>(house).errorCode, 0);
    game.tap("GuildView/recommondBtn");
    game.run(1);
    const auto door = [&] {
        game.tap("GuildView/recommondlist/0");
        game.run(1);
        return game.text("GuildInfoView/joinBtn");
    };
    const std::string invitation = door();
    ASSERT_TRUE(game.tap("GuildInfoView/joinBtn"));
    for (const bool isAnswered : {false, true}) {
        game.run(10);
        game.back();
        game.run(1);
        EXPECT_EQ(door() == invitation, isAnswered);
        CG_Guild_Audit_Rqst no;
        no.applyId = founder.ask<GC_Guild_ApplyList_Rspd>(CG_Guild_ApplyList_Rqst()).applyList.at(0).applyId;
        founder.ask<GC_Guild_Audit_Rspd>(no);
    }
}

TEST_F(PlayTest, ADoubleTapAtTheDoorAnswersOnePerson) {
    Practice& game = start();
    ASSERT_TRUE(goToGuilds(game) && found(game, true) && isAtHome(game));
    for (const char* name : {"first", "second"}) {
        Caller guest(game.server(), name);
        guest.debug("cup 500");
        CG_Guild_Enter_Rqst request;
        request.guildId = GuildProxy::inst().mData.guildId;
        ASSERT_EQ(guest.ask<GC_Guild_Enter_Rspd>(request).errorCode, 0);
    }
    ASSERT_TRUE(game.tap("GuildHallView/reviewBtn"));
    game.run(1);
    const auto isAnswered = [](const GuildApply& one) { return one.isHandled != 0; };
    for (int taps = 0; taps < 2; ++taps) {
        if (game.shows("GuildReviewView/up_List/0/noBtn")) game.tap("GuildReviewView/up_List/0/noBtn");
        game.run(0.3);
    }
    EXPECT_EQ(std::ranges::count_if(GuildProxy::inst().ApplyList, isAnswered), 1);
}

class TroubledGuild : public PlayTest, public testing::WithParamInterface<Mishap> {};

TEST_P(TroubledGuild, IsFoundedOnceAndHearsEachLineOnce) {
    Practice& game = start();
    ASSERT_TRUE(goToGuilds(game));
    const int gold = gameDataPorx::inst()._data.coin;
    const auto happens = [&](int command) {
        server::Misbehaviour trouble = GetParam().kind;
        trouble.command = command;
        game.server().misbehave(trouble);
    };
    happens(CG_Guild_Create_Rqst::wCmd);
    ASSERT_TRUE(found(game));
    game.tap("GuildCreateView/create_btn");  // he is in a hurry
    game.run(GetParam().seconds);
    game.server().misbehave({});
    for (int tries = 0; tries < 3 && !game.shows("GuildHallView"); ++tries) {
        game.run(5);
        if (game.shows("GuildCreateView")) game.tap("GuildCreateView/create_btn");
    }
    ASSERT_TRUE(isAtHome(game));
    EXPECT_TRUE(game.waitFor([&] { return gameDataPorx::inst()._data.coin == gold - 1000; }, 10));

    happens(CG_Guild_Chat_Rqst::wCmd);
    ASSERT_TRUE(game.type("GuildHallView/chat_input", "Is anybody here?"));
    game.tap("GuildHallView/chatBtn");
    game.run(GetParam().seconds);
    game.server().misbehave({});
    const auto lines = [] {
        return std::ranges::count(GuildProxy::inst().GuildEvents, EGuildEventType::Chat, &GuildEvent::eventType);
    };
    if (!game.waitFor([&] { return lines() > 0; }, 10)) {
        EXPECT_EQ(game.text("GuildHallView/chat_input"), "Is anybody here?") << "what wasn't heard stays";
        game.tap("GuildHallView/chatBtn");
        game.run(5);
    }
    EXPECT_EQ(lines(), 1);
    EXPECT_EQ(game.text("GuildHallView/chat_input"), "");
}

INSTANTIATE_TEST_SUITE_P(Replies, TroubledGuild, mishaps(), nameOfMishap);

// ---- Whoever has to go

class LostGuild : public PlayTest {
  protected:
    void begin() {
        m_play = &start({.server = [](server::Options& options) { options.seed = 1, options.residents = 40; }});
        ASSERT_TRUE(goToGuilds(game()));
        leader.emplace(game().server(), "leader");
        leader->debug("band 13");
        game().debug({"purse 500", "hero 20002"});
        moveIn();
        listen(game());
        game().run(1);
        while (game().closeNews()) game().run(0.5);
    }
    void moveIn(EGuildJob job = EGuildJob::Common) {
        game().debug({"band 0", "job " + std::to_string(static_cast<int>(job))});
        const auto isIn = [=] {
            return !GuildProxy::inst().mData.guildId.empty() && GuildProxy::inst().OwnJob() == job;
        };
        ASSERT_TRUE(game().waitFor([&] { return isIn() && game().shows("GuildHallView"); }, 15));
        game().run(1.5);
    }
    void go(const std::vector<const char*>& way) {
        for (const char* place : way) {
            ASSERT_TRUE(game().tap(place)) << place;
            game().run(1.5);
        }
        ASSERT_FALSE(isNothingOpen()) << way.back();
    }
    static bool isNothingOpen() { return uiWindowManager::inst().IsOnTop("MainView"); }
    void removeHim() {
        CG_Guild_Kick_Rqst request;
        request.userId = AccountProx::inst().getUId();
        ASSERT_EQ(leader->ask<GC_Guild_Kick_Rspd>(request).errorCode, 0);
    }
    bool isInTheStreet() {
        const bool is = game().waitFor([&] { return game().shows("GuildView"); }, 15);
        game().run(1);
        return is;
    }
    Practice& game() { return *m_play; }
    std::optional<Caller> leader;

  private:
    Practice* m_play = nullptr;
};

TEST_F(LostGuild, LeavesNoWindowBehind) {
    ASSERT_NO_FATAL_FAILURE(begin());
    const std::vector<std::vector<const char*>> ways = {
        {"GuildHallView/info_btn", "GuildInfoView/memberlist/1"},
        {"GuildHallView/donatBtn", "GuildDonationView/createBtn"},
        {"GuildHallView/donatBtn", "GuildDonationView/tipBtn"},
        {"GuildHallView/guildShopBtn", "GuildShopView/shopItemContent/list/0"},
        {"GuildHallView/guildGoldBtn", "GuildGoldView/goldlevel_btn"},
        {"GuildHallView/guildBattleBtn", "GuildTeamWorkView/spotsList/1", "GuildTeamBattleView/hero1"},
        {"GuildHallView/guildBattleBtn", "GuildTeamWorkView/rankBtn"},
        {"GuildHallView/guildBattleBtn", "GuildTeamWorkView/rewardBtn"},
        {"GuildHallView/guildBattleBtn", "GuildTeamWorkView/info_btn"},
    };
    for (const std::vector<const char*>& way : ways) {
        if (GuildProxy::inst().mData.guildId.empty()) {
            ASSERT_NO_FATAL_FAILURE(moveIn());
        }
        ASSERT_NO_FATAL_FAILURE(go(way));
        ASSERT_NO_FATAL_FAILURE(removeHim());
        ASSERT_TRUE(isInTheStreet()) << way.back();
        EXPECT_TRUE(isNothingOpen()) << way.back();
    }
}

TEST_F(LostGuild, TakesTheToolsOfAJobWithIt) {
    ASSERT_NO_FATAL_FAILURE(begin());
    const struct {
        EGuildJob job;
        std::vector<const char*> way;
        const char* window;
    } tools[] = {{EGuildJob::VicePresident,
                  {"GuildHallView/info_btn", "GuildInfoView/settingBtn", "GuildSettingView/selectIcon"},
                  "GuildSettingView"},
                 {EGuildJob::Senior, {"GuildHallView/reviewBtn"}, "GuildReviewView"}};
    for (const auto& [job, way, window] : tools) {
        game().debug({"job " + std::to_string(static_cast<int>(job))});
        ASSERT_TRUE(game().waitFor([=] { return GuildProxy::inst().OwnJob() == job; }, 10));
        game().run(1);
        ASSERT_NO_FATAL_FAILURE(go(way));
        CG_Guild_ChangeJob_Rqst lower;
        lower.userId = AccountProx::inst().getUId();
        lower.memberJob = EGuildJob(static_cast<int>(job) - 1);
        ASSERT_EQ(leader->ask<GC_Guild_ChangeJob_Rspd>(lower).errorCode, 0);
        EXPECT_TRUE(game().waitFor([&] { return !game().shows(window); }, 15)) << window;
        game().run(1);
        EXPECT_FALSE(game().shows("GuildBadgeView"));
        while (!isNothingOpen()) game().back(), game().run(0.5);
    }
}

// He is removed while he buys: what the server has sold is his, and what it hasn't costs nothing.
TEST_F(LostGuild, KeepsPurchasesWhole) {
    ASSERT_NO_FATAL_FAILURE(begin());
    for (const bool isSold : {true, false}) {
        if (GuildProxy::inst().mData.guildId.empty()) {
            ASSERT_NO_FATAL_FAILURE(moveIn());
        }
        ASSERT_NO_FATAL_FAILURE(go({"GuildHallView/guildShopBtn", "GuildShopView/guildShop"}));
        const GuildShopItem row = GuildProxy::inst().guildShopList.at(0);
        ASSERT_NO_FATAL_FAILURE(go({"GuildShopView/shopItemContent/list/0"}));
        const int coins = gameDataPorx::inst()._data.guildCoin;
        if (isSold) {
            game().server().misbehave({.dropShare = 1, .command = CG_Guild_ShopBuy_Rqst::wCmd, .times = 1});
        } else {
            ASSERT_NO_FATAL_FAILURE(removeHim());
        }
        ASSERT_TRUE(game().tap("BuyItemSureView/BuyBtn"));
        if (isSold) {
            game().run(0.5);
            ASSERT_NO_FATAL_FAILURE(removeHim());
        }
        ASSERT_TRUE(isInTheStreet());
        game().run(5);
        EXPECT_EQ(gameDataPorx::inst()._data.guildCoin, coins - (isSold ? row.currencyValue : 0));
        EXPECT_EQ(game().shows("OpenBoxView"), isSold) << "he sees what he got";
        while (!isNothingOpen()) game().closeNews();
    }
}

TEST_F(PlayTest, WhoeverLivesNowhereIsInvitedOnce) {
    Practice& game = start();
    ASSERT_TRUE(game.enterGame());
    game.debug({"cup 300"});
    game.settle();
    game.openChests();
    const auto isInvited = [&] { return game.shows("InviteJoinGuildView"); };
    const auto comes = [&](const char* window) {
        for (int news = 0; news < 30 && !game.shows(window); ++news) {
            game.run(0.7);
            if (!game.shows(window) && !game.closeNews()) game.openChests();
        }
        return game.shows(window);
    };
    ASSERT_TRUE(comes("InviteJoinGuildView"));
    game.run(0.5);
    AutoPopViewSys::inst().Add(AutoPopViewSys::SeasonStart, {"SettingView", [] { return true; }, {}});
    ASSERT_TRUE(game.tap("InviteJoinGuildView/notipbtn"));
    ASSERT_TRUE(game.tap("InviteJoinGuildView/double_okBtn"));
    EXPECT_TRUE(game.waitFor([&] { return game.shows("GuildView"); }, 5));
    EXPECT_FALSE(isInvited());
    EXPECT_TRUE(InviteJoinGuildView::isUnwanted.get());
    game.run(3);
    EXPECT_FALSE(game.shows("SettingView")) << "what else waits opens in the lobby";
    MainView::Open(E_MainViewRelevanceView::BATTLE_MAIN);
    EXPECT_TRUE(comes("SettingView"));
}

TEST_F(PlayTest, NeighboursRingAndMoveIn) {
    Practice& game = start({.server = [](server::Options& options) { options.residents = 300; }});
    ASSERT_TRUE(goToGuilds(game));
    ASSERT_TRUE(found(game, true));
    ASSERT_TRUE(isAtHome(game));
    game.run(150);
    ASSERT_TRUE(game.tap("GuildHallView/reviewBtn"));
    ASSERT_TRUE(game.waitFor([&] { return game.shows("GuildReviewView/up_List/0/yesBtn"); }, 5));
    const std::string name = game.text("GuildReviewView/up_List/0/playerName");
    game.run(0.5);
    ASSERT_TRUE(game.tap("GuildReviewView/up_List/0/yesBtn"));
    EXPECT_TRUE(game.waitFor([] { return GuildProxy::inst().mData.memberList.size() == 2; }, 10));
    EXPECT_EQ(GuildProxy::inst().mData.memberList.back().nickName, name);
    ASSERT_TRUE(game.tap("GuildReviewView/recruitBtn"));
    ASSERT_TRUE(game.type("GuildReviewView/recruitInput", "Two beds, one blanket"));
    ASSERT_TRUE(game.tap("GuildReviewView/okBtn"));
    ASSERT_TRUE(game.waitFor([&] { return game.text("GuildView/recruitlist/0/desc") == "Two beds, one blanket"; }, 10));
    game.run(1);
    ASSERT_TRUE(game.tap("GuildView/close"));
    EXPECT_TRUE(game.waitFor([&] { return game.shows("GuildHallView"); }, 5));
}

TEST_F(PlayTest, AGuildOfResidentsShowsWhoSpeaksAndWhoLeads) {
    Practice& game = start({.server = [](server::Options& options) { options.residents = 60; }});
    ASSERT_TRUE(goToGuilds(game));
    ASSERT_TRUE(game.shows("GuildView/recommondlist/0"));
    game.debug({"guild 1"});
    ASSERT_TRUE(isAtHome(game)) << "the page follows";
    const std::vector<GuildEvent>& events = GuildProxy::inst().GuildEvents;
    const auto spoken =
        std::ranges::find(events.rbegin(), events.rend(), EGuildEventType::Chat, &GuildEvent::eventType);
    ASSERT_NE(spoken, events.rend());
    const auto line = std::distance(spoken, events.rend()) - 1;
    ASSERT_TRUE(game.tap("GuildHallView/chatlist/" + std::to_string(line) + "/headicon"));
    ASSERT_TRUE(game.waitFor([&] { return game.shows("UserSampleInfoView/herolist/3"); }, 5));
    EXPECT_EQ(GuildProxy::inst().CurMemberInfo.nickName, spoken->nickName);
    EXPECT_TRUE(game.tap("UserSampleInfoView/herolist/0")) << "nothing lies over it";
    game.back();
    game.run(0.5);

    ASSERT_TRUE(game.tap("GuildHallView/info_btn"));
    game.run(1);
    EXPECT_FALSE(game.shows("GuildInfoView/settingBtn"));
    GuildSys::inst().OpenMemeberInfo(GuildProxy::inst().mData.presidentUserId, false);
    GuildProxy::inst().GuildMemberInfo(GuildProxy::inst().mData.presidentUserId);
    ASSERT_TRUE(game.waitFor([&] { return game.shows("GuildMemberInfoView/impeachmentBtn"); }, 5)) << "he is asleep";
    game.run(0.5);
    ASSERT_TRUE(game.tap("GuildMemberInfoView/impeachmentBtn"));
    game.run(0.5);
    ASSERT_TRUE(game.tap("MsgBoxView/double_okBtn"));
    EXPECT_TRUE(game.waitFor([&] { return events.back().eventType == EGuildEventType::BePresident; }, 15));
}

}  // namespace
