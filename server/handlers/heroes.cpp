#include "server/handlers/heroes.h"

#include <algorithm>
#include <cstdio>

#include "server/goals.h"
#include "server/handlers/items.h"
#include "server/handlers/talents.h"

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
    for (const int hero : heroes.empty() ? visit.look<HeroBook>(playerId).team : heroes)
        if (const OneItem* owned = visit.look<ItemBook>(playerId).find(hero)) team.push_back({hero, owned->level});
    return team;
}

bool isAway(Visit& visit, const std::string& playerId, int heroId) {
    const OneItem* hero = visit.look<ItemBook>(playerId).find(heroId);
    return hero && hero->expeditionRemainTime > visit.seconds();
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
static const Handles<&sendHeroes> heroData;

static void greet(Visit& visit) {
    tellItems(visit);
    tellHeroes(visit);
}
static const AtLogin heroesGreeting{&greet};

// He fights from now on instead of the one of his colour.
static void addToTeam(Visit& visit, const CG_Hero_AddTeam_Rqst& request) {
    const auto colourOf = [&](int hero) { return visit.tables.number("hero_mobile", hero, "colour"); };
    const int colour = colourOf(request.heroId);
    if (colour == 0 || !visit.book<ItemBook>().find(request.heroId)) {
        visit.refuse<GC_Hero_AddTeam_Rspd>(EServerError::Refused, "You don't have this hero yet");
        return;
    }
    if (isAway(visit, visit.player->id, request.heroId)) {
        visit.refuse<GC_Hero_AddTeam_Rspd>(EServerError::Refused, "This hero is on an expedition");
        return;
    }
    std::vector<int>& team = visit.book<HeroBook>().team;
    const auto place = std::ranges::find(team, colour, colourOf);
    if (place == team.end())
        team.push_back(request.heroId);
    else
        *place = request.heroId;
    visit.answer<GC_Hero_AddTeam_Rspd>();
    tellHeroes(visit);
}
static const Handles<&addToTeam> team;

static Amount runesOf(int colour) {
    static constexpr Amount runes[] = {Amount::SpriteGreen, Amount::SpriteRed, Amount::SpriteBlue,
                                       Amount::SpriteYellow};
    return runes[std::clamp(colour, 1, colours) - 1];
}

// Takes the price of the next level and gives it; the reason, in English, when that isn't possible.
static std::string_view levelUp(Visit& visit, int heroId) {
    OneItem* hero = kindOf(visit, heroId) == E_ItemType::HERO ? visit.book<ItemBook>().find(heroId) : nullptr;
    if (!hero) return "You don't have this hero yet";
    const std::string level = std::to_string(hero->level);
    int cards = 0, gold = 0, runes = 0;
    const std::string cost = visit.tables.text("levelupcost_mobile", heroId, "level" + level);
    if (std::sscanf(cost.c_str(), "%d:%d:%d", &cards, &gold, &runes) != 3 || cards < 1)
        return "This hero is at the top";
    if (hero->count < cards) return "Not enough cards";
    gold -= gold * talentValue(visit, visit.player->id, TalentEffect::CheaperLevels) / 100;
    if (visit.player->coin < gold) return "Not enough gold";
    if (!visit.change(runesOf(visit.tables.number("hero_mobile", heroId, "colour")), -runes)) return "Not enough runes";
    visit.change(Amount::Coin, -gold);
    hero->count -= cards;
    ++hero->level;
    const int experience = visit.tables.number("levelupcost_mobile", heroId, "exp" + level);
    AtGoal::run(visit, *visit.player, Goal::HeroLevel, hero->level);
    AtGoal::run(visit, *visit.player, Goal::LevelUp, 1);
    visit.change(Amount::Exp, experience + talentGain(visit, visit.player->id, TalentEffect::Experience, experience));
    return {};
}

static void levelUpOne(Visit& visit, const CG_Hero_LevelUp_Rqst& request) {
    const std::string_view fault = levelUp(visit, request.heroId);
    if (fault.empty())
        visit.answer<GC_Hero_LevelUp_Rspd>().item = asShown(visit, *visit.book<ItemBook>().find(request.heroId));
    else
        visit.refuse<GC_Hero_LevelUp_Rspd>(EServerError::Refused, fault);
}
static const Handles<&levelUpOne> one;

// As far as gold and runes go.
static void levelUpAll(Visit& visit, const CG_Hero_LevelUpList_Rqst& request) {
    std::vector<OneItem> risen;
    std::string_view fault;
    for (const int heroId : request.heroIdList) {
        const std::string_view why = levelUp(visit, heroId);
        if (why.empty())
            risen.push_back(asShown(visit, *visit.book<ItemBook>().find(heroId)));
        else
            fault = why;
    }
    if (risen.empty() && !fault.empty())
        visit.refuse<GC_Hero_LevelUpList_Rspd>(EServerError::Refused, fault);
    else
        visit.answer<GC_Hero_LevelUpList_Rspd>().itemList = risen;
}
static const Handles<&levelUpAll> all;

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

// "cards 20002": a hundred of his. "runes 50": so many of each colour.
static void stock(Visit& visit, const std::string& name, int number, bool& known) {
    if (name == "cards" && kindOf(visit, number) == E_ItemType::HERO) {
        give(visit, *visit.player, number, 100);
        known = true;
    }
    for (int colour = 1; colour <= colours && name == "runes"; ++colour) known = visit.change(runesOf(colour), number);
}
static const DebugCommand stocking{&stock};

}  // namespace server
