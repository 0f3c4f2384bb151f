/*
 * Stages the friend list, a friend's menu and profile, and the steps of a friendly battle from
 * invitation to result. The scenes with a list open the friend view, wait until its data request
 * has left the queue, then change the data in FriendProxy and refresh the view. The wait must come
 * before the changes, since a reply arriving later could overwrite them. The battle data in the
 * proxy is shared by the scenes, so openFriends empties it first.
 */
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

// The list contains the player too, so that entry is skipped. Returns a copy, or an empty
// FriendData if there are no friends.
static FriendData someFriend() {
    for (const FriendData& one : FriendProxy::inst().data.friendsList)
        if (!one.self) return one;
    return {};
}

static void waitForFriends(TestGame& game) {
    game.waitFor([] { return !NetManager::inst().isQueued(CG_Friend_Data_Rqst::wCmd); }, 5);
}

static void openFriends(TestGame& game) {
    // Removes the invitation of an earlier scene before the view is shown.
    FriendProxy::inst().data.friendlyBattleData = {};
    FriendSys::inst().ShowFriendView();
    waitForFriends(game);
}

static void showInvitationBadge(TestGame& game) {
    // The friend view is not opened here, so the data has to be requested directly.
    FriendProxy::inst().FriendDataRqst();
    waitForFriends(game);
    FriendProxy::inst().data.friendlyBattleData = {.opening = true};
    // Without an open friend view to refresh, the event announces the change.
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_FRIENDLY_BATTLE_UPDATE);
}

// Shows a list of this many friends, with the longest names and numbers.
static void showFriendList(TestGame& game, int count) {
    openFriends(game);
    std::vector<FriendData>& friendList = FriendProxy::inst().data.friendsList;
    // A copy, because clear() below destroys the original. The player's own entry must be in the
    // list, as the result of the search is used directly.
    const FriendData self = *std::ranges::find(friendList, true, &FriendData::self);
    friendList.clear();
    for (int i = 0; i < count; ++i) {
        // Starts from the player's own data, so fields not set below have usable values.
        FriendData& one = friendList.emplace_back(self);
        one.self = false;
        one.uid = std::to_string(i + 1);
        // Of three friends in a row, the second is offline: 1, 4, 7 and so on.
        one.online = i % 3 != 1;
        one.name = i % 2 == 0 ? "WWWWWWWWWWWW" : "歡迎來到小鎮廣場的朋友們";
        // Every fourth friend, from i = 3 on, has no guild. The names alternate between wide Latin
        // letters and Chinese characters.
        one.guildId = one.guildIcon = i % 4 == 3 ? "" : "1008";
        one.guildName = i % 2 == 0 ? "WWWWWWWWWWWWWWWW" : "小鎮廣場的朋友們";
        // Falls from row to row: 99999 for the first, 40940 for the last of 60. From i = 100 on it
        // would be negative.
        one.cup = 99999 - i * 1001;
    }
    // The player goes back in at the end, so a count of 0 gives a list with nobody else.
    friendList.push_back(self);
    FriendSys::inst().RefreshFriendView();
}

static void openFriendMenu(TestGame& game) {
    openFriends(game);
    // Gives the list time to appear before one of its rows is tapped.
    game.run(0.5);
    game.tap("FriendView/friendList/1");
}

// Shows the profile of a friend without a guild.
static void showProfile(TestGame& game) {
    openFriends(game);
    const auto& friendList = FriendProxy::inst().data.friendsList;
    const auto one =
        std::ranges::find_if(friendList, [](const FriendData& it) { return !it.self && it.guildId.empty(); });
    // If every friend has a guild, the friend list simply stays open.
    if (one == friendList.end()) return;
    GuildSys::inst().OpenMemeberInfo(one->uid, true);
    // Asks for the details of the same member, and the two seconds below let the reply reach the
    // profile.
    GuildProxy::inst().GuildMemberInfo(one->uid);
    game.run(2);
}

static void showInvitation(TestGame& game, bool isOwner, int count = 0) {
    // A count above 0 replaces the friends with generated ones; otherwise the list stays as it was
    // loaded.
    count > 0 ? showFriendList(game, count) : openFriends(game);
    FriendlyBattleData& battle = FriendProxy::inst().data.friendlyBattleData;
    battle.opening = true;
    battle.owner = isOwner;
    // Chosen after the list is complete. With generated friends this is the one with uid "1".
    battle.friendData = someFriend();
    FriendSys::inst().RefreshFriendView();
}

static void showModeChoice(TestGame& game, bool all) {
    openFriends(game);
    // Enters the three timed modes as open, before the view is shown. Without this, the view has
    // the modes that are already in the data.
    if (all)
        for (const EMatchType type : {EMatchType::Mirror, EMatchType::MysteryHero, EMatchType::ChooseHero})
            ActivityProxy::inst().challengeActivityData.newChallengeDatas[type] = {
                .opening = 1, .remainTime = 93784, .matchType = type};
    FriendSys::inst().ShowFriendlyBattleView(someFriend());
}

static void showFightResult(bool isWin) {
    // Set before the view opens, so that the outcome is known when it appears.
    PvpDataProxy::inst().isWin = isWin;
    FriendSys::inst().ShowFriendlyBattleOverView();
}

// The next heartbeat would remove the invitation, so take the screenshot before it.
static constexpr double beforeHeartbeat = 0.8;

static const FeatureWindows friends(
    {}, {
            {"friends", &openFriends},
            {"friends-alone", [](TestGame& game) { showFriendList(game, 0); }},
            {"friends-full", [](TestGame& game) { showFriendList(game, 60); }},
            {"friends-full-menu",
             [](TestGame& game) {
                 showFriendList(game, 60);
                 game.run(0.5);
                 game.tap("FriendView/friendList/3");
             }},
            {"friends-full-waiting", [](TestGame& game) { showInvitation(game, true, 60); }, beforeHeartbeat},
            {"friends-full-invited", [](TestGame& game) { showInvitation(game, false, 60); }, beforeHeartbeat},
            {"friends-full-invitation",
             [](TestGame& game) {
                 // The notice bar comes last, on top of a list that already shows the invitation.
                 showInvitation(game, false, 60);
                 FriendSys::inst().ShowFriendNoticeBarView();
             },
             beforeHeartbeat},
            {"friends-badge", &showInvitationBadge, beforeHeartbeat},
            {"friends-menu", &openFriendMenu},
            {"friends-profile", &showProfile},
            {"friends-waiting", [](TestGame& game) { showInvitation(game, true); }, beforeHeartbeat},
            {"friends-invited", [](TestGame& game) { showInvitation(game, false); }, beforeHeartbeat},
            {"friends-play", [](TestGame& game) { showModeChoice(game, false); }},
            {"friends-play-all", [](TestGame& game) { showModeChoice(game, true); }},
            {"friends-invitation",
             [](TestGame& game) {
                 showInvitation(game, false);
                 FriendSys::inst().ShowFriendNoticeBarView();
             },
             beforeHeartbeat},
            {"friends-won", [](TestGame&) { showFightResult(true); }},
            {"friends-lost", [](TestGame&) { showFightResult(false); }},
        });
