#include "client/guild/guild_proxy.h"
#include "client/guild/guild_sys.h"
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
    game.run(1);
    game.tap("MainView/botomlist/3");
    game.run(1.5);
    listen(game);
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
    game.tap("GuildHallView/reviewBtn");
    game.run(1);
}

static const Windows guild(
    {"coin 20000"}, {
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
                        {"guild-rules", guildHall(EGuildJob::VicePresident,
                                                  taps({"GuildHallView/info_btn", "GuildInfoView/settingBtn"}))},
                        {"guild-member", guildHall(EGuildJob::VicePresident,
                                                   taps({"GuildHallView/info_btn", "GuildInfoView/memberlist/3"}))},
                        {"guild-look", guildHall(EGuildJob::Common, lookAtSomebody)},
                        {"guild-invitation", show("InviteJoinGuildView")},
                        {"guild-lock",
                         [](Practice& game) {
                             live(game, 0);
                             show("GuildLockView")(game);
                         }},
                    });
