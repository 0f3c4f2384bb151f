// Fights against bots only: training fights, and hero trials, in which a player tests one hero.
#include <algorithm>

#include "server/handlers/heroes.h"
#include "server/handlers/rewards.h"
#include "server/match/room.h"

namespace server {

// createRoom calls this once both seats are filled and before it builds the fight, so the changes
// made here go into the fight's setup. Seat 0 belongs to the player who searched, seat 1 to the
// opponent.
static void prepareTrainingFight(Context& context, Room& room) {
    Seat& partner = room.seats[1];
    // Caps the opponent's level without ever raising it: against a player of level 8, level 12
    // becomes 8 and level 5 stays 5.
    partner.participant.level = std::min(partner.participant.level, room.seats[0].participant.level);
    partner.participant.strikePercent = 25;
    partner.nickName = context.tables.text("stringtable_mobile", 70005, "val");  // the client translates this text
}
static const RegisterFightType<EMatchType::Training> training{
    {.prepareRoom = &prepareTrainingFight, .isSinglePlayer = true}};

// Returns the row of a hero's trial in the table, or 0 if there is none.
static int heroTrialRow(Context& context, int heroId, int stage) {
    // The first matching row wins. Because 0 means "none" to the callers, a row with the id 0
    // would look like a missing one.
    for (const auto& [id, cells] : context.tables.rows("trial_mobile"))
        if (context.tables.number("trial_mobile", id, "hero") == heroId &&
            context.tables.number("trial_mobile", id, "stage") == stage)
            return id;
    return 0;
}

// Returns an empty text if the hero may enter, otherwise the reason for the refusal. The stage is
// always the one after the hero's recorded trial level, whatever the entry contained: level 3
// leads to stage 4. A stage without a row in the table is refused, which also ends the series
// after its last row.
static std::string checkHeroTrialEntry(Context& context, FightEntry& entry) {
    entry.stage = context.editBook<HeroBook>().trialLevel(entry.heroId) + 1;
    // The tested hero is carried by `heroId` alone. prepareHeroTrial puts it into the team later.
    entry.heroes.clear();
    const std::vector<OneHero> hero = teamHeroes(context, context.player->id, {entry.heroId});
    const int row = heroTrialRow(context, entry.heroId, entry.stage);
    // The order of these conditions matters: `hero[0]` may be read only if the list isn't empty,
    // and the demanded power only if the row exists.
    const bool isReady = !hero.empty() && row != 0 &&
                         currentRulebook(context)->power(entry.heroId, hero[0].level) >=
                             context.tables.number("trial_mobile", row, "power_demand");
    return isReady ? "" : "This hero isn't ready for that yet";
}

// The tested hero replaces the team's hero of the same colour. The table determines the strength of the bot.
static void prepareHeroTrial(Context& context, Room& room) {
    fight::FightParticipant& participant = room.seats[0].participant;
    const FightEntry& entry = room.seats[0].entry;
    const auto colourOf = [&](int hero) { return room.rules->heroes.at(hero).colour; };
    const std::vector<OneHero> trial = teamHeroes(context, participant.userId, {entry.heroId});
    // Leaving here also skips the opponent's setup below, so its levels stay as they were.
    if (trial.empty()) return;  // a debug command can start trials without owning the hero
    // Replacing in place keeps the size and order of the team. If no hero has this colour, the
    // team stays unchanged.
    for (OneHero& hero : participant.heroes)
        if (colourOf(hero.heroId) == colourOf(entry.heroId)) hero = trial.front();

    const int row = heroTrialRow(context, entry.heroId, entry.stage);
    const auto number = [&](const std::string& column) { return context.tables.number("trial_mobile", row, column); };
    fight::FightParticipant& partner = room.seats[1].participant;
    partner.level = number("base_lv");
    // The opponent keeps its heroes and only their levels change. A hero of quality 3 gets its
    // level from the column "card3_lv".
    for (OneHero& hero : partner.heroes)
        hero.level = number("card" + std::to_string(room.rules->heroes.at(hero.heroId).quality) + "_lv");
}

// The recorded trial level guards against paying twice. If it is 3 and stage 4 is won, it rises to
// 4 and the reward is given; another call for stage 4 finds 4 and pays nothing.
static void payHeroTrialReward(Context& context, Player& player, FightOutcome& fight) {
    // The id is passed explicitly, because Room::advance can pay the players of a fight during
    // someone else's request.
    HeroBook& book = context.editBook<HeroBook>(player.id);
    if (fight.result.isWin && book.trialLevel(fight.heroId) < fight.stage) {
        book.setTrialLevel(fight.heroId, fight.stage);
        const int row = heroTrialRow(context, fight.heroId, fight.stage);
        giveReward(context, player, context.tables.number("trial_mobile", row, "reward_id"),
                   context.tables.number("trial_mobile", row, "sum"));
    }
    fight.result.fightUserInfo.heroTrialId = fight.heroId;
    // Read after the update above, so a win reports the new level and a defeat the old one.
    fight.result.fightUserInfo.heroTrialLv = book.trialLevel(fight.heroId);
}
static const RegisterFightType<EMatchType::HeroTrial> trials{{.checkEntry = &checkHeroTrialEntry,
                                                              .prepareRoom = &prepareHeroTrial,
                                                              .payReward = &payHeroTrialReward,
                                                              .isSinglePlayer = true}};

}  // namespace server
