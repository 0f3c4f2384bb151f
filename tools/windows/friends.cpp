#include <algorithm>

#include "client/activities/activity_proxy.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_sys.h"
#include "client/net/net_manager.h"
#include "client/social/friend_sys.h"
#include "tools/windows/windows.h"

static FriendData neighbour() {
    for (const FriendData& one : FriendProxy::inst().data.friendsList)
        if (!one.self) return one;
    return {};
}

static void hearOfFriends(Practice& game) {
    game.waitFor([] { return !NetManager::inst().isQueued(CG_Friend_Data_Rqst::wCmd); }, 5);
}

static void openFriends(Practice& game) {
    FriendProxy::inst().data.friendlyBattleData = {};
    FriendSys::inst().ShowFriendView();
    hearOfFriends(game);
}

static void lightTheSign(Practice& game) {
    FriendProxy::inst().FriendDataRqst();
    hearOfFriends(game);
    FriendProxy::inst().data.friendlyBattleData = {.opening = true};
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_FRIENDLY_BATTLE_UPDATE);
}

// As many as there can be, with names and numbers as long as they get; or none.
static void showStreet(Practice& game, int people) {
    openFriends(game);
    std::vector<FriendData>& street = FriendProxy::inst().data.friendsList;
    const FriendData self = *std::ranges::find(street, true, &FriendData::self);
    street.clear();
    for (int i = 0; i < people; ++i) {
        FriendData& one = street.emplace_back(self);
        one.self = false;
        one.uid = std::to_string(i + 1);
        one.online = i % 3 != 1;
        one.name = i % 2 == 0 ? "WWWWWWWWWWWW" : "歡迎來到小鎮廣場的朋友們";
        one.guildId = one.guildIcon = i % 4 == 3 ? "" : "1008";
        one.guildName = i % 2 == 0 ? "WWWWWWWWWWWWWWWW" : "小鎮廣場的朋友們";
        one.cup = 99999 - i * 1001;
    }
    street.push_back(self);
    FriendSys::inst().RefreshFriendView();
}

static void openMenu(Practice& game) {
    openFriends(game);
    game.run(0.5);
    game.tap("FriendView/friendList/1");
}

// Somebody who lives in no guild.
static void visitNeighbour(Practice& game) {
    openFriends(game);
    const auto& street = FriendProxy::inst().data.friendsList;
    const auto one = std::ranges::find_if(street, [](const FriendData& it) { return !it.self && it.guildId.empty(); });
    if (one == street.end()) return;
    GuildSys::inst().OpenMemeberInfo(one->uid, true);
    GuildProxy::inst().GuildMemberInfo(one->uid);
    game.run(2);
}

static void showDoor(Practice& game, bool isOwner, int people = 0) {
    people > 0 ? showStreet(game, people) : openFriends(game);
    FriendlyBattleData& battle = FriendProxy::inst().data.friendlyBattleData;
    battle.opening = true;
    battle.owner = isOwner;
    battle.friendData = neighbour();
    FriendSys::inst().RefreshFriendView();
}

static void offerModes(Practice& game, bool all) {
    openFriends(game);
    if (all)
        for (const EMatchType type : {EMatchType::Mirror, EMatchType::MysteryHero, EMatchType::ChooseHero})
            ActivityProxy::inst().challengeActivityData.newChallengeDatas[type] = {
                .opening = 1, .remainTime = 93784, .matchType = type};
    FriendSys::inst().ShowFriendlyBattleView(neighbour());
}

static void endFight(bool isWin) {
    PvpDataProxy::inst().isWin = isWin;
    FriendSys::inst().ShowFriendlyBattleOverView();
}

// Until the heartbeat tells that nobody has invited anybody.
static constexpr double aMoment = 0.8;

static const Windows friends({},
                             {
                                 {"friends", &openFriends},
                                 {"friends-alone", [](Practice& game) { showStreet(game, 0); }},
                                 {"friends-full", [](Practice& game) { showStreet(game, 60); }},
                                 {"friends-full-menu",
                                  [](Practice& game) {
                                      showStreet(game, 60);
                                      game.run(0.5);
                                      game.tap("FriendView/friendList/3");
                                  }},
                                 {"friends-full-waiting", [](Practice& game) { showDoor(game, true, 60); }, aMoment},
                                 {"friends-full-invited", [](Practice& game) { showDoor(game, false, 60); }, aMoment},
                                 {"friends-full-knock",
                                  [](Practice& game) {
                                      showDoor(game, false, 60);
                                      FriendSys::inst().ShowFriendNoticeBarView();
                                  },
                                  aMoment},
                                 {"friends-sign", &lightTheSign, aMoment},
                                 {"friends-menu", &openMenu},
                                 {"friends-context", &visitNeighbour},
                                 {"friends-waiting", [](Practice& game) { showDoor(game, true); }, aMoment},
                                 {"friends-invited", [](Practice& game) { showDoor(game, false); }, aMoment},
                                 {"friends-play", [](Practice& game) { offerModes(game, false); }},
                                 {"friends-play-all", [](Practice& game) { offerModes(game, true); }},
                                 {"friends-knock",
                                  [](Practice& game) {
                                      showDoor(game, false);
                                      FriendSys::inst().ShowFriendNoticeBarView();
                                  },
                                  aMoment},
                                 {"friends-won", [](Practice&) { endFight(true); }},
                                 {"friends-lost", [](Practice&) { endFight(false); }},
                             });
