#include "common/messages/ranking.h"
#include "server/handlers/player_data.h"
#include "server/match/outcome.h"

// The last fights of each player: against whom, with which heroes, and what they brought.
namespace server {

namespace {
struct HistoryBook {
    std::vector<FightHistoryItem> fights;  // the newest first
    FIELDS(HistoryBook, fights)
};
}  // namespace

static std::vector<OneItem> teamOf(const std::vector<OneHero>& heroes) {
    std::vector<OneItem> team;
    for (const OneHero& hero : heroes) team.push_back({.itemId = hero.heroId, .level = hero.level});
    return team;
}

static FightHistoryItem ticketOf(Context& context, const FightEnd& end) {
    const FightOutcome& fight = end.fight;
    const GuildCard own = guildOf(context, end.player.id), rival = guildOf(context, fight.rival.userId);
    FightHistoryItem ticket;
    ticket.fightId = fight.result.fightId;
    ticket.fightTime = fight.endedAt;
    ticket.isWin = fight.result.isWin;
    ticket.head = end.player.head;
    ticket.headFrame = end.player.headFrame;
    ticket.nickName = end.player.nickName;
    ticket.cup = fight.result.cup;
    ticket.oldCup = end.player.cup - fight.result.cup;
    ticket.guildName = own.name;
    ticket.guildBadge = own.badge;
    ticket.heroList = teamOf(fight.heroes);
    ticket.activePassport = hasPass(context, end.player.id);
    ticket.targetHead = fight.rival.head;
    ticket.targetHeadFrame = fight.rival.headFrame;
    ticket.targetNickName = fight.rival.nickName;
    ticket.targetCup = fight.rival.cup;
    ticket.targetGuildName = rival.name;
    ticket.targetGuildBadge = rival.badge;
    ticket.targetHeroList = teamOf(fight.rival.heroes);
    ticket.targetActivePassport = hasPass(context, fight.rival.userId);
    return ticket;
}

static void keepTicket(Context& context, const FightEnd& end) {
    constexpr size_t most = 20;
    std::vector<FightHistoryItem>& fights = context.book<HistoryBook>(end.player.id).fights;
    fights.insert(fights.begin(), ticketOf(context, end));
    if (fights.size() > most) fights.resize(most);
}
static const AtFightEnd keeping{&keepTicket};

static void sendHistory(Context& context, const CG_Fight_History_Rqst& request) {
    context.reply<GC_Fight_History_Rspd>().historyList = context.readBook<HistoryBook>(context.player->id).fights;
}
static const Handles<&sendHistory> history;

}  // namespace server
