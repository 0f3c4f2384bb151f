// Fights for one player alone: the training, and the trials of his heroes.
#include <algorithm>

#include "server/handlers/heroes.h"
#include "server/handlers/rewards.h"
#include "server/match/room.h"

namespace server {

static void prepareTraining(Context& context, Room& room) {
    Seat& partner = room.seats[1];
    partner.fighter.level = std::min(partner.fighter.level, room.seats[0].fighter.level);
    partner.fighter.strikePercent = 25;
    partner.nickName = context.tables.text("stringtable_mobile", 70005, "val");  // the client translates it
}
static const FightKind<EMatchType::Training> training{{.prepare = &prepareTraining, .isAlone = true}};

// The row of a hero's trial in its table; 0 when he has none.
static int trialRow(Context& context, int heroId, int stage) {
    if (const Tables::Table* trials = context.tables.find("trial_mobile"))
        for (const auto& [id, cells] : trials->rows)
            if (context.tables.number("trial_mobile", id, "hero") == heroId &&
                context.tables.number("trial_mobile", id, "stage") == stage)
                return id;
    return 0;
}

static std::string mayTry(Context& context, Entry& entry) {
    entry.stage = context.book<HeroBook>().trialLevel(entry.heroId) + 1;
    entry.heroes.clear();
    const std::vector<OneHero> hero = heroesOf(context, context.player->id, {entry.heroId});
    const int row = trialRow(context, entry.heroId, entry.stage);
    const bool isReady = !hero.empty() && row != 0 &&
                         rulebook(context)->power(entry.heroId, hero[0].level) >=
                             context.tables.number("trial_mobile", row, "power_demand");
    return isReady ? "" : "This hero isn't ready for it";
}

// The trial hero stands in for the one of his colour; the partner is as strong as the table says.
static void prepareTrial(Context& context, Room& room) {
    fight::Fighter& fighter = room.seats[0].fighter;
    const Entry& entry = room.seats[0].entry;
    const auto colourOf = [&](int hero) { return room.rules->heroes.at(hero).colour; };
    const std::vector<OneHero> trial = heroesOf(context, fighter.userId, {entry.heroId});
    if (trial.empty()) return;  // a debug command lets him in without the hero
    for (OneHero& hero : fighter.heroes)
        if (colourOf(hero.heroId) == colourOf(entry.heroId)) hero = trial.front();

    const int row = trialRow(context, entry.heroId, entry.stage);
    const auto number = [&](const std::string& column) { return context.tables.number("trial_mobile", row, column); };
    fight::Fighter& partner = room.seats[1].fighter;
    partner.level = number("base_lv");
    for (OneHero& hero : partner.heroes)
        hero.level = number("card" + std::to_string(room.rules->heroes.at(hero.heroId).quality) + "_lv");
}

static void payTrial(Context& context, Player& player, FightOutcome& fight) {
    HeroBook& book = context.book<HeroBook>(player.id);
    if (fight.result.isWin && book.trialLevel(fight.heroId) < fight.stage) {
        book.setTrialLevel(fight.heroId, fight.stage);
        const int row = trialRow(context, fight.heroId, fight.stage);
        reward(context, player, context.tables.number("trial_mobile", row, "reward_id"),
               context.tables.number("trial_mobile", row, "sum"));
    }
    fight.result.fightUserInfo.heroTrialId = fight.heroId;
    fight.result.fightUserInfo.heroTrialLv = book.trialLevel(fight.heroId);
}
static const FightKind<EMatchType::HeroTrial> trials{
    {.mayEnter = &mayTry, .prepare = &prepareTrial, .pay = &payTrial, .isAlone = true}};

}  // namespace server
