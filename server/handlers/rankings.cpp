#include "server/handlers/rankings.h"

#include <algorithm>

#include "server/handlers/player_data.h"

// The rankings of all players and of all guilds, by their cups.
namespace server {

static constexpr int shownRows = 100;

RankListItem rankingRow(Visit& visit, const std::string& playerId, int score) {
    const Player& player = visit.look<Player>(playerId);
    const GuildCard guild = guildOf(visit, playerId);
    RankListItem row;
    row.userId = playerId;
    row.nickName = player.nickName;
    row.head = player.head;
    row.headFrame = player.headFrame;
    row.rank = player.rank;
    row.cup = score;
    row.guildName = guild.name;
    row.guildBadge = guild.badge;
    row.activePassport = hasPass(visit, playerId);
    return row;
}

static RankListItem playerRow(Visit& visit, const Listed& one) {
    return rankingRow(visit, one.id, static_cast<int>(one.value));
}

static void sendPlayerRanking(Visit& visit, const CG_RankList_Data_Rqst& request) {
    GC_RankList_Data_Rspd& reply = visit.answer<GC_RankList_Data_Rspd>();
    for (const Listed& one : visit.lists.best("cups", shownRows)) reply.rankList.push_back(playerRow(visit, one));
    reply.selfRank = visit.lists.place("cups", visit.player->id);
    reply.selfRankGroup = visit.tables.number("rank_mobile", visit.player->rank, "group");
    if (const Listed ahead = visit.lists.ahead("cups", visit.player->id); !ahead.id.empty())
        reply.ahead = playerRow(visit, ahead);
}
static const Handles<&sendPlayerRanking> players;

static int rankForCups(Visit& visit, int cups) {
    int rank = 1;
    if (const Tables::Table* ranks = visit.tables.find("rank_mobile"))
        for (const auto& [id, cells] : ranks->rows)
            if (visit.tables.number("rank_mobile", id, "cup") <= cups) rank = std::max(rank, id);
    return rank;
}

// The row shows the emblem of the rank that the members' average cups are worth.
static RankListItem guildRow(Visit& visit, const Listed& guild) {
    const std::vector<std::string> members = membersOf(visit, guild.id);
    RankListItem row;
    row.guildId = guild.id;
    row.guildName = guild.name;
    row.cup = static_cast<int>(guild.value);
    row.memberListSize = static_cast<int>(members.size());
    if (members.empty()) return row;
    row.guildBadge = guildOf(visit, members[0]).badge;
    row.rank = rankForCups(visit, row.cup / row.memberListSize);
    return row;
}

static void sendGuildRanking(Visit& visit, const CG_Guild_RankList_Rqst& request) {
    GC_Guild_RankList_Rspd& reply = visit.answer<GC_Guild_RankList_Rspd>();
    for (const Listed& one : visit.lists.best("guilds", shownRows)) reply.rankList.push_back(guildRow(visit, one));
    const Listed own = visit.lists.find("guilds", guildOf(visit, visit.player->id).id);
    if (own.id.empty()) return;
    const RankListItem row = guildRow(visit, own);
    reply.selfGuildRank = visit.lists.place("guilds", own.id);
    reply.selfGuildName = row.guildName;
    reply.selfGuildBadge = row.guildBadge;
    reply.selfGuildMemberListSize = row.memberListSize;
    reply.selfGuildCup = row.cup;
}
static const Handles<&sendGuildRanking> guilds;

}  // namespace server
