/*
 * Answers requests for the two rankings from the sorted lists "cups" and "guilds". The lists
 * supply only order, id, name and score; the other columns are read from the player's or the
 * guild's own data for each row. Besides the best entries, each reply holds the asking player's
 * own position or guild, which may lie far below the last row sent.
 */
#include "server/handlers/rankings.h"

#include "server/guild/guild.h"
#include "server/handlers/player_data.h"
#include "server/handlers/season_pass.h"

// The rankings of all players and of all guilds, by their cups.
namespace server {

static constexpr int maxRankingRows = 100;

RankListItem rankingRow(Context& context, const std::string& playerId, int score) {
    const Player& player = context.readBook<Player>(playerId);
    const GuildSummary guild = guildOf(context, playerId);
    RankListItem row;
    copyPublicData(player, row);
    // Comes after copyPublicData(), so that the score stands whatever that call put into this
    // column.
    row.cup = score;
    row.guildName = guild.name;
    row.guildBadge = guild.badge;
    row.activePassport = hasSeasonPass(context, playerId);
    return row;
}

static RankListItem cupRankingRow(Context& context, const ListEntry& one) {
    return rankingRow(context, one.id, static_cast<int>(one.value));
}

static void sendPlayerRanking(Context& context, const CG_RankList_Data_Rqst& request) {
    GC_RankList_Data_Rspd& reply = context.reply<GC_RankList_Data_Rspd>();
    for (const ListEntry& one : context.lists.bestEntries("cups", maxRankingRows))
        reply.rankList.push_back(cupRankingRow(context, one));
    reply.selfRank = context.lists.position("cups", context.player->id);
    reply.selfRankGroup = context.tables.number("rank_mobile", context.player->rank, "group");
    // An empty id means that nobody is ahead, as for the first player. The field then keeps its
    // default.
    if (const ListEntry ahead = context.lists.entryAbove("cups", context.player->id); !ahead.id.empty())
        reply.ahead = cupRankingRow(context, ahead);
}
static const RegisterHandler<&sendPlayerRanking> sendPlayerRankingHandler;

// The guild's rank is the one for its members' average number of cups.
static RankListItem guildRankingRow(Context& context, const ListEntry& guild) {
    const GuildBook& book = readGuildBook(context, guild.id);
    RankListItem row;
    row.guildId = guild.id;
    row.guildName = guild.name;
    row.cup = static_cast<int>(guild.value);
    row.guildBadge = book.badge;
    row.memberListSize = static_cast<int>(book.members.size());
    // A guild that doesn't exist has no members to divide by, so its rank keeps the default. With
    // 4500 cups and 9 members, the rank is the one for 500 cups.
    if (book.exists()) row.rank = rankForCups(context, row.cup / row.memberListSize);
    return row;
}

static void sendGuildRanking(Context& context, const CG_Guild_RankList_Rqst& request) {
    GC_Guild_RankList_Rspd& reply = context.reply<GC_Guild_RankList_Rspd>();
    for (const ListEntry& one : context.lists.bestEntries("guilds", maxRankingRows))
        reply.rankList.push_back(guildRankingRow(context, one));
    const ListEntry own = context.lists.find("guilds", guildIdOf(context, context.player->id));
    // Without a guild in the list, the player still gets the ranking, just without the fields for
    // their own guild.
    if (own.id.empty()) return;
    const RankListItem row = guildRankingRow(context, own);
    reply.selfGuildRank = context.lists.position("guilds", own.id);
    reply.selfGuildName = row.guildName;
    reply.selfGuildBadge = row.guildBadge;
    reply.selfGuildMemberListSize = row.memberListSize;
    reply.selfGuildCup = row.cup;
}
static const RegisterHandler<&sendGuildRanking> sendGuildRankingHandler;

}  // namespace server
