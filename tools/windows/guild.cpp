#include "client/core/time_utils.h"
#include "client/guild/guild_info_view.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_review_view.h"
#include "client/guild/guild_sys.h"
#include "client/guild/guild_view.h"
#include "client/ui/ui_window_manager.h"
#include "tools/windows/windows.h"

// To what the owl explains.
static void listen(Practice& game) {
    while (game.shows("GuideView") && game.tap("GuideView/window")) game.run(1);
}

// The row of guild_houses.csv in which he lives, and his job there; 0: in none.
static void live(Practice& game, int house, EGuildJob job = EGuildJob::Common) {
    game.settle();
    game.debug({"guild " + std::to_string(house)});
    if (house > 0) game.debug({"job " + std::to_string(static_cast<int>(job))});
    game.settle();  // who has none is invited
    game.tap("MainView/botomlist/3");
    game.run(1.5);
    listen(game);
    game.run(1);
    if (game.shows("GuildDonationView")) game.back();  // where the owl's last word leads
}

static std::function<void(Practice&)> guildHall(EGuildJob job, std::function<void(Practice&)> then = nothing) {
    return [=](Practice& game) {
        live(game, 3, job);
        then(game);
    };
}

static std::function<void(Practice&)> street(std::vector<const char*> places) {
    return [=](Practice& game) {
        live(game, 0);
        for (const char* place : places) {
            game.tap(place);
            game.run(1);
        }
    };
}

static void talk(Practice& game) {
    game.type("GuildHallView/chat_input", "Good evening! Does anybody have a card of Pip to spare?");
    game.tap("GuildHallView/chatBtn");
    game.run(2);
}

static void lookAtSomebody(Practice& game) {
    for (int line = 19; line >= 0 && !game.shows("UserSampleInfoView"); --line) {
        const std::string head = "GuildHallView/chatlist/" + std::to_string(line) + "/headicon";
        if (game.shows(head) && game.tap(head)) game.waitFor([&] { return game.shows("UserSampleInfoView"); }, 3);
    }
}

static std::function<void(Practice&)> taps(std::vector<const char*> places) {
    return [=](Practice& game) {
        for (const char* place : places) {
            game.tap(place);
            game.run(1);
        }
    };
}

// Somebody who leads his own one, with people at the door.
static void found(Practice& game) {
    street({"GuildView/createType"})(game);
    game.type("GuildCreateView/name_input", "Wild Geese");
    game.type("GuildCreateView/desc_input", "We fly in a line, most of the time.");
    for (const char* arrow : {"limit_last", "limit_last", "limit_next"})
        game.tap(std::string("GuildCreateView/") + arrow);
}

static void openDoor(Practice& game) {
    found(game);
    game.tap("GuildCreateView/create_btn");
    game.waitFor([&] { return game.shows("GuildHallView"); }, 5);
    game.run(1);
    listen(game);
    game.run(700);
    if (game.shows("GuildDonationView")) game.back();  // where the owl leads
    game.run(1);
    game.tap("GuildHallView/reviewBtn");
    game.run(1);
    game.tap("GuildReviewView/selfRakingBtn");
    game.run(1);
}

// ---- With the longest that players may write, and with nothing

static const std::string longName(12, 'W'), longGuild(16, 'W'),
    longWords = "We meet at the lighthouse on Mondays, Wednesdays, and whenever somebody has warm dumplings for all";

static void longHall(Practice& game) {
    guildHall(EGuildJob::VicePresident)(game);
    GuildProxy::inst().mData.guildName = longGuild;
    for (GuildEvent& event : GuildProxy::inst().GuildEvents) {
        event.nickName = longName;
        if (event.eventType == EGuildEventType::Chat) event.eventCont = longWords;
    }
    GuildSys::inst().RefreshHallView();
}

static void longHouse(Practice& game) {
    guildHall(EGuildJob::VicePresident, taps({"GuildHallView/info_btn"}))(game);
    GuildData& guild = GuildProxy::inst().GuildInfo;
    guild.guildName = longGuild;
    guild.guildDesc = longWords.substr(0, 80);
    for (GuildMember& member : guild.memberList) {
        member.nickName = longName;
        member.cup += 90'000;
        member.donateCount += 90'000;
    }
    if (auto* house = uiWindowManager::inst().Showing<GuildInfoView>()) house->SetGuildInfo();
}

static std::function<void(Practice&)> longStreet(int tab) {
    return [=](Practice& game) {
        street({})(game);
        for (GuildSimpleData& one : GuildProxy::inst().mSearchData) one.guildName = longGuild, one.guildCup = 999'999;
        for (GuildRecruitData& one : GuildProxy::inst().mRecruitData) {
            one.guildName = longGuild;
            one.recruitContent = longWords.substr(0, 80);
        }
        GuildView* view = uiWindowManager::inst().Showing<GuildView>();
        if (!view) return;
        view->SetSearchResult();
        if (tab == 1) view->SwitchViewType(1);
    };
}

static std::function<void(Practice&)> door(int people) {
    return [=](Practice& game) {
        guildHall(EGuildJob::VicePresident, taps({"GuildHallView/reviewBtn", "GuildReviewView/selfRakingBtn"}))(game);
        std::vector<GuildApply>& waiting = GuildProxy::inst().ApplyList;
        waiting.assign(static_cast<size_t>(people), {});
        for (int i = 0; i < people; ++i) {
            GuildApply& one = waiting[static_cast<size_t>(i)];
            one.nickName = longName;
            one.cup = 99'999;
            one.rank = 13;
            one.applyTime = static_cast<int>(TimeUtils::ServerTime()) - 100'000 * (i + 1);
            one.isHandled = i > 2;
            one.isAgree = i % 2;
        }
        if (auto* view = uiWindowManager::inst().Showing<GuildReviewView>()) view->RefreshUI();
    };
}

static void findNothing(Practice& game) {
    street({})(game);
    game.type("GuildView/searchInput", "zzzz");
    game.tap("GuildView/searchBtn");
}

static const Windows guild(
    {"coin 20000"},
    {
        {"guild-street", street({})},
        {"guild-room", street({"GuildView/recruitBtn"})},
        {"guild-house", street({"GuildView/recommondlist/1"})},
        {"guild-found", found},
        {"guild-badges", street({"GuildView/createType", "GuildCreateView/selectIcon"})},
        {"guild-door", openDoor},
        {"guild-letter-outside",
         taps({"MainView/botomlist/3", "GuildHallView/reviewBtn", "GuildReviewView/recruitBtn"})},
        {"guild-hall", guildHall(EGuildJob::Common, talk)},
        {"guild-own", guildHall(EGuildJob::VicePresident, taps({"GuildHallView/info_btn"}))},
        {"guild-rules",
         guildHall(EGuildJob::VicePresident, taps({"GuildHallView/info_btn", "GuildInfoView/settingBtn"}))},
        {"guild-member",
         guildHall(EGuildJob::VicePresident, taps({"GuildHallView/info_btn", "GuildInfoView/memberlist/3"}))},
        {"guild-leave", guildHall(EGuildJob::Common, taps({"GuildHallView/info_btn", "GuildInfoView/ExitBtn"}))},
        {"guild-look", guildHall(EGuildJob::Common, lookAtSomebody)},
        {"guild-long-hall", longHall},
        {"guild-long-house", longHouse},
        {"guild-long-street", longStreet(0)},
        {"guild-long-room", longStreet(1)},
        {"guild-long-door", door(20)},
        {"guild-empty-door", door(0)},
        {"guild-empty-street", findNothing},
        {"guild-invitation", show("InviteJoinGuildView")},
        {"guild-lock",
         [](Practice& game) {
             live(game, 0);
             show("GuildLockView")(game);
         }},
    });
