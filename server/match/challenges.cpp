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
static EvenTerms terms(Context& context, const EvenParameters& of) {
    return {context.tables.parameter(of.level), context.tables.parameter(of.baseHp),
            context.tables.parameter(of.power)};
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
static std::vector<int> shuffledHeroes(Context& context, const fight::Rulebook& rules, int colour) {
    std::vector<int> heroes;
    for (const auto& [id, hero] : rules.heroes)
        if (static_cast<int>(hero.colour) == colour) heroes.push_back(id);
    std::ranges::shuffle(heroes, context.world.chance);
    return heroes;
}

// Only those in the same challenge meet.
static std::string mayEnterChallenge(Context& context, Entry& entry) {
    const ChallengeBook& run = context.readBook<ChallengeBook>(context.player->id);
    entry = {.stage = run.wins, .pool = static_cast<int>(run.type)};
    return run.runs() ? "" : "This run is over";
}

static void prepareChallenge(Context& context, Room& room) {
    const bool isFinal = room.seats[0].entry.pool == static_cast<int>(EChallengeType::Final);
    makeEven(room, terms(context, isFinal ? ofFinals : ofChallenges));
}

static void countChallengeFight(Context& context, Player& player, const FightOutcome& fight) {
    countChallenge(context, player, fight.result.isWin);
}
static void tellChallengeFight(Context& context, const FightOutcome& fight) {
    tellChallenges(context);
}

template <EMatchType Type>
static std::string mayEnterMode(Context& context, Entry& entry) {
    entry = {.stage = context.readBook<TimedModeBook>(context.player->id).wins};
    return runsTimedMode(context, Type) ? "" : "This run is over";
}

static void countModeFight(Context& context, Player& player, const FightOutcome& fight) {
    countTimedMode(context, player, fight.type, fight.result.isWin);
}
static void tellModeFight(Context& context, const FightOutcome& fight) {
    tellTimedMode(context, fight.type);
}

// Nothing is to be won in them yet.
static std::string isClosed(Context&, Entry&) {
    return "This mode isn't open";
}

static void prepareMode(Context& context, Room& room) {
    makeEven(room, terms(context, ofModes));
}

static void prepareMirror(Context& context, Room& room) {
    room.seats[1].fighter.heroes = room.seats[0].fighter.heroes;
    prepareMode(context, room);
}

static void prepareMystery(Context& context, Room& room) {
    for (Seat& seat : room.seats) {
        seat.fighter.heroes.clear();
        for (int colour = 1; colour <= 4; ++colour)
            seat.fighter.heroes.push_back({shuffledHeroes(context, *room.rules, colour).at(0)});
    }
    prepareMode(context, room);
}

static void prepareDraft(Context& context, Room& room) {
    prepareMode(context, room);
    ChooseHeroData& draft = room.draft;
    draft.isChoosing = 1;
    draft.remainTimeLimit = 40;
    room.draftPower = terms(context, ofModes).power;
    ChooseHero* const slots[] = {&draft.heroColour1, &draft.heroColour2, &draft.heroColour3, &draft.heroColour4};
    for (int colour = 1; colour <= 4; ++colour) {
        const std::vector<int> heroes = shuffledHeroes(context, *room.rules, colour);
        const Seat& chooser = room.seats[colour % 2];
        *slots[colour - 1] = {heroes.at(0), heroes.at(1), chooser.fighter.userId, chooser.isBot() ? heroes[0] : 0};
    }
}

static const FightKind<EMatchType::Challenge> challenge{{.mayEnter = &mayEnterChallenge,
                                                         .prepare = &prepareChallenge,
                                                         .ended = &countChallengeFight,
                                                         .tell = &tellChallengeFight}};

template <EMatchType Type>
static KindOfFight timedMode(void (*prepare)(Context&, Room&)) {
    return {.mayEnter = &mayEnterMode<Type>, .prepare = prepare, .ended = &countModeFight, .tell = &tellModeFight};
}
static const FightKind<EMatchType::Mirror> mirror{timedMode<EMatchType::Mirror>(&prepareMirror)};
static const FightKind<EMatchType::MysteryHero> mystery{timedMode<EMatchType::MysteryHero>(&prepareMystery)};
static const FightKind<EMatchType::ChooseHero> chooseHero{timedMode<EMatchType::ChooseHero>(&prepareDraft)};

static const FightKind<EMatchType::ExtraTime> extraTime{{.mayEnter = &isClosed, .prepare = &prepareMode}};
static const FightKind<EMatchType::Activity1, EMatchType::Activity10> activities{
    {.mayEnter = &isClosed, .prepare = &prepareMode}};

}  // namespace server
