// Fights in which everybody has the same strength, whatever he owns: challenges, and the modes that are open for some
// days.
#include <algorithm>

#include "server/handlers/challenges.h"
#include "server/match/room.h"

namespace server {

struct EvenTerms {
    int level = 0, baseHp = 0, power = 0;
};
struct EvenParameters {
    Parameter level, baseHp, power;
};
static constexpr EvenParameters ofModes{Parameter{126}, Parameter{127}, Parameter{131}},
    ofChallenges{Parameter{61}, Parameter{62}, Parameter{66}}, ofFinals{Parameter{73}, Parameter{74}, Parameter{78}};
static EvenTerms terms(Visit& visit, const EvenParameters& of) {
    return {visit.tables.parameter(of.level), visit.tables.parameter(of.baseHp), visit.tables.parameter(of.power)};
}

static void makeEven(Room& room, const EvenTerms& terms) {
    for (Seat& seat : room.seats) {
        seat.fighter.level = terms.level;
        seat.fighter.baseHp = terms.baseHp;
        for (OneHero& hero : seat.fighter.heroes) hero.level = levelWithPower(*room.rules, hero.heroId, terms.power);
    }
    // Where strength is equal, skill makes the rival. Those of low ranks meet somebody better than in other fights,
    // those of high ranks somebody weaker, and whoever has come far meets the best.
    Seat& rival = room.seats[1];
    if (rival.isBot()) rival.botRank = 5 + rival.botRank * 2 / 5 + room.seats[0].entry.stage / 3;
}

// The heroes of a colour in an order that chance makes.
static std::vector<int> shuffledHeroes(Visit& visit, const fight::Rulebook& rules, int colour) {
    std::vector<int> heroes;
    for (const auto& [id, hero] : rules.heroes)
        if (static_cast<int>(hero.colour) == colour) heroes.push_back(id);
    std::ranges::shuffle(heroes, visit.world.chance);
    return heroes;
}

// Only those in the same challenge meet.
static std::string mayEnterChallenge(Visit& visit, Entry& entry) {
    const ChallengeBook& run = visit.look<ChallengeBook>(visit.player->id);
    entry = {.stage = run.wins, .pool = static_cast<int>(run.type)};
    return run.runs() ? "" : "This run is over";
}

static void prepareChallenge(Visit& visit, Room& room) {
    const bool isFinal = room.seats[0].entry.pool == static_cast<int>(EChallengeType::Final);
    makeEven(room, terms(visit, isFinal ? ofFinals : ofChallenges));
}

static void countChallengeFight(Visit& visit, Player& player, const FightOutcome& fight) {
    countChallenge(visit, player, fight.result.isWin);
}
static void tellChallengeFight(Visit& visit, const FightOutcome& fight) {
    tellChallenges(visit);
}

template <EMatchType Type>
static std::string mayEnterMode(Visit& visit, Entry& entry) {
    entry = {.stage = visit.look<TimedModeBook>(visit.player->id).wins};
    return runsTimedMode(visit, Type) ? "" : "This run is over";
}

static void countModeFight(Visit& visit, Player& player, const FightOutcome& fight) {
    countTimedMode(visit, player, fight.type, fight.result.isWin);
}
static void tellModeFight(Visit& visit, const FightOutcome& fight) {
    tellTimedMode(visit, fight.type);
}

// Nothing is to be won in them yet.
static std::string isClosed(Visit&, Entry&) {
    return "This mode isn't open";
}

static void prepareMode(Visit& visit, Room& room) {
    makeEven(room, terms(visit, ofModes));
}

static void prepareMirror(Visit& visit, Room& room) {
    room.seats[1].fighter.heroes = room.seats[0].fighter.heroes;
    prepareMode(visit, room);
}

static void prepareMystery(Visit& visit, Room& room) {
    for (Seat& seat : room.seats) {
        seat.fighter.heroes.clear();
        for (int colour = 1; colour <= 4; ++colour)
            seat.fighter.heroes.push_back({shuffledHeroes(visit, *room.rules, colour).at(0)});
    }
    prepareMode(visit, room);
}

static void prepareDraft(Visit& visit, Room& room) {
    prepareMode(visit, room);
    ChooseHeroData& draft = room.draft;
    draft.isChoosing = 1;
    draft.remainTimeLimit = 40;
    room.draftPower = terms(visit, ofModes).power;
    ChooseHero* const slots[] = {&draft.heroColour1, &draft.heroColour2, &draft.heroColour3, &draft.heroColour4};
    for (int colour = 1; colour <= 4; ++colour) {
        const std::vector<int> heroes = shuffledHeroes(visit, *room.rules, colour);
        const Seat& chooser = room.seats[colour % 2];
        *slots[colour - 1] = {heroes.at(0), heroes.at(1), chooser.fighter.userId, chooser.isBot() ? heroes[0] : 0};
    }
}

static const FightKind<EMatchType::Challenge> challenge{{.mayEnter = &mayEnterChallenge,
                                                         .prepare = &prepareChallenge,
                                                         .ended = &countChallengeFight,
                                                         .tell = &tellChallengeFight}};

template <EMatchType Type>
static KindOfFight timedMode(void (*prepare)(Visit&, Room&)) {
    return {.mayEnter = &mayEnterMode<Type>, .prepare = prepare, .ended = &countModeFight, .tell = &tellModeFight};
}
static const FightKind<EMatchType::Mirror> mirror{timedMode<EMatchType::Mirror>(&prepareMirror)};
static const FightKind<EMatchType::MysteryHero> mystery{timedMode<EMatchType::MysteryHero>(&prepareMystery)};
static const FightKind<EMatchType::ChooseHero> chooseHero{timedMode<EMatchType::ChooseHero>(&prepareDraft)};

static const FightKind<EMatchType::ExtraTime> extraTime{{.mayEnter = &isClosed, .prepare = &prepareMode}};
static const FightKind<EMatchType::Activity1, EMatchType::Activity10> activities{
    {.mayEnter = &isClosed, .prepare = &prepareMode}};

}  // namespace server
