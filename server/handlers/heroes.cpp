/*
 * Manages which heroes a player fights with and raises hero levels for cards, gold and runes.
 * HeroBook holds just the team's ids and the trial levels, while levels and cards are in ItemBook,
 * so most steps here look up both. The single and the list request share tryLevelUp(), which
 * either takes the whole price or changes nothing. Changes to the team are sent by
 * pushTeamAndTrials(), which also runs at login after the inventory.
 */
#include "server/handlers/heroes.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "server/goals.h"
#include "server/handlers/items.h"
#include "server/handlers/talents.h"

namespace server {

// Colours are numbered from 1 to this number, in the order of the runes in runeKindOfColour().
static constexpr int colourCount = 4;

std::vector<int> starterTeam(Context& context) {
    std::vector<int> team;
    // Takes the first suitable row of each colour, so the order of the table's rows decides. The
    // break leaves just the inner loop. A colour without a hero of limit_rank 1 or less is left
    // out, which makes the team shorter.
    for (int colour = 1; colour <= colourCount; ++colour)
        for (const auto& [hero, cells] : context.tables.rows("hero_mobile"))
            if (context.tables.number("hero_mobile", hero, "colour") == colour &&
                context.tables.number("hero_mobile", hero, "limit_rank") <= 1) {
                team.push_back(hero);
                break;
            }
    return team;
}

void HeroBook::initialize(Context& context) {
    // ItemBook::initialize() uses the same function, so a new player owns the heroes of this team.
    team = starterTeam(context);
}

int HeroBook::trialLevel(int heroId) const {
    const auto trial = std::ranges::find(trials, heroId, &HeroTrial::heroId);
    // 0 stands for a hero without a recorded trial.
    return trial == trials.end() ? 0 : trial->trialLevel;
}

void HeroBook::setTrialLevel(int heroId, int level) {
    // Replaces an existing entry, even by a lower level, so that a hero has one entry at most and
    // trialLevel() finds the current one.
    const auto trial = std::ranges::find(trials, heroId, &HeroTrial::heroId);
    if (trial == trials.end())
        trials.push_back({heroId, level});
    else
        trial->trialLevel = level;
}

std::vector<OneHero> teamHeroes(Context& context, const std::string& playerId, const std::vector<int>& heroes) {
    std::vector<OneHero> team;
    // An empty list means the saved team. Heroes that the player doesn't own are dropped silently,
    // so the result can be shorter than the list.
    for (const int hero : heroes.empty() ? context.readBook<HeroBook>(playerId).team : heroes)
        if (const OneItem* owned = context.readBook<ItemBook>(playerId).find(hero))
            team.push_back({hero, owned->level});
    return team;
}

bool isOnExpedition(Context& context, const std::string& playerId, int heroId) {
    const OneItem* hero = context.readBook<ItemBook>(playerId).find(heroId);
    // The book stores the end of the expedition as Unix seconds, despite the field's name. A hero
    // is back in the very second of the end, and a hero that isn't owned counts as not away.
    return hero && hero->expeditionRemainTime > context.seconds();
}

void pushTeamAndTrials(Context& context) {
    const HeroBook& book = context.editBook<HeroBook>();
    GC_Hero_Data_Rspd& reply = context.reply<GC_Hero_Data_Rspd>();
    reply.teamList = book.team;
    reply.trialOpening = 1;
    reply.trialList = book.trials;
}

static void sendTeamAndTrials(Context& context, const CG_Hero_Data_Rqst& request) {
    pushTeamAndTrials(context);
}
static const RegisterHandler<&sendTeamAndTrials> sendTeamAndTrialsHandler;

static void pushInventoryAndTeam(Context& context) {
    // The inventory goes first, because the client looks up the team's heroes in it.
    pushInventory(context);
    pushTeamAndTrials(context);
}
static const AtLogin pushInventoryAndTeamHook{&pushInventoryAndTeam};

// The hero takes the place of the team's hero of the same colour.
static void addHeroToTeam(Context& context, const CG_Hero_AddTeam_Rqst& request) {
    const auto colourOf = [&](int hero) { return context.tables.number("hero_mobile", hero, "colour"); };
    const int colour = colourOf(request.heroId);
    // Owning the item isn't enough, since ItemBook also holds avatars and tickets. An id whose
    // colour reads as 0 can't enter the team.
    if (colour == 0 || !context.editBook<ItemBook>().find(request.heroId))
        return context.refuse<GC_Hero_AddTeam_Rspd>(EServerError::Refused, "You don't have this hero yet");
    if (isOnExpedition(context, context.player->id, request.heroId))
        return context.refuse<GC_Hero_AddTeam_Rspd>(EServerError::Refused, "This hero is on an expedition");
    std::vector<int>& team = context.editBook<HeroBook>().team;
    // Compares the colour of each team member with the new one. Overwriting the match keeps the
    // order of the team: in a full team, a new red hero changes just the second place, after
    // green.
    const auto sameColour = std::ranges::find(team, colour, colourOf);
    if (sameColour == team.end())
        team.push_back(request.heroId);
    else
        *sameColour = request.heroId;
    context.reply<GC_Hero_AddTeam_Rspd>();
    pushTeamAndTrials(context);
}
static const RegisterHandler<&addHeroToTeam> addHeroToTeamHandler;

static Amount runeKindOfColour(int colour) {
    static constexpr Amount runes[] = {Amount::SpriteGreen, Amount::SpriteRed, Amount::SpriteBlue,
                                       Amount::SpriteYellow};
    // Colour 1 is green, 2 red, 3 blue and 4 yellow. The clamp keeps the index inside the array: 0
    // gives green, and 9 gives yellow.
    return runes[std::clamp(colour, 1, colourCount) - 1];
}

bool canLevelUp(Context& context, const std::string& playerId, int heroId) {
    // Looks just at whether a next level has a price, not at whether the player can pay it. A hero
    // that isn't owned is treated as level 1.
    const OneItem* hero = context.readBook<ItemBook>(playerId).find(heroId);
    const std::string level = std::to_string(hero ? hero->level : 1);
    // The cell begins with the number of cards, such as "2:20:0". At the highest level, it is "0".
    return std::atoi(context.tables.text("levelupcost_mobile", heroId, "level" + level).c_str()) > 0;
}

// Levels up a hero and takes the price. Returns an empty text, or the reason why it isn't possible.
static std::string_view tryLevelUp(Context& context, int heroId) {
    // The type is checked first, so that the id of an avatar or ticket is refused like a missing
    // hero.
    OneItem* hero =
        itemTypeOf(context, heroId) == E_ItemType::HERO ? context.editBook<ItemBook>().find(heroId) : nullptr;
    if (!hero) return "You don't have this hero yet";
    const std::string level = std::to_string(hero->level);
    int cards = 0, gold = 0, runes = 0;
    const std::string cost = context.tables.text("levelupcost_mobile", heroId, "level" + level);
    // "2:20:0" means 2 cards, 20 gold and no runes. A cell of "0" fills one number instead of
    // three, which marks the highest level.
    if (std::sscanf(cost.c_str(), "%d:%d:%d", &cards, &gold, &runes) != 3 || cards < 1)
        return "This hero is at the highest level";
    if (hero->count < cards) return "Not enough cards";
    // The discount comes before the check, so the player needs just the reduced price: with a
    // bonus of 2 on 20 gold, 18 are enough.
    gold -= talentBonus(context, context.player->id, TalentEffect::CheaperLevels, gold);
    if (context.player->coin < gold) return "Not enough gold";
    // Taking the runes is the last step that can refuse. Cards and gold are checked before it but
    // taken after it, so a refusal leaves the player's belongings unchanged.
    if (!context.change(runeKindOfColour(context.tables.number("hero_mobile", heroId, "colour")), -runes))
        return "Not enough runes";
    context.change(Amount::Coin, -gold);
    hero->count -= cards;
    ++hero->level;
    // `level` is still the text of the old level: a step from 3 to 4 reads "exp3".
    const int experience = context.tables.number("levelupcost_mobile", heroId, "exp" + level);
    // `hero` isn't used after this call. If a hook gives the player a new item, the vector in
    // ItemBook can grow and leave the pointer dangling.
    AtGoalProgress::run(context, *context.player, Goal::HeroLevel, hero->level);
    AtGoalProgress::run(context, *context.player, Goal::LevelUp, 1);
    context.change(Amount::Exp,
                   experience + talentBonus(context, context.player->id, TalentEffect::Experience, experience));
    // The level is already raised here, so this asks whether a further step exists.
    if (!canLevelUp(context, context.player->id, heroId)) AtHighestHeroLevel::run(context, *context.player);
    // The reasons above are string literals, so the returned view outlives this function. A view
    // of a local string would not.
    return {};
}

static void levelUpHero(Context& context, const CG_Hero_LevelUp_Rqst& request) {
    const std::string_view refusal = tryLevelUp(context, request.heroId);
    if (refusal.empty())
        context.reply<GC_Hero_LevelUp_Rspd>().item =
            itemForClient(context, *context.editBook<ItemBook>().find(request.heroId));
    else
        context.refuse<GC_Hero_LevelUp_Rspd>(EServerError::Refused, refusal);
}
static const RegisterHandler<&levelUpHero> levelUpHeroHandler;

// Levels up all of these heroes that the player can afford. Refuses the request only if there is none.
static void levelUpHeroes(Context& context, const CG_Hero_LevelUpList_Rqst& request) {
    std::vector<OneItem> levelledUp;
    std::string_view lastRefusal;
    // The heroes are paid for in the order of the list, so earlier ones can use up the gold or
    // runes for later ones. An id that occurs twice can rise by two levels and is then listed
    // twice.
    for (const int heroId : request.heroIdList) {
        const std::string_view refusal = tryLevelUp(context, heroId);
        if (refusal.empty())
            levelledUp.push_back(itemForClient(context, *context.editBook<ItemBook>().find(heroId)));
        else
            lastRefusal = refusal;
    }
    // An empty request has no refusal either and gets an empty list as its reply.
    if (levelledUp.empty() && !lastRefusal.empty())
        context.refuse<GC_Hero_LevelUpList_Rspd>(EServerError::Refused, lastRefusal);
    else
        context.reply<GC_Hero_LevelUpList_Rspd>().itemList = levelledUp;
}
static const RegisterHandler<&levelUpHeroes> levelUpHeroesHandler;

// The debug command "hero 20002" gives the player this hero, or a level if they own it.
static void runHeroCommand(Context& context, const std::string& name, int heroId, bool& isHandled) {
    if (name != "hero" || itemTypeOf(context, heroId) != E_ItemType::HERO) return;
    isHandled = true;
    OneItem* hero = context.editBook<ItemBook>().find(heroId);
    // giveItem() adds the hero at level 1 and informs the client itself. The level change below
    // needs its own pushItem().
    if (!hero) return giveItem(context, *context.player, heroId, 1);
    ++hero->level;
    pushItem(context, *context.player, *hero);
    if (!canLevelUp(context, context.player->id, heroId)) AtHighestHeroLevel::run(context, *context.player);
}
static const DebugCommand runHeroCommandHook{&runHeroCommand};

// The debug command "cards 20002" gives 100 cards of this hero, "runes 50" gives 50 runes of each colour.
static void runCardsCommand(Context& context, const std::string& name, int number, bool& isHandled) {
    if (name == "cards" && itemTypeOf(context, number) == E_ItemType::HERO) {
        giveItem(context, *context.player, number, 100);
        isHandled = true;
    }
    // The name is part of the loop's condition, so that other commands leave isHandled as it is.
    for (int colour = 1; colour <= colourCount && name == "runes"; ++colour)
        isHandled = context.change(runeKindOfColour(colour), number);
}
static const DebugCommand runCardsCommandHook{&runCardsCommand};

}  // namespace server
