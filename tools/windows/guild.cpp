/*
 * Shows the guild windows mainly by using the game as a player would: debug commands set the guild
 * and job, then taps and typed text lead from the main view to the wanted window. setGuild is the
 * usual starting point, and inGuild, openGuildList and tapSlowly turn a job or a path of widgets
 * into a scene for the table. For the longest texts and for empty lists, the data in GuildProxy is
 * overwritten and the view refreshed. That happens after the taps, so that data loaded on the way
 * does not replace it.
 */
#include "client/core/time_utils.h"
#include "client/guild/guild_info_view.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_review_view.h"
#include "client/guild/guild_sys.h"
#include "client/guild/guild_view.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/clock.h"
#include "tools/windows/windows.h"

// Taps through the tutorial's explanations.
static void finishTutorial(TestGame& game) {
    while (game.shows("GuideView") && game.tap("GuideView/window")) game.run(1);
}

// Puts the player into the guild in this row of guild_houses.csv, with this job. With 0, they leave their guild.
static void setGuild(TestGame& game, int guildRow, EGuildJob job = EGuildJob::Common) {
    // Popups are closed twice, here for those left from before and below for those the commands
    // cause. Either could cover the tab that is tapped next.
    game.closePopups();
    game.runDebugCommands({"guild " + std::to_string(guildRow)});
    // A job needs a guild, so it is set after joining, and skipped when the player has just left.
    if (guildRow > 0) game.runDebugCommands({"job " + std::to_string(static_cast<int>(job))});
    game.closePopups();  // players without a guild get an invitation
    game.tap("MainView/botomlist/3");
    game.run(1.5);
    // The first visit to the guild tab may start the tutorial, which would catch the taps of the
    // scene.
    finishTutorial(game);
    game.run(1);
    if (game.shows("GuildDonationView")) game.pressBack();  // where the tutorial ends
}

static std::function<void(TestGame&)> inGuild(EGuildJob job, std::function<void(TestGame&)> afterwards = doNothing) {
    return [=](TestGame& game) {
        // Row 3 serves for all scenes of a guild member, so they differ just in the job and in
        // what follows.
        setGuild(game, 3, job);
        afterwards(game);
    };
}

static std::function<void(TestGame&)> openGuildList(std::vector<const char*> widgets) {
    return [=](TestGame& game) {
        // The list of guilds is for players without one. With no widgets given, the scene ends at
        // this list.
        setGuild(game, 0);
        for (const char* widget : widgets) {
            game.tap(widget);
            game.run(1);
        }
    };
}

static void sendChatMessage(TestGame& game) {
    game.type("GuildHallView/chat_input", "Good evening! Does anybody have a card of Pip to spare?");
    game.tap("GuildHallView/chatBtn");
    // Time for the message to appear in the chat.
    game.run(2);
}

static void showMemberProfile(TestGame& game) {
    for (int line = 19; line >= 0 && !game.shows("UserSampleInfoView"); --line) {
        const std::string head = "GuildHallView/chatlist/" + std::to_string(line) + "/headicon";
        if (game.shows(head) && game.tap(head)) game.waitFor("UserSampleInfoView", 3);
    }
}

// Unlike openGuildList, this leaves the guild as it is and starts from the current window. The
// pause after each tap lets the window with the next widget open.
static std::function<void(TestGame&)> tapSlowly(std::vector<const char*> widgets) {
    return [=](TestGame& game) {
        for (const char* widget : widgets) {
            game.tap(widget);
            game.run(1);
        }
    };
}

// Fills in the form to create a guild.
static void fillInGuildForm(TestGame& game) {
    openGuildList({"GuildView/createType"})(game);
    game.type("GuildCreateView/name_input", "Wild Geese");
    game.type("GuildCreateView/desc_input", "We fly in a line, most of the time.");
    // Uses both arrows of the limit: two steps back, then one forward.
    for (const char* arrow : {"limit_last", "limit_last", "limit_next"})
        game.tap(std::string("GuildCreateView/") + arrow);
}

static void showJoinRequests(TestGame& game) {
    fillInGuildForm(game);
    game.tap("GuildCreateView/create_btn");
    // The hall opens only after the guild has been created, so its tutorial and buttons have to
    // wait for it.
    game.waitFor("GuildHallView", 5);
    game.run(1);
    finishTutorial(game);
    engine::Clock::stepByHand(1);  // seconds a frame: the simulated players apply after minutes
    // At one second a frame this passes 700 seconds, almost twelve minutes, in 700 frames.
    game.run(700);
    // Back to the normal step, or the waits below and in later scenes would also run with frames
    // of one second.
    engine::Clock::stepByHand(TestGame::frameTime);
    if (game.shows("GuildDonationView")) game.pressBack();  // where the tutorial ends
    game.run(1);
    game.tap("GuildHallView/reviewBtn");
    game.run(1);
    game.tap("GuildReviewView/selfRakingBtn");
    game.run(1);
}

// ---- Longest names and texts, and empty lists

static const std::string widestName(12, 'W'), widestGuildName(16, 'W'),
    longText = "We meet at the lighthouse on Mondays, Wednesdays, and whenever somebody has warm dumplings for all";

static void showGuildWithLongTexts(TestGame& game) {
    inGuild(EGuildJob::VicePresident)(game);
    // The hall takes the name from mData, while the info window below works with GuildInfo.
    GuildProxy::inst().mData.guildName = widestGuildName;
    for (GuildEvent& event : GuildProxy::inst().GuildEvents) {
        event.nickName = widestName;
        // Only chat messages get the long text. Other events keep the content that belongs to
        // their type.
        if (event.eventType == EGuildEventType::Chat) event.eventCont = longText;
    }
    GuildSys::inst().RefreshHallView();
}

static void showGuildInfoWithLongTexts(TestGame& game) {
    // The info window is opened first, so that GuildInfo is loaded before it is changed.
    inGuild(EGuildJob::VicePresident, tapSlowly({"GuildHallView/info_btn"}))(game);
    GuildData& guild = GuildProxy::inst().GuildInfo;
    guild.guildName = widestGuildName;
    // The first 80 of the 98 characters, which end after the word "warm".
    guild.guildDesc = longText.substr(0, 80);
    for (GuildMember& member : guild.memberList) {
        member.nickName = widestName;
        // Adding keeps the members different and in the same order: 1200 and 900 become 91200 and
        // 90900.
        member.cup += 90'000;
        member.donateCount += 90'000;
    }
    // The view may be missing if a tap did not open it, and then there is nothing to refresh.
    if (auto* view = uiWindowManager::inst().Showing<GuildInfoView>()) view->SetGuildInfo();
}

static std::function<void(TestGame&)> showGuildListWithLongTexts(int tab) {
    return [=](TestGame& game) {
        openGuildList({})(game);
        // Both lists are filled with long texts whichever tab is wanted, since the tab is chosen
        // only at the end.
        for (GuildSimpleData& one : GuildProxy::inst().mSearchData)
            one.guildName = widestGuildName, one.guildCup = 999'999;
        for (GuildRecruitData& one : GuildProxy::inst().mRecruitData) {
            one.guildName = widestGuildName;
            one.recruitContent = longText.substr(0, 80);
        }
        GuildView* view = uiWindowManager::inst().Showing<GuildView>();
        if (!view) return;
        view->SetSearchResult();
        // Switches after the recruiting data has been changed. Tab 0 needs no switch, as the guild
        // list is what opens first.
        if (tab == 1) view->SwitchViewType(1);
    };
}

static std::function<void(TestGame&)> showManyJoinRequests(int count) {
    return [=](TestGame& game) {
        inGuild(EGuildJob::VicePresident,
                tapSlowly({"GuildHallView/reviewBtn", "GuildReviewView/selfRakingBtn"}))(game);
        std::vector<GuildApply>& requests = GuildProxy::inst().ApplyList;
        // Replaces all loaded requests by this many empty ones. With 0 the list is empty and the
        // loop below does not run.
        requests.assign(static_cast<size_t>(count), {});
        for (int i = 0; i < count; ++i) {
            GuildApply& one = requests[static_cast<size_t>(i)];
            one.nickName = widestName;
            one.cup = 99'999;
            one.rank = 13;
            // Each request is 100,000 older than the one before: 100,000 for the first and
            // 2,000,000 for the last of 20.
            one.applyTime = static_cast<int>(TimeUtils::ServerTime()) - 100'000 * (i + 1);
            // The first three requests are still open. From i = 3 on they are handled, accepted
            // for odd and refused for even numbers.
            one.isHandled = i > 2;
            one.isAgree = i % 2;
        }
        if (auto* view = uiWindowManager::inst().Showing<GuildReviewView>()) view->RefreshUI();
    };
}

static void searchUnknownGuild(TestGame& game) {
    openGuildList({})(game);
    // A text that no guild's name should contain, so that the search finds nothing.
    game.type("GuildView/searchInput", "zzzz");
    game.tap("GuildView/searchBtn");
}

// "guild-recruiting-text" uses tapSlowly alone, so it needs a player who is already in a guild and
// at the main view. The other paths through GuildHallView set the guild first or create one.
static const FeatureWindows guild(
    {"coin 20000"},
    {
        {"guild-list", openGuildList({})},
        {"guild-recruiting", openGuildList({"GuildView/recruitBtn"})},
        {"guild-info", openGuildList({"GuildView/recommondlist/1"})},
        {"guild-create", fillInGuildForm},
        {"guild-badges", openGuildList({"GuildView/createType", "GuildCreateView/selectIcon"})},
        {"guild-join-requests", showJoinRequests},
        {"guild-recruiting-text",
         tapSlowly({"MainView/botomlist/3", "GuildHallView/reviewBtn", "GuildReviewView/recruitBtn"})},
        {"guild-chat", inGuild(EGuildJob::Common, sendChatMessage)},
        {"guild-own", inGuild(EGuildJob::VicePresident, tapSlowly({"GuildHallView/info_btn"}))},
        {"guild-rules",
         inGuild(EGuildJob::VicePresident, tapSlowly({"GuildHallView/info_btn", "GuildInfoView/settingBtn"}))},
        {"guild-member",
         inGuild(EGuildJob::VicePresident, tapSlowly({"GuildHallView/info_btn", "GuildInfoView/memberlist/3"}))},
        {"guild-leave", inGuild(EGuildJob::Common, tapSlowly({"GuildHallView/info_btn", "GuildInfoView/ExitBtn"}))},
        {"guild-look", inGuild(EGuildJob::Common, showMemberProfile)},
        {"guild-long-chat", showGuildWithLongTexts},
        {"guild-long-info", showGuildInfoWithLongTexts},
        {"guild-long-list", showGuildListWithLongTexts(0)},
        {"guild-long-recruiting", showGuildListWithLongTexts(1)},
        {"guild-long-join-requests", showManyJoinRequests(20)},
        {"guild-empty-join-requests", showManyJoinRequests(0)},
        {"guild-empty-list", searchUnknownGuild},
        {"guild-invitation", showWindow("InviteJoinGuildView")},
        {"guild-lock",
         [](TestGame& game) {
             // Leaves the guild first, so the window appears over the view of a player without
             // one.
             setGuild(game, 0);
             showWindow("GuildLockView")(game);
         }},
    });
