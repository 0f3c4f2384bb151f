#include "server/handlers/heroes.h"

#include <algorithm>

#include "server/handlers/items.h"

namespace server {

static constexpr int colours = 4;

std::vector<int> firstTeam(Visit& visit) {
    std::vector<int> team;
    const Tables::Table* heroes = visit.tables.find("hero_mobile");
    for (int colour = 1; colour <= colours && heroes; ++colour)
        for (const auto& [hero, cells] : heroes->rows)
            if (visit.tables.number("hero_mobile", hero, "colour") == colour &&
                visit.tables.number("hero_mobile", hero, "limit_rank") <= 1) {
                team.push_back(hero);
                break;
            }
    return team;
}

void HeroBook::begin(Visit& visit) {
    team = firstTeam(visit);
}

int HeroBook::trialLevel(int heroId) const {
    const auto trial = std::ranges::find(trials, heroId, &HeroTrial::heroId);
    return trial == trials.end() ? 0 : trial->trialLevel;
}

void HeroBook::setTrialLevel(int heroId, int level) {
    const auto trial = std::ranges::find(trials, heroId, &HeroTrial::heroId);
    if (trial == trials.end())
        trials.push_back({heroId, level});
    else
        trial->trialLevel = level;
}

std::vector<OneHero> heroesOf(Visit& visit, const std::string& playerId, const std::vector<int>& heroes) {
    std::vector<OneHero> team;
    for (const int hero : heroes.empty() ? visit.book<HeroBook>(playerId).team : heroes)
        if (const OneItem* owned = visit.book<ItemBook>(playerId).find(hero)) team.push_back({hero, owned->level});
    return team;
}

void tellHeroes(Visit& visit) {
    const HeroBook& book = visit.book<HeroBook>();
    GC_Hero_Data_Rspd& reply = visit.answer<GC_Hero_Data_Rspd>();
    reply.teamList = book.team;
    reply.trialOpening = 1;
    reply.trialList = book.trials;
}

static void sendHeroes(Visit& visit, const CG_Hero_Data_Rqst& request) {
    tellHeroes(visit);
}
static const Handles<&sendHeroes> data;

static void greet(Visit& visit) {
    tellItems(visit);
    tellHeroes(visit);
}
static const AtLogin greeting{&greet};

// "hero 20002": a new one, or his next level.
static void train(Visit& visit, const std::string& name, int heroId, bool& known) {
    if (name != "hero" || kindOf(visit, heroId) != E_ItemType::HERO) return;
    known = true;
    OneItem* hero = visit.book<ItemBook>().find(heroId);
    if (!hero) return give(visit, *visit.player, heroId, 1);
    ++hero->level;
    tellItem(visit, *visit.player, *hero);
}
static const DebugCommand training{&train};

}  // namespace server
