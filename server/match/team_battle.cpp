// Fights for a camp or the castle of a guild's team battle.
#include "server/guild/team_battle.h"

#include <algorithm>

#include "server/guild/guild.h"
#include "server/handlers/heroes.h"
#include "server/match/room.h"

namespace server {

static OneHero withBonus(const fight::Rulebook& rules, const GuildTeamBattleLevel& camp, OneHero hero) {
    const int highest = static_cast<int>(rules.heroes.at(hero.heroId).power_add.size());
    if (hero.heroId == camp.superiorHeroId) hero.level = std::min(hero.level + bonusLevels, highest);
    return hero;
}

static std::string mayFightAtCamp(Context& context, const GuildBattle& battle, const CampBook& mine,
                                  const Entry& entry) {
    const GuildTeamBattleLevel camp = campOf(context, battle, entry.spot);
    if (camp.state == EGuildTeamBattleLevelState::Finished && !battle.isCastleOpen()) return "This camp is taken";
    const std::vector<OneHero> team = heroesOf(context, context.player->id, entry.heroes);
    if (entry.heroes.size() != 4 || team.size() != 4) return "Your team needs a hero of each colour";
    if (std::ranges::any_of(team, [&](const OneHero& hero) { return mine.fightsLeft(hero.heroId) == 0; }))
        return "This hero has fought enough in this battle";
    const auto rules = rulebook(context);
    int power = 0;
    for (const OneHero& hero : team) {
        const OneHero fighter = withBonus(*rules, camp, hero);
        power += rules->power(fighter.heroId, fighter.level);
    }
    return power >= camp.combat ? "" : "This team isn't strong enough";
}

static std::string mayFightForSpot(Context& context, Entry& entry) {
    if (const std::string reason = whyNoTeamBattle(context); !reason.empty()) return reason;
    if (!isTeamBattleOn(context)) return "There is no team battle now";
    const CampBook& mine = campBookOf(context, context.player->id);
    const GuildBattle& battle = battleOf(context, guildIdOf(context, context.player->id));
    if (mine.battle != battle.id) return "You fight for another guild this time";
    entry.stage = battle.id;
    if (entry.spot >= 1 && entry.spot <= camps) return mayFightAtCamp(context, battle, mine, entry);
    if (entry.spot != castle) return "There is no such match";
    entry.heroes.clear();  // his own team storms it
    if (!battle.isCastleOpen()) return "Take all four camps first";
    return mine.stormed == 0 ? "" : "You have stormed the castle already";
}

// Both bases are as strong as the player's own. At the castle they stand ten times as much, so that he has all rounds
// to show what he can do.
static void prepareSpot(Context& context, Room& room) {
    constexpr int castleWalls = 10, roundsAtCastle = 20;
    Seat &player = room.seats[0], &defender = room.seats[1];
    const GuildBattle* battle = battleFoughtBy(context, player.fighter.userId);
    if (!battle || player.entry.spot < 1 || player.entry.spot > castle) return;
    const GuildTeamBattleLevel camp = campOf(context, *battle, player.entry.spot);
    for (OneHero& hero : player.fighter.heroes) hero = withBonus(*room.rules, camp, hero);
    if (camp.heroList.size() == 4) defender.fighter.heroes = camp.heroList;
    defender.fighter.level = player.fighter.level;
    if (player.entry.spot != castle) return;
    for (Seat& seat : room.seats) seat.fighter.baseHp = castleWalls * room.rules->baseHpAt(player.fighter.level);
    room.rounds = roundsAtCastle;
}

// Who loses has still shaken the camp.
static void countSpotFight(Context& context, Player& player, const FightOutcome& fight) {
    constexpr int forAWin = 10, forALoss = 6;
    if (fight.spot < 1 || fight.spot > castle) return;
    int done = fight.tally.baseDamage;
    if (fight.spot != castle)
        done = fight.result.isWin
                   ? forAWin
                   : std::clamp(forALoss * done / rulebook(context)->baseHpAt(player.level), 0, forALoss);
    countAtSpot(context, player.id, fight.stage, fight.spot, done, fight.heroes);
}

static const FightKind<EMatchType::GuildTeamBattle> spots{
    {.mayEnter = &mayFightForSpot, .prepare = &prepareSpot, .ended = &countSpotFight, .isAlone = true}};

}  // namespace server
