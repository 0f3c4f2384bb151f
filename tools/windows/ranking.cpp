#include "common/messages/ranking.h"
#include "client/core/event_ctrl.h"
#include "client/core/time_utils.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/ui/ui_window_manager.h"
#include "tools/windows/windows.h"

// As if the server had said so.
template <class Reply>
static void hear(const Reply& reply) {
    EventCtrl::inst().ServerRspd(reply);
}

static std::string cupCommand(int cups) {
    return "cup " + std::to_string(cups - gameDataPorx::inst()._data.cup);
}

// A new rank opens the road by itself.
static std::function<void(Practice&)> road(int cups) {
    return [cups](Practice& game) {
        game.debug({cupCommand(cups)});
        game.run(2);
        if (!game.shows("RankInfoView")) BattleMainSys::inst().ShowRankInfoView();
    };
}

template <class Reply>
static Reply season(EWeekRankStatus status, EWeekRankUserStatus own, int left) {
    Reply reply;
    reply.weekRankId = 3001;
    reply.weekRankStatus = status;
    reply.weekRankStatusRemainTime = left;
    reply.currentStatus = own;
    reply.currentRank = 7;
    reply.currentPoint = 204;
    reply.currentRankGroup = 2;
    reply.currentWinPoint = 10;
    reply.currentLosePoint = -3;
    reply.reward = {4, 10, {3, 30}};
    return reply;
}

static void rankSeason(EWeekRankStatus status, EWeekRankUserStatus own) {
    GC_WeekRank_Data_Rspd reply = season<GC_WeekRank_Data_Rspd>(status, own, 277260);
    const auto& players = BattleMainProxy::inst().battleMainData.rankingData;
    for (int i = 0; players && i < 50 && i < static_cast<int>(players->RankingList.size()); ++i) {
        const RankInfoData& player = players->RankingList[static_cast<size_t>(i)];
        RankListItem& row = reply.rankList.emplace_back();
        row.userId = player.userid;
        row.nickName = player.name;
        row.head = player.headPortraitId;
        row.rank = 4 + i % 3;
        row.cup = 420 - 8 * i - i % 5;
    }
    hear(reply);
}

static std::function<void(Practice&)> rankings(E_RankingType type, EWeekRankStatus status = EWeekRankStatus::Starting,
                                               EWeekRankUserStatus own = EWeekRankUserStatus::Joined) {
    return [=](Practice& game) {
        BattleMainSys::inst().ShowRankingView(type);
        game.run(1);
        if (type == E_RankingType::SeasonRanking) rankSeason(status, own);
    };
}

static void rankGuilds(Practice& game) {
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
        ++i;
        row.cup = 612000 / (i * i * i);
    }
    hear(reply);
}

static std::function<void(Practice&)> note(E_SeasonRankingState state) {
    return [state](Practice&) {
        const bool isOver = state == E_SeasonRankingState::Reward;
        hear(season<GC_WeekRank_UserData_Rspd>(isOver ? EWeekRankStatus::Rewarding : EWeekRankStatus::Starting,
                                               isOver ? EWeekRankUserStatus::Rewarding : EWeekRankUserStatus::Joined,
                                               85000));
        BattleMainSys::inst().ShowSeasonRankingTipsView(state);
    };
}

static void showHistory(Practice& game) {
    BattleMainSys::inst().ShowHistoryView();
    game.run(1);
    GC_Fight_History_Rspd reply;
    const char* const rivals[] = {"Grüne Gurke", "Bartholomäus", "小林", "Lin Lin", "Old Fox", "Marlene"};
    for (int i = 0; const char* rival : rivals) {
        FightHistoryItem& fight = reply.historyList.emplace_back();
        fight.fightTime = static_cast<int>(TimeUtils::ServerTime()) - 400 * (i * i * i + 1);
        fight.isWin = i % 2 == 0;
        fight.nickName = gameDataPorx::inst()._data.nickName;
        fight.oldCup = 1200 + 7 * i;
        fight.cup = i == 4 ? 0 : fight.isWin ? 25 + i : -18 - i;
        fight.targetNickName = rival;
        fight.targetCup = 1190 + 11 * i;
        if (i % 3 != 1) fight.targetGuildName = "Moss & Sons", fight.targetGuildBadge = "1004";
        fight.heroList = {{20002, 0, 4}, {20003, 0, 6}, {20010, 0, 3}, {20016, 0, 5}};
        fight.targetHeroList = {{20006, 0, 4}, {20007, 0, 12}, {20011, 0, 3}, {20020, 0, 5}};
        ++i;
    }
    hear(reply);
}

static const Windows ranking(
    {}, {
            {"road-new-rank", road(900)},
            {"road-gifts", road(1010)},
            {"road-rank-lost", road(1330)},
            {"road-top", road(5200)},
            {"road-above-top", road(9000)},
            {"road-start", road(0)},
            {"road-first-gifts", road(17)},
            {"road-market", road(300)},
            {"road-past-gate", road(31)},
            {"road-clouds", road(2480)},
            {"rank-award", [](Practice&) { BattleMainSys::inst().ShowRankAwardView(5); }},
            {"rankings", rankings(E_RankingType::CupRanking)},
            {"rankings-season", rankings(E_RankingType::SeasonRanking)},
            {"rankings-season-reward",
             rankings(E_RankingType::SeasonRanking, EWeekRankStatus::Rewarding, EWeekRankUserStatus::Rewarding)},
            {"rankings-season-collected",
             rankings(E_RankingType::SeasonRanking, EWeekRankStatus::Rewarding, EWeekRankUserStatus::Rewarded)},
            {"rankings-season-without",
             rankings(E_RankingType::SeasonRanking, EWeekRankStatus::Calculating, EWeekRankUserStatus::NotJoin)},
            {"rankings-no-guilds", rankings(E_RankingType::GuildRanking)},
            {"rankings-guilds", rankGuilds},
            {"season-prizes", [](Practice&) { BattleMainSys::inst().ShowWeekRewardView(); }},
            {"season-begins", note(E_SeasonRankingState::Underway)},
            {"season-is-over", note(E_SeasonRankingState::Reward)},
            {"past-fights", showHistory},
            {"past-fights-none", [](Practice&) { BattleMainSys::inst().ShowHistoryView(); }},
        });
