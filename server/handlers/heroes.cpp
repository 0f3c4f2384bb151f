#include "server/handlers/heroes.h"

#include <algorithm>
#include <cstdio>

#include "server/goals.h"
#include "server/handlers/items.h"
#include "server/handlers/talents.h"

namespace server {

static constexpr int colours = 4;

std::vector<int> firstTeam(Context& context) {
    std::vector<int> team;
    const Tables::Table* heroes = context.tables.find("hero_mobile");
    for (int colour = 1; colour <= colours && heroes; ++colour)
        for (const auto& [hero, cells] : heroes->rows)
            if (context.tables.number("hero_mobile", hero, "colour") == colour &&
                context.tables.number("hero_mobile", hero, "limit_rank") <= 1) {
                team.push_back(hero);
                break;
            }
    return team;
}

void HeroBook::begin(Context& context) {
    team = firstTeam(context);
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

std::vector<OneHero> heroesOf(Context& context, const std::string& playerId, const std::vector<int>& heroes) {
    std::vector<OneHero> team;
    for (const int hero : heroes.empty() ? context.readBook<HeroBook>(playerId).team : heroes)
        if (const OneItem* owned = context.readBook<ItemBook>(playerId).find(hero))
            team.push_back({hero, owned->level});
    return team;
}

bool isAway(Context& context, const std::string& playerId, int heroId) {
    const OneItem* hero = context.readBook<ItemBook>(playerId).find(heroId);
    return hero && hero->expeditionRemainTime > context.seconds();
}

void tellHeroes(Context& context) {
    const HeroBook& book = context.book<HeroBook>();
    GC_Hero_Data_Rspd& reply = context.reply<GC_Hero_Data_Rspd>();
    reply.teamList = book.team;
    reply.trialOpening = 1;
    reply.trialList = book.trials;
}

static void sendHeroes(Context& context, const CG_Hero_Data_Rqst& request) {
    tellHeroes(context);
}
static const Handles<&sendHeroes> heroData;

static void greet(Context& context) {
    tellItems(context);
    tellHeroes(context);
}
static const AtLogin heroesGreeting{&greet};

// He fights from now on instead of the one of his colour.
static void addToTeam(Context& context, const CG_Hero_AddTeam_Rqst& request) {
    const auto colourOf = [&](int hero) { return context.tables.number("hero_mobile", hero, "colour"); };
    const int colour = colourOf(request.heroId);
    if (colour == 0 || !context.book<ItemBook>().find(request.heroId)) {
        context.refuse<GC_Hero_AddTeam_Rspd>(EServerError::Refused, "You don't have this hero yet");
        return;
    }
    if (isAway(context, context.player->id, request.heroId)) {
        context.refuse<GC_Hero_AddTeam_Rspd>(EServerError::Refused, "This hero is on an expedition");
        return;
    }
    std::vector<int>& team = context.book<HeroBook>().team;
    const auto place = std::ranges::find(team, colour, colourOf);
    if (place == team.end())
        team.push_back(request.heroId);
    else
        *place = request.heroId;
    context.reply<GC_Hero_AddTeam_Rspd>();
    tellHeroes(context);
}
static const Handles<&addToTeam> team;

static Amount runesOf(int colour) {
    static constexpr Amount runes[] = {Amount::SpriteGreen, Amount::SpriteRed, Amount::SpriteBlue,
                                       Amount::SpriteYellow};
    return runes[std::clamp(colour, 1, colours) - 1];
}

// Takes the price of the next level and gives it; the reason, in English, when that isn't possible.
static std::string_view levelUp(Context& context, int heroId) {
    OneItem* hero = kindOf(context, heroId) == E_ItemType::HERO ? context.book<ItemBook>().find(heroId) : nullptr;
    if (!hero) return "You don't have this hero yet";
    const std::string level = std::to_string(hero->level);
    int cards = 0, gold = 0, runes = 0;
    const std::string cost = context.tables.text("levelupcost_mobile", heroId, "level" + level);
    if (std::sscanf(cost.c_str(), "%d:%d:%d", &cards, &gold, &runes) != 3 || cards < 1)
        return "This hero is at the top";
    if (hero->count < cards) return "Not enough cards";
    gold -= gold * talentValue(context, context.player->id, TalentEffect::CheaperLevels) / 100;
    if (context.player->coin < gold) return "Not enough gold";
    if (!context.change(runesOf(context.tables.number("hero_mobile", heroId, "colour")), -runes))
        return "Not enough runes";
    context.change(Amount::Coin, -gold);
    hero->count -= cards;
    ++hero->level;
    const int experience = context.tables.number("levelupcost_mobile", heroId, "exp" + level);
    AtGoal::run(context, *context.player, Goal::HeroLevel, hero->level);
    AtGoal::run(context, *context.player, Goal::LevelUp, 1);
    context.change(Amount::Exp,
                   experience + talentGain(context, context.player->id, TalentEffect::Experience, experience));
    return {};
}

static void levelUpOne(Context& context, const CG_Hero_LevelUp_Rqst& request) {
    const std::string_view fault = levelUp(context, request.heroId);
    if (fault.empty())
        context.reply<GC_Hero_LevelUp_Rspd>().item = asShown(context, *context.book<ItemBook>().find(request.heroId));
    else
        context.refuse<GC_Hero_LevelUp_Rspd>(EServerError::Refused, fault);
}
static const Handles<&levelUpOne> one;

// As far as gold and runes go.
static void levelUpAll(Context& context, const CG_Hero_LevelUpList_Rqst& request) {
    std::vector<OneItem> risen;
    std::string_view fault;
    for (const int heroId : request.heroIdList) {
        const std::string_view why = levelUp(context, heroId);
        if (why.empty())
            risen.push_back(asShown(context, *context.book<ItemBook>().find(heroId)));
        else
            fault = why;
    }
    if (risen.empty() && !fault.empty())
        context.refuse<GC_Hero_LevelUpList_Rspd>(EServerError::Refused, fault);
    else
        context.reply<GC_Hero_LevelUpList_Rspd>().itemList = risen;
}
static const Handles<&levelUpAll> all;

// "hero 20002": a new one, or his next level.
static void train(Context& context, const std::string& name, int heroId, bool& known) {
    if (name != "hero" || kindOf(context, heroId) != E_ItemType::HERO) return;
    known = true;
    OneItem* hero = context.book<ItemBook>().find(heroId);
    if (!hero) return give(context, *context.player, heroId, 1);
    ++hero->level;
    tellItem(context, *context.player, *hero);
}
static const DebugCommand training{&train};

// "cards 20002": a hundred of his. "runes 50": so many of each colour.
static void stock(Context& context, const std::string& name, int number, bool& known) {
    if (name == "cards" && kindOf(context, number) == E_ItemType::HERO) {
        give(context, *context.player, number, 100);
        known = true;
    }
    for (int colour = 1; colour <= colours && name == "runes"; ++colour)
        known = context.change(runesOf(colour), number);
}
static const DebugCommand stocking{&stock};

}  // namespace server
