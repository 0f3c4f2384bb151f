/*
 * Saves a summary of each rewarded fight for the player and sends the list on request. When a
 * fight is rewarded, a hook builds the item from the outcome and both guilds and puts it at the
 * front of the player's book. The items are snapshots: names, badges and levels stay as they were
 * then. A second hook clears the cups of a fight whose loss was returned.
 */
#include "common/messages/ranking.h"
#include "server/guild/guild.h"
#include "server/handlers/season_pass.h"
#include "server/match/outcome.h"

// Each player's last fights, with both teams and the cups won or lost.
namespace server {

namespace {
struct HistoryBook {
    std::vector<FightHistoryItem> fights;  // newest first
    FIELDS(HistoryBook, fights)
};
}  // namespace

static std::vector<OneItem> heroesAsItems(const std::vector<OneHero>& heroes) {
    std::vector<OneItem> team;
    // Only the id and the level are known here; the other fields keep their defaults.
    for (const OneHero& hero : heroes) team.push_back({.itemId = hero.heroId, .level = hero.level});
    return team;
}

static FightHistoryItem historyItem(Context& context, const RewardedFight& paid) {
    const FightOutcome& fight = paid.fight;
    const GuildSummary own = guildOf(context, paid.player.id), rival = guildOf(context, fight.rival.userId);
    FightHistoryItem item;
    item.fightId = fight.result.fightId;
    item.fightTime = fight.endedAt;
    item.isWin = fight.result.isWin;
    item.head = paid.player.head;
    item.headFrame = paid.player.headFrame;
    item.nickName = paid.player.nickName;
    item.cup = fight.result.cup;
    // The player's cups already include this fight, so its change is taken out again: 120 cups
    // after winning 30 give 90, and 90 after losing 20 give 110.
    item.oldCup = paid.player.cup - fight.result.cup;
    item.guildName = own.name;
    item.guildBadge = own.badge;
    item.heroList = heroesAsItems(fight.heroes);
    item.activePassport = hasSeasonPass(context, paid.player.id);
    item.targetHead = fight.rival.head;
    item.targetHeadFrame = fight.rival.headFrame;
    item.targetNickName = fight.rival.nickName;
    item.targetCup = fight.rival.cup;
    item.targetGuildName = rival.name;
    item.targetGuildBadge = rival.badge;
    item.targetHeroList = heroesAsItems(fight.rival.heroes);
    item.targetActivePassport = hasSeasonPass(context, fight.rival.userId);
    return item;
}

static void addFightToHistory(Context& context, const RewardedFight& paid) {
    constexpr size_t most = 20;
    // The book belongs to the rewarded player, whose id is given explicitly instead of relying on
    // the context's player.
    std::vector<FightHistoryItem>& fights = context.editBook<HistoryBook>(paid.player.id).fights;
    fights.insert(fights.begin(), historyItem(context, paid));
    // The newest fight is at the front, so resize() cuts off the oldest: of 21 fights, the last
    // one goes.
    if (fights.size() > most) fights.resize(most);
}
static const AtFightRewarded addFightToHistoryHook{&addFightToHistory};

static void removeLossFromHistory(Context& context, int fightId) {
    // Changes the book of the context's player. If the fight has already dropped out of the list,
    // nothing happens. oldCup keeps its value.
    for (FightHistoryItem& fight : context.editBook<HistoryBook>().fights)
        if (fight.fightId == fightId) fight.cup = 0;
}
static const AtCupsReturned removeLossFromHistoryHook{&removeLossFromHistory};

static void sendFightHistory(Context& context, const CG_Fight_History_Rqst& request) {
    context.reply<GC_Fight_History_Rspd>().historyList = context.readBook<HistoryBook>(context.player->id).fights;
}
static const RegisterHandler<&sendFightHistory> sendFightHistoryHandler;

}  // namespace server
