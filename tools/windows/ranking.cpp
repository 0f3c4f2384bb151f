/*
 * Opens the road of cups, the rankings, the season news and the list of past fights, and fills
 * several of them with replies made up here instead of fetched from a server. A ranking or history
 * view is opened first, the game runs for a moment, and then handleReply passes the reply to
 * EventCtrl. The season news does it the other way round, with the reply before the view. The cup
 * road needs no reply: it changes the player's cups with a debug command. The table at the end
 * ties each window name to one of these functions.
 */
#include "common/messages/ranking.h"
#include "client/core/event_ctrl.h"
#include "client/core/time_utils.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/ui/ui_window_manager.h"
#include "tools/windows/windows.h"

// Handles this reply as if the server had sent it.
template <class Reply>
static void handleReply(const Reply& reply) {
    EventCtrl::inst().ServerRspd(reply);
}

// The command carries the difference to the present cups, not the total. With 300 cups, a goal of
// 900 gives "cup 600" and a goal of 0 gives "cup -300".
static std::string cupCommand(int cups) {
    return "cup " + std::to_string(cups - gameDataPorx::inst()._data.cup);
}

// Shows the road of cups. A new rank opens it by itself.
static std::function<void(TestGame&)> showCupRoad(int cups) {
    // The table that calls showCupRoad is a static object, built before any game runs. The
    // player's cups must therefore be read in here, when the window is asked for, and not while
    // the table is built.
    return [cups](TestGame& game) {
        game.runDebugCommands({cupCommand(cups)});
        game.run(2);
        // Asks for the road only if the wait has not brought it up, so that it is not opened a
        // second time.
        if (!game.shows("RankInfoView")) BattleMainSys::inst().ShowRankInfoView();
    };
}

// Works for any reply type that has these fields. What just one type has, such as rankList, is
// left for the caller to fill.
template <class Reply>
static Reply weekRankingReply(EWeekRankStatus status, EWeekRankUserStatus playerStatus, int remainingSeconds) {
    Reply reply;
    reply.weekRankId = 3001;
    reply.weekRankStatus = status;
    reply.weekRankStatusRemainTime = remainingSeconds;
    reply.currentStatus = playerStatus;
    reply.currentRank = 7;
    reply.currentPoint = 204;
    reply.currentRankGroup = 2;
    reply.currentWinPoint = 10;
    reply.currentLosePoint = -3;
    reply.reward = {4, 10, {3, 30}};
    return reply;
}

static void showWeekRanking(EWeekRankStatus status, EWeekRankUserStatus playerStatus) {
    // 277260 seconds are 3 days, 5 hours and 1 minute.
    GC_WeekRank_Data_Rspd reply = weekRankingReply<GC_WeekRank_Data_Rspd>(status, playerStatus, 277260);
    const auto& players = BattleMainProxy::inst().battleMainData.rankingData;
    // The rows borrow names and portraits from the cup ranking. Without that data the condition
    // stops at players before anything is dereferenced, and the reply goes out with an empty list.
    for (int i = 0; players && i < 50 && i < static_cast<int>(players->RankingList.size()); ++i) {
        const RankInfoData& player = players->RankingList[static_cast<size_t>(i)];
        RankListItem& row = reply.rankList.emplace_back();
        row.userId = player.userid;
        row.nickName = player.name;
        row.head = player.headPortraitId;
        // Cycles through 4, 5 and 6 and does not follow the position in the list.
        row.rank = 4 + i % 3;
        // Falls by uneven steps but never rises: rows 0 and 1 get 420 and 411, rows 4 and 5 get
        // 384 and 380. The last possible row, 49, gets 24, so the value stays positive.
        row.cup = 420 - 8 * i - i % 5;
    }
    handleReply(reply);
}

static std::function<void(TestGame&)> showRankings(E_RankingType type,
                                                   EWeekRankStatus status = EWeekRankStatus::Starting,
                                                   EWeekRankUserStatus playerStatus = EWeekRankUserStatus::Joined) {
    return [=](TestGame& game) {
        BattleMainSys::inst().ShowRankingView(type);
        game.run(1);
        // Other types get no reply from here, which is how "rankings-no-guilds" differs from
        // showGuildRanking.
        if (type == E_RankingType::SeasonRanking) showWeekRanking(status, playerStatus);
    };
}

static void showGuildRanking(TestGame& game) {
    BattleMainSys::inst().ShowRankingView(E_RankingType::GuildRanking);
    game.run(1);
    GC_Guild_RankList_Rspd reply;
    const char* const names[] = {"Women & Wombats!", "Lighthouse Lane", "Q", "Moss & Sons", "夜市", "The Quiet Ones"};
    for (int i = 0; const char* name : names) {
        RankListItem& row = reply.rankList.emplace_back();
        row.guildName = name;
        row.guildBadge = std::to_string(1001 + i);
        row.guildId = std::to_string(i);
        row.rank = 16 - i;
        row.memberListSize = 30 - i;
        // Must stand before the division, which would otherwise divide by zero for the first
        // guild. The lines above use the old value, so the first guild has id 0 and rank 16, but
        // 612000 / 1 cups. The second has 612000 / 8 = 76500.
        ++i;
        row.cup = 612000 / (i * i * i);
    }
    handleReply(reply);
}

static std::function<void(TestGame&)> showSeasonNews(E_SeasonRankingState state) {
    return [state](TestGame&) {
        const bool isOver = state == E_SeasonRankingState::Reward;
        // One flag picks both the status of the week and that of the player, so the two cannot
        // contradict each other. The reply is handled before the view opens. 85000 seconds are a
        // little less than a day.
        handleReply(weekRankingReply<GC_WeekRank_UserData_Rspd>(
            isOver ? EWeekRankStatus::Rewarding : EWeekRankStatus::Starting,
            isOver ? EWeekRankUserStatus::Rewarding : EWeekRankUserStatus::Joined, 85000));
        BattleMainSys::inst().ShowSeasonRankingTipsView(state);
    };
}

static void showPastFights(TestGame& game) {
    BattleMainSys::inst().ShowHistoryView();
    game.run(1);
    GC_Fight_History_Rspd reply;
    const char* const rivals[] = {"Grüne Gurke", "Bartholomäus", "小林", "Lin Lin", "Old Fox", "Marlene"};
    for (int i = 0; const char* rival : rivals) {
        FightHistoryItem& fight = reply.historyList.emplace_back();
        // The cube spreads the fights from minutes to hours ago: 400 seconds for the first, 3600
        // for the third and 50400, or 14 hours, for the sixth.
        fight.fightTime = static_cast<int>(TimeUtils::ServerTime()) - 400 * (i * i * i + 1);
        fight.isWin = i % 2 == 0;
        fight.nickName = gameDataPorx::inst()._data.nickName;
        fight.oldCup = 1200 + 7 * i;
        // This is the change in cups, not the new total. Even rows win and odd rows lose, so row 2
        // gets 27 and row 3 gets -21. Row 4 is a win that brings nothing.
        fight.cup = i == 4 ? 0 : fight.isWin ? 25 + i : -18 - i;
        fight.targetNickName = rival;
        fight.targetCup = 1190 + 11 * i;
        // Rivals 1 and 4 stay without a guild. The comma keeps both assignments under the
        // condition.
        if (i % 3 != 1) fight.targetGuildName = "Moss & Sons", fight.targetGuildBadge = "1004";
        fight.heroList = {{20002, 0, 4}, {20003, 0, 6}, {20010, 0, 3}, {20016, 0, 5}};
        fight.targetHeroList = {{20006, 0, 4}, {20007, 0, 12}, {20011, 0, 3}, {20020, 0, 5}};
        ++i;
    }
    handleReply(reply);
}

static const FeatureWindows ranking(
    {}, {
            {"road-new-rank", showCupRoad(900)},
            {"road-gifts", showCupRoad(1010)},
            {"road-rank-lost", showCupRoad(1330)},
            {"road-top", showCupRoad(5200)},
            {"road-above-top", showCupRoad(9000)},
            {"road-start", showCupRoad(0)},
            {"road-first-gifts", showCupRoad(17)},
            {"road-market", showCupRoad(300)},
            {"road-past-gate", showCupRoad(31)},
            {"road-clouds", showCupRoad(2480)},
            {"rank-award", [](TestGame&) { BattleMainSys::inst().ShowRankAwardView(5); }},
            {"rankings", showRankings(E_RankingType::CupRanking)},
            {"rankings-season", showRankings(E_RankingType::SeasonRanking)},
            {"rankings-season-reward",
             showRankings(E_RankingType::SeasonRanking, EWeekRankStatus::Rewarding, EWeekRankUserStatus::Rewarding)},
            {"rankings-season-collected",
             showRankings(E_RankingType::SeasonRanking, EWeekRankStatus::Rewarding, EWeekRankUserStatus::Rewarded)},
            {"rankings-season-without",
             showRankings(E_RankingType::SeasonRanking, EWeekRankStatus::Calculating, EWeekRankUserStatus::NotJoin)},
            {"rankings-no-guilds", showRankings(E_RankingType::GuildRanking)},
            {"rankings-guilds", showGuildRanking},
            {"season-prizes", [](TestGame&) { BattleMainSys::inst().ShowWeekRewardView(); }},
            {"season-begins", showSeasonNews(E_SeasonRankingState::Underway)},
            {"season-is-over", showSeasonNews(E_SeasonRankingState::Reward)},
            {"past-fights", showPastFights},
            {"past-fights-none", [](TestGame&) { BattleMainSys::inst().ShowHistoryView(); }},
        });
