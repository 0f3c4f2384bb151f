/*
 * Opens a room for one or two searching players and settles what both sides fight with. openRoom
 * fills the seats from the searches, or the second one with a bot, then lets prepare adjust them
 * to the match type, and creates the fight last. The order matters, because the fight is built
 * from the fighters as they are at that moment. Hero lists are settled before levels, since types
 * with even terms set the level of each hero in the list. Seeds and shuffles all draw on the
 * world's one source of chance.
 */
#include <algorithm>

#include "server/handlers/heroes.h"
#include "server/match/room.h"

// Who fights with what, by the kind of match.
namespace server {

// The draft's limit is sent in seconds, while its end is reckoned in milliseconds.
static constexpr int trainingStrikePercent = 25, draftSeconds = 40;

// Climbs from level 1 to the first level that reaches `power`, and stops at the hero's highest.
// With powers of 100, 130 and 160, asking for 120 gives level 2 and asking for 500 gives level 3.
// An unknown hero gets level 1.
int levelWithPower(const fight::Rulebook& rules, int heroId, int power) {
    const auto hero = rules.heroes.find(heroId);
    const int highest = hero == rules.heroes.end() ? 1 : static_cast<int>(hero->second.power_add.size());
    int level = 1;
    while (level < highest && rules.power(heroId, level) < power) ++level;
    return level;
}

// In some kinds everybody has the same strength, whatever he owns.
struct EvenTerms {
    // A power of 0 means that the type has no even terms: prepare then leaves the fighters' own
    // strength.
    int level = 0, baseHp = 0, power = 0;
};
static EvenTerms evenTerms(Visit& visit, EMatchType type) {
    // The arguments are the numbers of table parameters, not the values themselves.
    const auto read = [&](int level, int baseHp, int power) -> EvenTerms {
        return {visit.tables.parameter(level), visit.tables.parameter(baseHp), visit.tables.parameter(power)};
    };
    if (type == EMatchType::Challenge) return read(61, 62, 66);
    // This relies on the order of EMatchType: a type added between Mirror and ExtraTime, or after
    // Activity1, gets these terms by itself.
    const bool isTimed = (type >= EMatchType::Mirror && type <= EMatchType::ExtraTime) || type >= EMatchType::Activity1;
    return isTimed ? read(126, 127, 131) : EvenTerms();
}

// Keeps the choice of heroes and changes only their levels, so it must run after the last change
// to the list.
static void makeEven(const fight::Rulebook& rules, const EvenTerms& terms, fight::Fighter& fighter) {
    fighter.level = terms.level;
    fighter.baseHp = terms.baseHp;
    for (OneHero& hero : fighter.heroes) hero.level = levelWithPower(rules, hero.heroId, terms.power);
}

// The heroes of a colour in an order that chance makes.
static std::vector<int> shuffledHeroes(Visit& visit, const fight::Rulebook& rules, int colour) {
    // The list is empty if the colour has no heroes. Callers read it with at(), which throws if
    // there are too few.
    std::vector<int> heroes;
    for (const auto& [id, hero] : rules.heroes)
        if (static_cast<int>(hero.colour) == colour) heroes.push_back(id);
    std::ranges::shuffle(heroes, visit.world.chance);
    return heroes;
}

static Seat seatFor(Visit& visit, const Search& search) {
    const Player& player = *visit.find(search.playerId);
    Seat seat;
    seat.fighter.userId = player.id;
    seat.fighter.level = player.level;
    seat.fighter.heroes = heroesOf(visit, player.id, search.heroes);
    seat.nickName = player.nickName;
    seat.head = player.head;
    seat.headFrame = player.headFrame;
    seat.cup = player.cup;
    seat.seenAt = visit.now;
    return seat;
}

static Seat botFor(Visit& visit, const fight::Rulebook& rules, const Player& rival) {
    // One random number makes both the bot and its id: 12345 gives the id "212345".
    const uint64_t seed = visit.world.chance();
    const fight::BotPlayer bot = fight::botPlayer(rules, rival.rank, seed);
    Seat seat;
    seat.fighter = bot.fighter;
    seat.fighter.userId = "2" + std::to_string(seed);
    seat.nickName = bot.name;
    seat.head = bot.head;
    seat.headFrame = bot.headFrame;
    seat.cup = bot.cup;
    seat.botRank = rival.rank;
    return seat;
}

static void prepareTraining(Visit& visit, Room& room) {
    Seat& partner = room.seats[1];
    partner.fighter.strikePercent = trainingStrikePercent;
    partner.nickName = visit.tables.text("stringtable_mobile", 70005, "val");  // the client translates it
}

// The trial hero stands in for the one of his colour; the partner is as strong as the table says.
static void prepareTrial(Visit& visit, Room& room) {
    fight::Fighter& fighter = room.seats[0].fighter;
    const auto colourOf = [&](int hero) { return room.rules->heroes.at(hero).colour; };
    const std::vector<OneHero> trial = heroesOf(visit, fighter.userId, {room.trialHero});
    // Each hero of the trial hero's colour is replaced. If the line-up has none of that colour, it
    // stays as it was.
    for (OneHero& hero : fighter.heroes)
        if (colourOf(hero.heroId) == colourOf(room.trialHero)) hero = trial.front();

    const int row = trialRow(visit, room.trialHero, room.trialStage);
    const auto number = [&](const std::string& column) { return visit.tables.number("trial_mobile", row, column); };
    fight::Fighter& partner = room.seats[1].fighter;
    partner.level = number("base_lv");
    // The column depends on the hero's quality: quality 3 reads "card3_lv".
    for (OneHero& hero : partner.heroes)
        hero.level = number("card" + std::to_string(room.rules->heroes.at(hero.heroId).quality) + "_lv");
}

static void prepareDraft(Visit& visit, Room& room, int power) {
    ChooseHeroData& draft = room.draft;
    draft.isChoosing = 1;
    draft.remainTimeLimit = draftSeconds;
    room.draftEnds = visit.now + draftSeconds * 1000;
    // endDraft needs the power later, to give the drafted heroes their levels.
    room.draftPower = power;
    ChooseHero* const slots[] = {&draft.heroColour1, &draft.heroColour2, &draft.heroColour3, &draft.heroColour4};
    for (int colour = 1; colour <= 4; ++colour) {
        const std::vector<int> heroes = shuffledHeroes(visit, *room.rules, colour);
        // Seat 1 chooses for colours 1 and 3, seat 0 for 2 and 4. A bot's choice is filled in at
        // once with the first hero, while 0 means that a player still has to choose. Against a bot
        // in seat 1, the draft therefore ends after two choices.
        const Seat& chooser = room.seats[colour % 2];
        *slots[colour - 1] = {heroes.at(0), heroes.at(1), chooser.fighter.userId, chooser.isBot() ? heroes[0] : 0};
    }
}

static void prepare(Visit& visit, Room& room) {
    const fight::Rulebook& rules = *room.rules;
    fight::Fighter& first = room.seats[0].fighter;
    fight::Fighter& second = room.seats[1].fighter;
    if (room.type == EMatchType::Training) prepareTraining(visit, room);
    if (room.type == EMatchType::HeroTrial) prepareTrial(visit, room);
    if (room.type == EMatchType::Mirror) second.heroes = first.heroes;
    if (room.type == EMatchType::MysteryHero)
        for (fight::Fighter* fighter : {&first, &second}) {
            // Each fighter gets a shuffle of their own, so both can end up with the same hero.
            fighter->heroes.clear();
            for (int colour = 1; colour <= 4; ++colour)
                fighter->heroes.push_back({shuffledHeroes(visit, rules, colour).at(0)});
        }
    const EvenTerms terms = evenTerms(visit, room.type);
    if (terms.power > 0)
        for (fight::Fighter* fighter : {&first, &second}) makeEven(rules, terms, *fighter);
    if (room.type == EMatchType::ChooseHero) prepareDraft(visit, room, terms.power);
    // Comes after makeEven, which would otherwise overwrite a level or base hp set here. Bots are
    // left out.
    for (Seat& seat : room.seats)
        if (!seat.isBot()) FighterPart::run(visit, room, seat.fighter);
}

Room& openRoom(Visit& visit, Search& first, Search* second) {
    Rooms& all = roomsOf(visit);
    // The list holds pointers, so the returned reference stays valid when more rooms are added,
    // until closeRoom erases this one.
    Room& room = *all.rooms.emplace_back(std::make_unique<Room>());
    // The counter tells apart rooms that open in the same millisecond.
    room.key = "fight-" + std::to_string(visit.now) + "-" + std::to_string(++all.lastKey);
    room.type = first.type;
    room.rules = rulebook(visit);
    room.turnSeconds = visit.tables.parameter(50007);
    room.trialHero = first.heroId;
    // The trial is for the stage after the one reached: level 0 leads to stage 1. prepareTrial
    // needs it to find its row.
    if (room.trialHero) room.trialStage = visit.book<HeroBook>(first.playerId).trialLevel(room.trialHero) + 1;
    room.seats[0] = seatFor(visit, first);
    room.seats[1] = second ? seatFor(visit, *second) : botFor(visit, *room.rules, *visit.find(first.playerId));
    prepare(visit, room);

    const uint64_t seed = visit.world.chance();
    room.fight = std::make_unique<fight::Fight>(
        room.rules, fight::Setup{seed, room.type, {room.seats[0].fighter, room.seats[1].fighter}});
    room.batchAt = visit.now;
    first.roomKey = room.key;
    if (second) second->roomKey = room.key;
    return room;
}

}  // namespace server
