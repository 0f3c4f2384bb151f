// Fights for a camp or the castle in a guild's team battle.
#include "server/guild/team_battle.h"

#include <algorithm>

#include "server/guild/guild.h"
#include "server/handlers/heroes.h"
#include "server/match/room.h"

namespace server {

// The hero comes in by value, so only the returned copy is stronger. The bonus stops at the number
// of entries in power_add: with 30 entries and a bonus of 5, level 27 becomes 30, not 32.
static OneHero withLevelBonus(const fight::Rulebook& rules, const GuildTeamBattleLevel& camp, OneHero hero) {
    const int highest = static_cast<int>(rules.heroes.at(hero.heroId).power_add.size());
    if (hero.heroId == camp.superiorHeroId) hero.level = std::min(hero.level + bonusHeroLevels, highest);
    return hero;
}

// Returns an empty text if the player may fight at this camp, otherwise the reason for the
// refusal. A finished camp is refused only while the castle is closed; after that it can be fought
// for again.
static std::string checkCampEntry(Context& context, const GuildBattle& battle, const CampBook& mine,
                                  const FightEntry& entry) {
    const GuildTeamBattleLevel camp = battleSpotData(context, battle, entry.spot);
    if (camp.state == EGuildTeamBattleLevelState::Finished && !battle.isCastleOpen()) return "This camp is taken";
    const std::vector<OneHero> team = teamHeroes(context, context.player->id, entry.heroes);
    if (entry.heroes.size() != 4 || team.size() != 4) return "Your team needs a hero of each colour";
    if (std::ranges::any_of(team, [&](const OneHero& hero) { return mine.fightsLeft(hero.heroId) == 0; }))
        return "This hero has fought enough in this battle";
    const auto rules = currentRulebook(context);
    int power = 0;
    // The bonus is added before the power is summed, as prepareTeamBattleFight() gives the same
    // bonus to the heroes in the room. Reaching camp.combat exactly is enough: powers of 200, 250,
    // 250 and 300 pass at 1000.
    for (const OneHero& hero : team) {
        const OneHero strengthened = withLevelBonus(*rules, camp, hero);
        power += rules->power(strengthened.heroId, strengthened.level);
    }
    return power >= camp.combat ? "" : "This team isn't strong enough";
}

// Besides checking, this changes the entry: the stage becomes the battle's id, and the hero list
// is emptied for the castle. Camps return before that, since checkCampEntry() needs the heroes.
static std::string checkTeamBattleEntry(Context& context, FightEntry& entry) {
    if (const std::string reason = teamBattleRefusalReason(context); !reason.empty()) return reason;
    if (!isTeamBattleRunning(context)) return "There is no team battle right now";
    const CampBook& mine = joinCurrentBattle(context, context.player->id);
    const GuildBattle& battle = currentBattle(context, guildIdOf(context, context.player->id));
    // A player whose book belongs to another battle than the one of their present guild is turned
    // away.
    if (mine.battle != battle.id) return "You are fighting for another guild this time";
    entry.stage = battle.id;
    if (entry.spot >= 1 && entry.spot <= campCount) return checkCampEntry(context, battle, mine, entry);
    if (entry.spot != castleSpot) return "There is no such match";
    entry.heroes.clear();  // the player's usual team fights here
    if (!battle.isCastleOpen()) return "Take all four camps first";
    return mine.stormed == 0 ? "" : "You have stormed the castle already";
}

// Both bases get the player's usual hit points, but ten times as many at the castle, so that all rounds are played.
static void prepareTeamBattleFight(Context& context, Room& room) {
    constexpr int castleHpFactor = 10, roundsAtCastle = 20;
    Seat &player = room.seats[0], &defender = room.seats[1];
    const GuildBattle* battle = joinedBattle(context, player.participant.userId);
    if (!battle || player.entry.spot < 1 || player.entry.spot > castleSpot) return;
    const GuildTeamBattleLevel camp = battleSpotData(context, *battle, player.entry.spot);
    for (OneHero& hero : player.participant.heroes) hero = withLevelBonus(*room.rules, camp, hero);
    // Anything but a full team of four leaves the defender's heroes as they are.
    if (camp.heroList.size() == 4) defender.participant.heroes = camp.heroList;
    defender.participant.level = player.participant.level;
    if (player.entry.spot != castleSpot) return;
    // The player's level decides the value for both seats: if baseHpAt() gives 500, each base gets
    // 5000.
    for (Seat& seat : room.seats)
        seat.participant.baseHp = castleHpFactor * room.rules->baseHpAt(player.participant.level);
    room.rounds = roundsAtCastle;
}

// A lost fight at a camp counts, too, in proportion to the damage done to the base. The result is rounded up, so that
// the highest percentage can be reached.
static void countTeamBattleFight(Context& context, Player& player, const FightOutcome& fight) {
    constexpr int percentForWin = 10, maxPercentForLoss = 6;
    if (fight.spot < 1 || fight.spot > castleSpot) return;
    int points = fight.tally.baseDamage;
    if (fight.spot != castleSpot) {
        const int baseHp = currentRulebook(context)->baseHpAt(player.level);
        // Adding baseHp - 1 before the division rounds up. With 1000 hit points, damage of 0 gives
        // 0, 1 gives 1, 500 gives 3, and 834 already gives 6. The clamp holds damage beyond the
        // hit points at 6, so that a loss stays below the 10 of a win.
        points = fight.result.isWin
                     ? percentForWin
                     : std::clamp((maxPercentForLoss * points + baseHp - 1) / baseHp, 0, maxPercentForLoss);
    }
    addBattleResult(context, player.id, fight.stage, fight.spot, points, fight.heroes);
}

static const RegisterFightType<EMatchType::GuildTeamBattle> teamBattleFights{{.checkEntry = &checkTeamBattleEntry,
                                                                              .prepareRoom = &prepareTeamBattleFight,
                                                                              .onEnd = &countTeamBattleFight,
                                                                              .isSinglePlayer = true}};

}  // namespace server
