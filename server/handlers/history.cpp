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

static FightHistoryItem ticketOf(Visit& visit, const FightEnd& end) {
    const FightOutcome& fight = end.fight;
    const GuildCard own = guildOf(visit, end.player.id), rival = guildOf(visit, fight.rival.userId);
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
    ticket.activePassport = hasPass(visit, end.player.id);
    ticket.targetHead = fight.rival.head;
    ticket.targetHeadFrame = fight.rival.headFrame;
    ticket.targetNickName = fight.rival.nickName;
    ticket.targetCup = fight.rival.cup;
    ticket.targetGuildName = rival.name;
    ticket.targetGuildBadge = rival.badge;
    ticket.targetHeroList = teamOf(fight.rival.heroes);
    ticket.targetActivePassport = hasPass(visit, fight.rival.userId);
    return ticket;
}

static void keepTicket(Visit& visit, const FightEnd& end) {
    constexpr size_t most = 20;
    std::vector<FightHistoryItem>& fights = visit.book<HistoryBook>(end.player.id).fights;
    fights.insert(fights.begin(), ticketOf(visit, end));
    if (fights.size() > most) fights.resize(most);
}
static const AtFightEnd keeping{&keepTicket};

static void sendHistory(Visit& visit, const CG_Fight_History_Rqst& request) {
    visit.answer<GC_Fight_History_Rspd>().historyList = visit.look<HistoryBook>(visit.player->id).fights;
}
static const Handles<&sendHistory> history;

}  // namespace server
