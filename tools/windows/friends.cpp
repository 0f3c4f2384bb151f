#include "client/activities/activity_proxy.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/social/friend_sys.h"
#include "tools/windows/windows.h"

static FriendData neighbour() {
    for (const FriendData& one : FriendProxy::inst().data.friendsList)
        if (!one.self) return one;
    return {};
}

static void openFriends(Practice& game) {
    FriendSys::inst().ShowFriendView();
    game.waitFor([] { return !neighbour().uid.empty(); }, 5);
}

static void openMenu(Practice& game) {
    openFriends(game);
    game.run(0.5);
    game.tap("FriendView/friendList/1");
}

static void showDoor(Practice& game, bool isOwner) {
    openFriends(game);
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

static const Windows friends({}, {
                                     {"friends", &openFriends},
                                     {"friends-menu", &openMenu},
                                     {"friends-waiting", [](Practice& game) { showDoor(game, true); }},
                                     {"friends-invited", [](Practice& game) { showDoor(game, false); }},
                                     {"friends-play", [](Practice& game) { offerModes(game, false); }},
                                     {"friends-play-all", [](Practice& game) { offerModes(game, true); }},
                                     {"friends-knock",
                                      [](Practice& game) {
                                          showDoor(game, false);
                                          FriendSys::inst().ShowFriendNoticeBarView();
                                      },
                                      1},
                                     {"friends-won", [](Practice&) { endFight(true); }},
                                     {"friends-lost", [](Practice&) { endFight(false); }},
                                 });
