// The guild tab: for one player, with residents, and for two players of the same guild.
#include <algorithm>

#include "client/account/account_prox.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_sys.h"
#include "client/guild/invite_join_guild_view.h"
#include "client/lobby/main_view.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/social/mail_proxy.h"
#include "client/ui/auto_pop_view_sys.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/guild.h"
#include "common/messages/social.h"
#include "engine/device/device.h"
#include "engine/toolkit/scroll_pane.h"
#include "tests/play/other_clients.h"
#include "tests/play/play_test.h"
#include "tests/server/test_client.h"
#include "tests/server/test_guild.h"

namespace {

// The guild name that ties the two players' games together. The leader creates the guild under it,
// the other player checks it in the guild's window before joining, and the mail after the removal
// is recognised by it.
const std::string newGuildName = "Wild Geese";

// The loop ends when no explanation shows or when a tap fails, so a window that shows but can't be
// tapped doesn't hang the test. Each tap gets a second in which the next explanation can appear.
void closeExplanations(TestGame& game) {
    while (game.shows("GuideView/window") && game.tap("GuideView/window")) game.run(1);
}

// Opens the guild tab with the rank and the gold that a new guild takes.
bool openGuildTab(TestGame& game) {
    if (!game.enterGame()) return false;
    // The fault test below sees a new guild cost 1000 gold, so 3000 is enough to found one and
    // would also pay for an unwanted second one.
    game.runDebugCommands({"cup 300", "coin 3000"});
    game.closePopups();
    if (!game.tap("MainView/botomlist/3")) return false;
    game.run(1.5);
    closeExplanations(game);
    // True means only that the tab was tapped. Callers notice a page that didn't open at their
    // next tap or wait there.
    return true;
}

// Returns true once the button for creating was tapped, not once the guild exists, so callers go
// on with waitForGuildHall(). If the form doesn't open, the chain of conditions stops before
// anything is typed. With `byApplication` the entry setting is moved on by one, and the tests that
// pass it then expect applicants to wait for an answer.
bool createGuild(TestGame& game, bool byApplication = false) {
    const bool isWritten = game.tap("GuildView/createType") && game.waitFor("GuildCreateView", 3);
    game.run(0.5);
    if (byApplication) game.tap("GuildCreateView/limit_next");
    return isWritten && game.type("GuildCreateView/name_input", newGuildName) && game.tap("GuildCreateView/create_btn");
}

bool waitForGuildHall(TestGame& game) {
    // Both the page and at least one event are needed, because the page can show before the
    // guild's events have come. The result is stored here, before the explanations are closed, so
    // the clean-up below runs after a timeout too and can't alter the answer.
    const bool is =
        game.waitFor([&] { return game.shows("GuildHallView") && !GuildProxy::inst().GuildEvents.empty(); }, 30);
    game.run(1.5);
    closeExplanations(game);
    // The last explanation opens the donations.
    game.run(1);
    // Closed only if it shows, so the helper also works when no explanation led to the donations.
    if (game.shows("GuildDonationView")) game.tap("GuildDonationView/close");
    game.run(0.5);
    return is;
}

// ---- Two players

EGuildJob otherMembersJob() {
    // The own player is expected at index 0 and the other one at index 1. With any other count the
    // result is -1, which is meant to equal no real job: while the leader is alone, a wait for
    // `Common` goes on instead of reading past the end.
    const std::vector<GuildMember>& members = GuildProxy::inst().mData.memberList;
    return members.size() == 2 ? members[1].memberJob : EGuildJob(-1);
}

// Opens the other member's window and taps a button there until `isDone` returns true.
bool changeOtherMember(TestGame& game, const char* button, const std::function<bool()>& isDone) {
    // Replies get lost and the server restarts while this runs, so one try may not be enough. The
    // goal is checked before each try because a surplus tap would do harm: playLeader() uses the
    // same button first to demote a senior member and then to remove the common one.
    for (int tries = 0; tries < 5 && !isDone(); ++tries) {
        if (!game.shows("GuildInfoView")) game.tap("GuildHallView/info_btn");
        game.run(2);
        // The rows of this window needn't follow the order of `memberList`, so the own row is
        // recognised by its name. If row 0 holds the own name, row 1 is tapped, otherwise row 0.
        const bool isFirst = game.text("GuildInfoView/memberlist/0/name") == gameDataPorx::inst()._data.nickName;
        game.tap(isFirst ? "GuildInfoView/memberlist/1" : "GuildInfoView/memberlist/0");
        game.waitFor(button, 10);
        game.run(0.5);
        game.tap(button);
        game.waitFor(isDone, 10);
    }
    game.run(10);  // time for the other player's game to show the change
    // Asked again after the pause, so a change that didn't last counts as a failure.
    return isDone();
}

// The script for the second game. Its steps mirror the waits in the test of the joining member:
// common, senior, common again, gone. The two games meet only through the server, and the chain
// stops at the first step that fails.
bool playLeader(TestGame& game) {
    if (!openGuildTab(game) || !createGuild(game) || !waitForGuildHall(game)) return false;
    const auto has = [](EGuildJob job) { return [job] { return otherMembersJob() == job; }; };
    // The long limit covers the time in which the other player finds the guild, joins it and has
    // the server restarted.
    return game.waitFor(has(EGuildJob::Common), 200) &&
           changeOtherMember(game, "GuildMemberInfoView/ascensionBtn", has(EGuildJob::Senior)) &&
           changeOtherMember(game, "GuildMemberInfoView/kickoutBtn", has(EGuildJob::Common)) &&
           changeOtherMember(game, "GuildMemberInfoView/kickoutBtn",
                             [] { return GuildProxy::inst().mData.memberList.size() == 1; });
}

TEST_F(PlayTest, ANewSearchForGuildsReplacesTheLastOne) {
    TestGame& game = start({.residents = 300});
    ASSERT_TRUE(game.enterGame());
    // Only the first reply to a list request is held back, for one second. The second search
    // starts after 0.3 seconds, so it is sent while the first is still unanswered.
    game.server().injectFaults({.delayShare = 1, .delaySeconds = 1, .command = CG_Guild_List_Rqst::wCmd, .times = 1});
    GuildProxy::inst().SearchRqst("no such guild", 0);
    game.run(0.3);
    GuildProxy::inst().SearchRqst("", 0);
    // No guild is expected to match the first search, so a filled list shows that the second one
    // was neither dropped nor overwritten by the late reply.
    EXPECT_TRUE(game.waitFor([] { return !GuildProxy::inst().mSearchData.empty(); }, 10));
}

TEST_F(PlayTest, AMemberJoinsIsPromotedAndGetsMailWhenRemoved) {
    OtherClients others;
    // The leader gets a folder of its own below this test's folder, so the two games don't share
    // their files.
    const int leader = others.add({.folder = folder() + "/leader", .play = &playLeader});
    TestGame& game = start(others.hostOptions());
    others.start(game);
    ASSERT_TRUE(openGuildTab(game));
    // A fifth of the replies is lost, and the server restarts at each step.
    const auto restartWithFaults = [&] {
        // The faults are injected after the restart, so that the server loses replies in its new
        // run as well.
        game.restartServer();
        game.server().injectFaults({.dropShare = 0.2});
    };
    game.server().injectFaults({.dropShare = 0.2});
    // This condition also acts: each time it is asked, it requests the list again while that is
    // empty. The leader may not have founded the guild yet, or the reply may have been lost, so
    // waiting without asking again could last for ever.
    const auto isGuildListed = [&] {
        if (GuildProxy::inst().mSearchData.empty()) game.tap("GuildView/recommondBtn");
        game.run(1);
        return !GuildProxy::inst().mSearchData.empty();
    };
    ASSERT_TRUE(game.waitFor(isGuildListed, 100));
    ASSERT_TRUE(game.tap("GuildView/recommondlist/0"));
    ASSERT_TRUE(game.waitFor([&] { return game.text("GuildInfoView/guildname") == newGuildName; }, 10));
    game.run(1);
    ASSERT_TRUE(game.tap("GuildInfoView/joinBtn"));
    // The restart follows the tap at once, so joining has to succeed even if the request or its
    // reply is caught by it.
    restartWithFaults();
    ASSERT_TRUE(waitForGuildHall(game));
    const auto hasJob = [](EGuildJob job) { return [job] { return GuildProxy::inst().OwnJob() == job; }; };
    // The leader may have promoted the player before the page was ready. The button is therefore
    // allowed if the player is already a senior member, and wrong otherwise.
    EXPECT_TRUE(!game.shows("GuildHallView/reviewBtn") || hasJob(EGuildJob::Senior)())
        << "common members can't accept applicants";

    ASSERT_TRUE(game.waitFor(hasJob(EGuildJob::Senior), 200));
    game.run(0.5);
    EXPECT_TRUE(game.shows("GuildHallView/reviewBtn")) << "a promoted member must be able to accept applicants";
    restartWithFaults();
    ASSERT_TRUE(game.waitFor(hasJob(EGuildJob::Common), 200));
    restartWithFaults();
    ASSERT_TRUE(game.waitFor("GuildView", 200)) << "a kicked player must leave the guild's page";
    // Looks only for the guild's name within the title, so the rest of the wording doesn't matter.
    const auto hasMailAboutGuild = [] {
        const std::vector<MailData>& box = MailProxy::inst().mailDatas.MailDict;
        return std::ranges::any_of(
            box, [](const MailData& mail) { return mail.Detail().title.find(newGuildName) != std::string::npos; });
    };
    EXPECT_TRUE(game.waitFor(hasMailAboutGuild, 30));
    // The leader's result can be judged only after its script has ended, which includes a pause of
    // ten seconds after each change.
    ASSERT_TRUE(game.waitFor([&] { return others.hasEnded(leader); }, 100));
    EXPECT_TRUE(others.hasSucceeded(leader));
}

// ---- One player

TEST_F(PlayTest, TheJoinButtonShowsAnApplicationUntilItIsAnswered) {
    TestGame& game = start();
    ASSERT_TRUE(openGuildTab(game));
    TestClient founder(game.server(), "founder");
    for (const char* gift : {"cup 500", "coin 5000"}) founder.runDebugCommand(gift);
    CG_Guild_Create_Rqst creation;
    creation.guildName = newGuildName;
    creation.guildBadge = "1004";
    // With this setting a request to join becomes an application that the founder has to answer.
    // Otherwise the button would have no waiting state to show.
    creation.enterSetting = EGuildEnter::Audit;
    ASSERT_EQ(founder.ask<GC_Guild_Create_Rspd>(creation).errorCode, 0);
    game.tap("GuildView/recommondBtn");
    game.run(1);
    // Opens the window anew each time, so the text comes from the current state and not from what
    // the last window still showed.
    const auto openJoinButton = [&] {
        game.tap("GuildView/recommondlist/0");
        game.run(1);
        return game.text("GuildInfoView/joinBtn");
    };
    const std::string joinText = openJoinButton();
    ASSERT_TRUE(game.tap("GuildInfoView/joinBtn"));
    // In the first pass the application is open, so the button must differ from `joinText`; the
    // founder then refuses it. In the second pass the button must show `joinText` again. The ten
    // seconds at the start of each pass let the news of the last step arrive.
    for (const bool isAnswered : {false, true}) {
        game.run(10);
        game.pressBack();
        game.run(1);
        EXPECT_EQ(openJoinButton() == joinText, isAnswered);
        CG_Guild_Audit_Rqst no;
        // Only the application's id is set. The request's default answer serves as the refusal.
        no.applyId = founder.ask<GC_Guild_ApplyList_Rspd>(CG_Guild_ApplyList_Rqst()).applyList.at(0).applyId;
        founder.ask<GC_Guild_Audit_Rspd>(no);
    }
}

TEST_F(PlayTest, ADoubleTapAnswersOnlyOneApplication) {
    TestGame& game = start();
    ASSERT_TRUE(openGuildTab(game) && createGuild(game, true) && waitForGuildHall(game));
    // Two applicants are needed: with one, a second tap would find nothing to answer and the test
    // would pass without proving anything. Each guest exists for one pass only, so the
    // applications must outlast their senders.
    for (const char* name : {"first", "second"}) {
        TestClient guest(game.server(), name);
        guest.runDebugCommand("cup 500");
        CG_Guild_Enter_Rqst request;
        request.guildId = GuildProxy::inst().mData.guildId;
        ASSERT_EQ(guest.ask<GC_Guild_Enter_Rspd>(request).errorCode, 0);
    }
    ASSERT_TRUE(game.tap("GuildHallView/reviewBtn"));
    game.run(1);
    const auto isAnswered = [](const GuildApply& one) { return one.isHandled != 0; };
    // The second tap comes 0.3 seconds after the first, when the next applicant may have moved up
    // into row 0. It is skipped if the button is already gone.
    for (int taps = 0; taps < 2; ++taps) {
        if (game.shows("GuildReviewView/up_List/0/noBtn")) game.tap("GuildReviewView/up_List/0/noBtn");
        game.run(0.3);
    }
    // Counts handled entries instead of comparing the list's length, so it relies on an answered
    // application staying in `ApplyList` with its mark.
    EXPECT_EQ(std::ranges::count_if(GuildProxy::inst().ApplyList, isAnswered), 1);
}

TEST_F(PlayTest, AfterClosingTheirGuildInTheListPlayersCanCreateAnother) {
    TestGame& game = start();
    ASSERT_TRUE(openGuildTab(game) && createGuild(game) && waitForGuildHall(game));
    // Opens the list while the player still has a guild. The button for creating must come back in
    // this same window after the exit, without the tab being opened again.
    GuildSys::inst().ShowGuildList();
    game.run(1);
    ASSERT_TRUE(game.tap("GuildView/recommondlist/0"));
    game.run(1);
    ASSERT_TRUE(game.tap("GuildInfoView/ExitBtn"));
    game.run(0.5);
    ASSERT_TRUE(game.tap("MsgBoxView/double_okBtn"));
    game.run(1);
    EXPECT_TRUE(game.shows("GuildView/createType"));
}

TEST_F(PlayTest, NoGuildWindowOpensAfterThePlayerHasLeftThePage) {
    TestGame& game = start();
    ASSERT_TRUE(openGuildTab(game) && createGuild(game) && waitForGuildHall(game));
    // Must come before the requests: it holds their replies back, so that they arrive only after
    // the player has gone to another page. The three seconds at the end leave time for them to
    // come and open a window wrongly.
    NetManager::inst().SleepHttp(1);
    GuildProxy::inst().DonateListRqst();
    GuildProxy::inst().GuildMemberInfo(AccountProx::inst().getUId());
    GuildSys::inst().SetShowSample(0, true);
    game.run(0.1);
    MainView::Open(E_MainViewRelevanceView::HERO);
    game.run(3);
    EXPECT_FALSE(game.shows("GuildDonationView"));
    EXPECT_FALSE(game.shows("UserSampleInfoView"));
}

// Runs its tests once for each kind of fault that replyFaults() lists.
class GuildWithReplyFaults : public PlayTest, public testing::WithParamInterface<ReplyFault> {};

TEST_P(GuildWithReplyFaults, IsCreatedOnceAndGetsEachChatLineOnce) {
    TestGame& game = start();
    ASSERT_TRUE(openGuildTab(game));
    const int gold = gameDataPorx::inst()._data.coin;
    // Limits the fault to one command, so that the rest of the traffic stays undisturbed and a
    // failure points to this request.
    const auto injectFaultsInto = [&](int command) {
        server::InjectedFaults faults = GetParam().faults;
        faults.command = command;
        game.server().injectFaults(faults);
    };
    injectFaultsInto(CG_Guild_Create_Rqst::wCmd);
    ASSERT_TRUE(createGuild(game));
    game.tap("GuildCreateView/create_btn");  // a second, impatient tap
    game.run(GetParam().seconds);
    game.server().injectFaults({});
    // If the form is still open, the player tries again, as a real one would. The server may
    // already have made the guild and lost only the reply, so this tap must not make a second one.
    for (int tries = 0; tries < 3 && !game.shows("GuildHallView"); ++tries) {
        game.run(5);
        if (game.shows("GuildCreateView")) game.tap("GuildCreateView/create_btn");
    }
    ASSERT_TRUE(waitForGuildHall(game));
    // Shows that the guild was paid for once. With 3000 gold the balance must be 2000; a second
    // creation would leave 1000.
    EXPECT_TRUE(game.waitFor([&] { return gameDataPorx::inst()._data.coin == gold - 1000; }, 10));

    injectFaultsInto(CG_Guild_Chat_Rqst::wCmd);
    ASSERT_TRUE(game.type("GuildHallView/chat_input", "Is anybody here?"));
    game.tap("GuildHallView/chatBtn");
    game.run(GetParam().seconds);
    game.server().injectFaults({});
    const auto lines = [] {
        return std::ranges::count(GuildProxy::inst().GuildEvents, EGuildEventType::Chat, &GuildEvent::eventType);
    };
    // Two outcomes are fine: the line arrives, or it doesn't and the text is still in the input,
    // ready to be sent by another tap. After either one there must be a single line and an empty
    // input.
    if (!game.waitFor([&] { return lines() > 0; }, 10)) {
        EXPECT_EQ(game.text("GuildHallView/chat_input"), "Is anybody here?")
            << "a text that wasn't sent must stay in the input";
        game.tap("GuildHallView/chatBtn");
        game.run(5);
    }
    EXPECT_EQ(lines(), 1);
    EXPECT_EQ(game.text("GuildHallView/chat_input"), "");
}

INSTANTIATE_TEST_SUITE_P(Replies, GuildWithReplyFaults, replyFaults(), replyFaultName);

// ---- Members who are removed or demoted

class FormerMember : public PlayTest {
  protected:
    // The assertions in this and the other helpers only leave the helper itself. Callers wrap them
    // in ASSERT_NO_FATAL_FAILURE, or the test would go on without its setup.
    void startGame() {
        start({.seed = 1, .residents = 40});
        ASSERT_TRUE(openGuildTab(game()));
        // The leader needs the running server, so it is made only here. Its guild must exist
        // before joinLeadersGuild() puts the player into it.
        leader.emplace(game().server(), "leader");
        leader->runDebugCommand("band 13");
        game().runDebugCommands({"purse 500", "hero 20002"});
        joinLeadersGuild();
        closeExplanations(game());
        game().closePopups();
    }
    void joinLeadersGuild(EGuildJob job = EGuildJob::Common) {
        game().runDebugCommands({"band 0", "job " + std::to_string(static_cast<int>(job))});
        // Checks the job as well as the guild, since they are set by two commands and the news of
        // one may come before that of the other.
        const auto isIn = [=] {
            return !GuildProxy::inst().mData.guildId.empty() && GuildProxy::inst().OwnJob() == job;
        };
        ASSERT_TRUE(game().waitFor([&] { return isIn() && game().shows("GuildHallView"); }, 15));
        game().run(1.5);
    }
    void openByTaps(const std::vector<const char*>& path) {
        for (const char* place : path) {
            ASSERT_TRUE(game().tap(place)) << place;
            game().run(1.5);
        }
        // Some window must cover the main view now. Without this check, a path that opened nothing
        // would let the later test for a bare main view pass. The path must not be empty, as its
        // last entry names the failure.
        ASSERT_FALSE(isMainViewOnTop()) << path.back();
    }
    static bool isMainViewOnTop() { return uiWindowManager::inst().IsOnTop("MainView"); }
    // The leader asks the server directly, so the player's game has sent nothing itself and learns
    // of the removal only from the server.
    void removePlayer() {
        CG_Guild_Kick_Rqst request;
        request.userId = AccountProx::inst().getUId();
        ASSERT_EQ(leader->ask<GC_Guild_Kick_Rspd>(request).errorCode, 0);
    }
    bool waitForGuildList() {
        // The result is taken before the extra second, which gives the windows above the page time
        // to close.
        const bool is = game().waitFor("GuildView", 15);
        game().run(1);
        return is;
    }
    // Empty until startGame() has run, so removePlayer() must not be called earlier.
    std::optional<TestClient> leader;
};

TEST_F(FormerMember, SeesNoGuildWindows) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    // Each path is a chain of taps from the guild's page to a window, some of them with a second
    // window on top of the first. All windows of the chain have to vanish when the player is
    // removed.
    const std::vector<std::vector<const char*>> paths = {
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
    for (const std::vector<const char*>& path : paths) {
        // The first pass uses the membership from startGame(); each later one has to join again,
        // because the pass before ended with a removal.
        if (GuildProxy::inst().mData.guildId.empty()) {
            ASSERT_NO_FATAL_FAILURE(joinLeadersGuild());
        }
        ASSERT_NO_FATAL_FAILURE(openByTaps(path));
        ASSERT_NO_FATAL_FAILURE(removePlayer());
        ASSERT_TRUE(waitForGuildList()) << path.back();
        EXPECT_TRUE(isMainViewOnTop()) << path.back();
    }
}

TEST_F(FormerMember, SeesNoItemThatWasTappedWhileTheNewsCame) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    ASSERT_NO_FATAL_FAILURE(openByTaps({"GuildHallView/guildShopBtn"}));
    ASSERT_NO_FATAL_FAILURE(removePlayer());
    // Marks the moment when the game has heard of a change and asks for the guild's data but has
    // no answer yet. Holding the replies back from here keeps this gap open long enough for a tap.
    ASSERT_TRUE(game().waitFor([] { return NetManager::inst().isQueued(CG_Guild_Data_Rqst::wCmd); }, 15));
    NetManager::inst().SleepHttp(1);
    game().run(0.1);
    ASSERT_TRUE(game().tap("GuildShopView/shopItemContent/list/0"));
    // Proves that the tap fell into the gap. Only then does the bare main view at the end show
    // that a window opened this late is closed too.
    ASSERT_TRUE(game().shows("BuyItemSureView"));
    ASSERT_TRUE(waitForGuildList());
    EXPECT_TRUE(isMainViewOnTop());
}

TEST_F(FormerMember, SeesNoWindowsOfALostJob) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    const struct {
        EGuildJob job;
        std::vector<const char*> path;
        const char* window;
    } windowsByJob[] = {{EGuildJob::VicePresident,
                         {"GuildHallView/info_btn", "GuildInfoView/settingBtn", "GuildSettingView/selectIcon"},
                         "GuildSettingView"},
                        {EGuildJob::Senior, {"GuildHallView/reviewBtn"}, "GuildReviewView"}};
    // In each pass the player gets the job, opens a window that needs it and is then demoted, but
    // stays in the guild. So only the windows of the lost job have to close, not the whole page.
    for (const auto& [job, path, window] : windowsByJob) {
        game().runDebugCommands({"job " + std::to_string(static_cast<int>(job))});
        ASSERT_TRUE(game().waitFor([=] { return GuildProxy::inst().OwnJob() == job; }, 10));
        game().run(1);
        ASSERT_NO_FATAL_FAILURE(openByTaps(path));
        CG_Guild_ChangeJob_Rqst lower;
        lower.userId = AccountProx::inst().getUId();
        // Relies on the jobs being numbered upwards by rank, so that one less is the next lower
        // job.
        lower.memberJob = EGuildJob(static_cast<int>(job) - 1);
        ASSERT_EQ(leader->ask<GC_Guild_ChangeJob_Rspd>(lower).errorCode, 0);
        EXPECT_TRUE(game().waitFor([&] { return !game().shows(window); }, 15)) << window;
        game().run(1);
        // The first path opens the choice of badges above the settings. It must not be left behind
        // when the window below it closes.
        EXPECT_FALSE(game().shows("GuildBadgeView"));
        while (!isMainViewOnTop()) game().pressBack(), game().run(0.5);
    }
}

// The player is removed while buying. An item that was already sold arrives; otherwise nothing is paid.
TEST_F(FormerMember, PaysOnlyForDeliveredPurchases) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    // In the first pass the server sells the item but its reply is lost, and the player is removed
    // before the game knows. In the second the removal comes before the purchase, so the server
    // has to refuse it.
    for (const bool isSold : {true, false}) {
        if (GuildProxy::inst().mData.guildId.empty()) {
            ASSERT_NO_FATAL_FAILURE(joinLeadersGuild());
        }
        ASSERT_NO_FATAL_FAILURE(openByTaps({"GuildHallView/guildShopBtn", "GuildShopView/guildShop"}));
        // A copy, because the price is still needed after the removal, when the shop's list may
        // have changed.
        const GuildShopItem row = GuildProxy::inst().guildShopList.at(0);
        ASSERT_NO_FATAL_FAILURE(openByTaps({"GuildShopView/shopItemContent/list/0"}));
        const int coins = gameDataPorx::inst()._data.guildCoin;
        if (isSold) {
            game().server().injectFaults({.dropShare = 1, .command = CG_Guild_ShopBuy_Rqst::wCmd, .times = 1});
        } else {
            ASSERT_NO_FATAL_FAILURE(removePlayer());
        }
        ASSERT_TRUE(game().tap("BuyItemSureView/BuyBtn"));
        if (isSold) {
            game().run(0.5);
            ASSERT_NO_FATAL_FAILURE(removePlayer());
        }
        ASSERT_TRUE(waitForGuildList());
        game().run(5);
        // For example, with 500 coins and a price of 40, 460 must be left in the first pass and
        // 500 in the second.
        EXPECT_EQ(gameDataPorx::inst()._data.guildCoin, coins - (isSold ? row.currencyValue : 0));
        EXPECT_EQ(game().shows("OpenBoxView"), isSold) << "the player must see the bought items";
        while (!isMainViewOnTop()) game().closePopup();
    }
}

TEST_F(PlayTest, APlayerWithoutAGuildIsInvitedOnce) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.runDebugCommands({"cup 300"});
    game.closePopups();
    game.openChests();
    const auto isInvited = [&] { return game.shows("InviteJoinGuildView"); };
    // Plays on in the lobby for up to 30 rounds of 0.7 seconds, about 21 seconds, until the window
    // appears. The window is looked for again after each pause, so that closePopup() doesn't close
    // the very one being awaited. With nothing to close, chests are opened to keep things going.
    const auto comes = [&](const char* window) {
        for (int news = 0; news < 30 && !game.shows(window); ++news) {
            game.run(0.7);
            if (!game.shows(window) && !game.closePopup()) game.openChests();
        }
        return game.shows(window);
    };
    ASSERT_TRUE(comes("InviteJoinGuildView"));
    game.run(0.5);
    // Puts a second window into the queue whose condition always holds, so nothing but the current
    // page can keep it from opening. It must wait while the guild tab is open and appear once the
    // player is back in the lobby.
    AutoPopViewSys::inst().Add(AutoPopViewSys::SeasonStart, {"SettingView", [] { return true; }, {}});
    ASSERT_TRUE(game.tap("InviteJoinGuildView/notipbtn"));
    ASSERT_TRUE(game.tap("InviteJoinGuildView/double_okBtn"));
    EXPECT_TRUE(game.waitFor("GuildView", 5));
    EXPECT_FALSE(isInvited());
    EXPECT_TRUE(InviteJoinGuildView::isUnwanted.get());
    game.run(3);
    EXPECT_FALSE(game.shows("SettingView")) << "other waiting windows must open only in the lobby";
    MainView::Open(E_MainViewRelevanceView::BATTLE_MAIN);
    EXPECT_TRUE(comes("SettingView"));
}

TEST_F(PlayTest, RemovingAMemberDoesNotCloseTheWindowOfTheNext) {
    TestGame& game = start({.residents = 60});
    ASSERT_TRUE(openGuildTab(game));
    game.runDebugCommands({"band 4"});
    // The helper also asks for events, which this guild may not have. Five members, the player and
    // four others, are accepted as proof too.
    ASSERT_TRUE(waitForGuildHall(game) || GuildProxy::inst().mData.memberList.size() == 5);
    // A copy, so that index 2 still means the same member after the one at index 1 has been
    // removed.
    const std::vector<GuildMember> members = GuildProxy::inst().mData.memberList;
    // Takes two steps: the first call opens the window, the second requests the data to fill it.
    const auto open = [](const GuildMember& member) {
        GuildSys::inst().OpenMemeberInfo(member.userId, false);
        GuildProxy::inst().GuildMemberInfo(member.userId);
    };
    open(members.at(1));
    game.run(1);
    // The order makes the case: the reply to the removal is held back, the window is hidden, and
    // the next member's window is opened. When the late reply comes, it must not close a window
    // that now belongs to somebody else.
    NetManager::inst().SleepHttp(1);
    game.find("GuildMemberInfoView/kickoutBtn")->click();
    game.run(0.1);
    uiWindowManager::inst().HideWindow("GuildMemberInfoView");
    open(members.at(2));
    ASSERT_TRUE(game.waitFor([] { return GuildProxy::inst().mData.memberList.size() == 4; }, 10));
    EXPECT_TRUE(game.shows("GuildMemberInfoView"));
}

// ---- A leader who opens windows again while a reply is late

class HastyLeader : public PlayTest {
  protected:
    void startGame(size_t others = 4) {
        start({.residents = 60});
        ASSERT_TRUE(openGuildTab(game()));
        game().runDebugCommands({"band " + std::to_string(others)});
        ASSERT_TRUE(
            game().waitFor([&] { return game().shows("GuildHallView") && members().size() == others + 1; }, 30));
        game().run(1.5);
        closeExplanations(game());
        game().closePopups();
    }
    // Refers to the live list, which changes with the server's news. Tests that need a member
    // later keep the id instead of an index.
    static const std::vector<GuildMember>& members() { return GuildProxy::inst().mData.memberList; }
    void open(std::initializer_list<const char*> buttons) {
        for (const char* button : buttons) {
            ASSERT_TRUE(game().tap(button));
            game().run(0.5);
        }
    }
    // Taps a button whose request isn't answered for two seconds.
    void tapWhileLate(const char* button) {
        // Set before the tap, because the tap itself sends the request that has to wait.
        NetManager::inst().SleepHttp(1);
        ASSERT_TRUE(game().tap(button));
    }
    void waitForReplies() {
        // An empty queue means that nothing is waiting for an answer; the second after it lets the
        // windows take in the last one.
        ASSERT_TRUE(game().waitFor([] { return NetManager::inst().queueLength() == 0; }, 10));
        game().run(1);
    }
};

TEST_F(HastyLeader, SendsAMessageWithoutBeingToldToWait) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    int tips = 0;
    NetManager::inst().MustWaitHandler.add([&] { ++tips; });
    ASSERT_TRUE(game().type("GuildHallView/chat_input", "Hello!"));
    ASSERT_NO_FATAL_FAILURE(tapWhileLate("GuildHallView/chatBtn"));
    ASSERT_NO_FATAL_FAILURE(waitForReplies());
    // Needed beside the count of tips: if no message had been sent at all, there would be no tip
    // either.
    EXPECT_EQ(game().server().requestCount(CG_Guild_Chat_Rqst::wCmd), 1);
    EXPECT_EQ(tips, 0);
}

TEST_F(HastyLeader, DoesNotSaveTheOldRulesAgain) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    ASSERT_NO_FATAL_FAILURE(open({"GuildHallView/info_btn", "GuildInfoView/settingBtn"}));
    ASSERT_TRUE(game().type("GuildSettingView/desc_input", "Quiet people"));
    ASSERT_NO_FATAL_FAILURE(tapWhileLate("GuildSettingView/sureBtn"));
    ASSERT_NO_FATAL_FAILURE(open({"GuildSettingView/close", "GuildInfoView/settingBtn"}));
    EXPECT_FALSE(game().shows("GuildSettingView")) << "the new rules haven't been saved yet";
    // Opens the settings from within the handling of the reply, the earliest moment at which they
    // may open. The new text must already be stored by then, or the window would offer the old
    // rules for saving again.
    NetManager::inst().MessageHandler.add([](const HttpMsgRspdBase& reply) {
        if (reply.GetCMD() == GC_Guild_Setting_Rspd::wCmd) GuildSys::inst().OpenSettingView();
    });
    ASSERT_TRUE(game().waitFor("GuildSettingView", 10));
    EXPECT_EQ(game().text("GuildSettingView/desc_input"), "Quiet people");
}

TEST_F(HastyLeader, StaysOnThePageAfterOpeningTheApplicationsAgain) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    ASSERT_NO_FATAL_FAILURE(open({"GuildHallView/reviewBtn"}));
    ASSERT_TRUE(game().type("GuildReviewView/recruitInput", "Come in"));
    ASSERT_NO_FATAL_FAILURE(tapWhileLate("GuildReviewView/okBtn"));
    // Confirming the text normally leads on to the list of guilds, as the test with residents
    // shows. Here the window was closed and opened again before the reply, so the reply must no
    // longer move the player away.
    ASSERT_NO_FATAL_FAILURE(open({"GuildReviewView/close", "GuildHallView/reviewBtn"}));
    ASSERT_NO_FATAL_FAILURE(waitForReplies());
    EXPECT_TRUE(game().shows("GuildReviewView"));
    EXPECT_TRUE(game().shows("GuildHallView"));
}

TEST_F(HastyLeader, KeepsAGuildOpenWhenTheLastOneDoesNotExist) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    NetManager::inst().SleepHttp(1);
    // Asks for a guild that doesn't exist and holds the reply back. By the time the refusal comes,
    // the window shows the player's own guild and must neither close nor lose its content.
    GuildSys::inst().ShowGuildInfoViewByGuildId(99999, false);
    game().run(0.5);
    ASSERT_NO_FATAL_FAILURE(open({"GuildInfoView/close", "GuildHallView/info_btn"}));
    ASSERT_NO_FATAL_FAILURE(waitForReplies());
    EXPECT_EQ(game().text("GuildInfoView/guildname"), GuildProxy::inst().mData.guildName);
}

TEST_F(HastyLeader, SeesThePriceOfTheMinesNextLevel) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    game().runDebugCommands({"coin 5000", "runes 500"});
    ASSERT_NO_FATAL_FAILURE(open({"GuildHallView/guildGoldBtn", "GuildGoldView/goldlevel_btn"}));
    const std::string firstPrice = game().text("GuildGoldLevelUpView/goldTxt");
    ASSERT_NO_FATAL_FAILURE(tapWhileLate("GuildGoldLevelUpView/ActiveBtn"));
    ASSERT_NO_FATAL_FAILURE(open({"GuildGoldLevelUpView/closeBtn", "GuildGoldView/goldlevel_btn"}));
    // Before the reply the level hasn't changed, so the reopened window still shows the old price.
    // It stays open, and the reply has to update it in place.
    EXPECT_EQ(game().text("GuildGoldLevelUpView/goldTxt"), firstPrice);
    ASSERT_NO_FATAL_FAILURE(waitForReplies());
    EXPECT_NE(game().text("GuildGoldLevelUpView/goldTxt"), firstPrice);
}

TEST_F(HastyLeader, PromotesAMemberTwice) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    const std::string id = members().at(1).userId;
    const auto isNow = [&](EGuildJob job) {
        // Searches by id at each poll, as the member's position may change with the job. The
        // member has to be in the list the whole time.
        return game().waitFor([=] { return std::ranges::find(members(), id, &GuildMember::userId)->memberJob == job; },
                              10);
    };
    const auto openMember = [&] {
        GuildSys::inst().OpenMemeberInfo(id, false);
        GuildProxy::inst().GuildMemberInfo(id);
    };
    openMember();
    game().run(1);
    ASSERT_TRUE(game().tap("GuildMemberInfoView/ascensionBtn"));
    ASSERT_TRUE(isNow(EGuildJob::Senior));
    // The member's data is late this time, so the window opens with what the game already knows.
    // The tap must build on the new job, senior, and not ask for the first promotion again.
    NetManager::inst().SleepHttp(1);
    openMember();
    game().run(0.5);
    ASSERT_TRUE(game().tap("GuildMemberInfoView/ascensionBtn"));
    EXPECT_TRUE(isNow(EGuildJob::VicePresident));
}

TEST_F(HastyLeader, DoesNotGiveTheGuildAwayByTappingPromoteAgain) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    // Starts from senior, so that one promotion makes a vice president and one more would hand
    // over the leadership.
    GuildProxy::inst().ChangeJobRqst(members().at(1).userId, EGuildJob::Senior);
    ASSERT_NO_FATAL_FAILURE(waitForReplies());
    ASSERT_NO_FATAL_FAILURE(open({"GuildHallView/info_btn"}));
    int row = 0;
    while (game().text("GuildInfoView/memberlist/" + std::to_string(row) + "/name") != members().at(1).nickName) ++row;
    const std::string member = "GuildInfoView/memberlist/" + std::to_string(row);
    ASSERT_NO_FATAL_FAILURE(open({member.c_str()}));
    ASSERT_NO_FATAL_FAILURE(tapWhileLate("GuildMemberInfoView/ascensionBtn"));
    ASSERT_NO_FATAL_FAILURE(open({"GuildMemberInfoView/close", member.c_str()}));
    // Ten taps 0.4 seconds apart last about four seconds, so they fall both before and after the
    // late reply. However many of them find the button, the job must stop at vice president.
    for (int taps = 0; taps < 10; ++taps) {
        if (game().shows("GuildMemberInfoView/ascensionBtn")) game().tap("GuildMemberInfoView/ascensionBtn");
        game().run(0.4);
    }
    EXPECT_EQ(members().at(1).memberJob, EGuildJob::VicePresident);
}

TEST_F(HastyLeader, RemovesOnlyOneMember) {
    constexpr size_t others = 13;
    ASSERT_NO_FATAL_FAILURE(startGame(others));
    ASSERT_NO_FATAL_FAILURE(open({"GuildHallView/info_btn"}));
    const bool isFirst = game().text("GuildInfoView/memberlist/0/name") == gameDataPorx::inst()._data.nickName;
    ASSERT_TRUE(game().tap(isFirst ? "GuildInfoView/memberlist/1" : "GuildInfoView/memberlist/0"));
    ASSERT_TRUE(game().waitFor("GuildMemberInfoView/kickoutBtn", 5));
    const engine::ui::Widget& button = *game().find("GuildMemberInfoView/kickoutBtn");
    // The place is worked out once, from the middle of the button, and the touches go to the
    // screen instead of the widget. So they keep hitting whatever appears there after the first
    // tap, such as the next member's button.
    const engine::Vec2 place = button.localToScreen({button.width() / 2, button.height() / 2});
    for (int taps = 0; taps < 4; ++taps) {
        for (const auto touch : {engine::PointerEvent::Down, engine::PointerEvent::Up})
            engine::Device::sendPointer({touch, place});
        game().run(0.35);
    }
    ASSERT_NO_FATAL_FAILURE(waitForReplies());
    // The guild starts with 13 others and the leader, 14 in all. One removal leaves 13, and each
    // further one would lower the count.
    EXPECT_EQ(members().size(), others);
}

// The server has done what the player wanted, but its replies can't be read.
TEST_F(HastyLeader, SeesWhatHasChangedWhenRepliesWereDamaged) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    TestClient guest(game().server(), "guest");
    // Must be answered before the guest asks to enter, so that the request becomes an application
    // and waits in the list.
    GuildProxy::inst().SettingRqst("1001", "", EGuildEnter::Audit, 0);
    ASSERT_NO_FATAL_FAILURE(waitForReplies());
    const CG_Guild_Enter_Rqst application{.guildId = GuildProxy::inst().mData.guildId};
    ASSERT_EQ(guest.ask<GC_Guild_Enter_Rspd>(application).errorCode, 0);
    // Damages all replies until the game shows a message, then stops the damage. The message has
    // to go away without a tap, and by then the game should have fetched the true state.
    const auto tapWhileDamaged = [&](const char* button) {
        game().server().injectFaults({.garbleShare = 1});
        ASSERT_TRUE(game().tap(button));
        ASSERT_TRUE(game().waitFor("MsgBoxView", 60));
        game().server().injectFaults({});
        ASSERT_TRUE(game().waitFor([&] { return !game().shows("MsgBoxView"); }, 30));
        ASSERT_NO_FATAL_FAILURE(waitForReplies());
    };
    ASSERT_NO_FATAL_FAILURE(open({"GuildHallView/reviewBtn"}));
    ASSERT_NO_FATAL_FAILURE(tapWhileDamaged("GuildReviewView/up_List/0/noBtn"));
    EXPECT_FALSE(game().shows("GuildReviewView/up_List/0/noBtn"));
    game().pressBack();
    game().run(0.5);

    const std::string id = members().at(1).userId;
    GuildSys::inst().OpenMemeberInfo(id, false);
    GuildProxy::inst().GuildMemberInfo(id);
    game().run(1);
    const std::string jobBefore = game().text("GuildMemberInfoView/guildjob");
    ASSERT_NO_FATAL_FAILURE(tapWhileDamaged("GuildMemberInfoView/ascensionBtn"));
    // The promotion's own reply was unreadable, so a new job in the window must come from data
    // that was fetched afterwards.
    EXPECT_NE(game().text("GuildMemberInfoView/guildjob"), jobBefore);
}

TEST_F(HastyLeader, OpensTheCardRequestsWhileThePageSlidesIn) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    ASSERT_TRUE(game().tap("MainView/botomlist/2"));
    game().closePopups();
    ASSERT_TRUE(game().tap("MainView/botomlist/3"));
    // No time is given after the tab was tapped, so the page is still moving in when the donations
    // are requested.
    ASSERT_NO_FATAL_FAILURE(tapWhileLate("GuildHallView/donatBtn"));
    EXPECT_TRUE(game().waitFor("GuildDonationView", 5));
}

TEST_F(HastyLeader, SeesTheCardRequestsAlthoughANoticeHasDisappeared) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    TestClient other(game().server(), "a friend");
    const CG_Friend_FightRequest_Rqst invitation{.userId = AccountProx::inst().getUId()};
    ASSERT_EQ(other.ask<GC_Friend_FightRequest_Rspd>(invitation).errorCode, 0);
    ASSERT_TRUE(game().waitFor("FriendNoticeBarView", 30));
    // Times the tap so that the notice is still there when the request goes out and disappears
    // before the reply.
    game().run(1.2);
    ASSERT_NO_FATAL_FAILURE(tapWhileLate("GuildHallView/donatBtn"));
    ASSERT_TRUE(game().waitFor([&] { return !game().shows("FriendNoticeBarView"); }, 1.5));
    // Confirms the order: the notice is gone and the reply hasn't come yet. If the donations were
    // already open, the last check would say nothing about the notice.
    ASSERT_FALSE(game().shows("GuildDonationView"));
    EXPECT_TRUE(game().waitFor("GuildDonationView", 5));
}

TEST_F(PlayTest, ASearchForGuildsShowsTheFirstResults) {
    TestGame& game = start({.residents = 300});
    ASSERT_TRUE(openGuildTab(game));
    engine::ui::ScrollPane& list = *game.find("GuildView/recommondlist")->scrollPane();
    list.scrollBottom();
    game.run(0.5);
    // The list must really have been scrolled, or the zero at the end would be there without the
    // search.
    ASSERT_GT(list.position().y, 0);
    ASSERT_TRUE(game.type("GuildView/searchInput", "e") && game.tap("GuildView/searchBtn"));
    game.run(1);
    EXPECT_EQ(list.position().y, 0);
}

TEST_F(PlayTest, ResidentsApplyToAGuildAndJoinIt) {
    TestGame& game = start({.residents = 300});
    ASSERT_TRUE(openGuildTab(game));
    ASSERT_TRUE(createGuild(game, true));
    ASSERT_TRUE(waitForGuildHall(game));
    // Time for residents to find the guild and apply.
    game.run(150);
    ASSERT_TRUE(game.tap("GuildHallView/reviewBtn"));
    ASSERT_TRUE(game.waitFor("GuildReviewView/up_List/0/yesBtn", 5));
    // Read before the tap, since row 0 may show somebody else once this application is answered.
    const std::string name = game.text("GuildReviewView/up_List/0/playerName");
    game.run(0.5);
    ASSERT_TRUE(game.tap("GuildReviewView/up_List/0/yesBtn"));
    EXPECT_TRUE(game.waitFor([] { return GuildProxy::inst().mData.memberList.size() == 2; }, 10));
    EXPECT_EQ(GuildProxy::inst().mData.memberList.back().nickName, name);
    ASSERT_TRUE(game.tap("GuildReviewView/recruitBtn"));
    ASSERT_TRUE(game.type("GuildReviewView/recruitInput", "Two beds, one blanket"));
    ASSERT_TRUE(game.tap("GuildReviewView/okBtn"));
    // Confirming the text leads to the list of guilds, where the own guild is expected in the
    // first row of those that recruit. Closing that list must bring the player back to the guild's
    // page.
    ASSERT_TRUE(game.waitFor([&] { return game.text("GuildView/recruitlist/0/desc") == "Two beds, one blanket"; }, 10));
    game.run(1);
    ASSERT_TRUE(game.tap("GuildView/close"));
    EXPECT_TRUE(game.waitFor("GuildHallView", 5));
}

TEST_F(PlayTest, AGuildOfResidentsShowsItsMembersAndCanReplaceItsLeader) {
    TestGame& game = start({.residents = 60});
    ASSERT_TRUE(openGuildTab(game));
    ASSERT_TRUE(game.shows("GuildView/recommondlist/0"));
    game.runDebugCommands({"guild 1"});
    ASSERT_TRUE(waitForGuildHall(game)) << "the guild's page must open";
    // A reference, so that the last line of the test sees events that arrive later.
    const std::vector<GuildEvent>& events = GuildProxy::inst().GuildEvents;
    const auto spoken =
        std::ranges::find(events.rbegin(), events.rend(), EGuildEventType::Chat, &GuildEvent::eventType);
    ASSERT_NE(spoken, events.rend());
    // Turns the reverse iterator into a row of the chat list. With five events and the last chat
    // line at index 3, the distance to `rend()` is 4, and one less gives 3.
    const auto line = std::distance(spoken, events.rend()) - 1;
    ASSERT_TRUE(game.tap("GuildHallView/chatlist/" + std::to_string(line) + "/headicon"));
    ASSERT_TRUE(game.waitFor("UserSampleInfoView/herolist/3", 5));
    EXPECT_EQ(GuildProxy::inst().CurMemberInfo.nickName, spoken->nickName);
    EXPECT_TRUE(game.tap("UserSampleInfoView/herolist/0")) << "another window covers the profile";
    game.pressBack();
    game.run(0.5);

    ASSERT_TRUE(game.tap("GuildHallView/info_btn"));
    game.run(1);
    EXPECT_FALSE(game.shows("GuildInfoView/settingBtn"));
    // Opens the leader's window by id, because the leader's row in the list isn't known.
    GuildSys::inst().OpenMemeberInfo(GuildProxy::inst().mData.presidentUserId, false);
    GuildProxy::inst().GuildMemberInfo(GuildProxy::inst().mData.presidentUserId);
    ASSERT_TRUE(game.waitFor("GuildMemberInfoView/impeachmentBtn", 5))
        << "the leader is always away, so the button must show";
    game.run(0.5);
    ASSERT_TRUE(game.tap("GuildMemberInfoView/impeachmentBtn"));
    game.run(0.5);
    ASSERT_TRUE(game.tap("MsgBoxView/double_okBtn"));
    EXPECT_TRUE(game.waitFor([&] { return events.back().eventType == EGuildEventType::BePresident; }, 15));
}

}  // namespace
