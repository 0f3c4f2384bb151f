// Fights in which both players are equally strong: challenges, and timed modes, which are open for some days.
#include <algorithm>

#include "server/handlers/challenges.h"
#include "server/match/room.h"

namespace server {

// What both sides of a fight are set to. `equalizeParticipants` turns `power` into a level for
// each hero.
struct ParticipantStrength {
    int level = 0, baseHp = 0, power = 0;
};
struct StrengthParameters {
    Parameter level, baseHp, power;
};
// These refer to entries in the table of parameters and aren't the strengths themselves.
// `readStrength` looks them up whenever a room is prepared.
static constexpr StrengthParameters modeStrength{Parameter{126}, Parameter{127}, Parameter{131}},
    challengeStrength{Parameter{61}, Parameter{62}, Parameter{66}},
    finalStrength{Parameter{73}, Parameter{74}, Parameter{78}};
static ParticipantStrength readStrength(Context& context, const StrengthParameters& parameters) {
    return {context.tables.parameter(parameters.level), context.tables.parameter(parameters.baseHp),
            context.tables.parameter(parameters.power)};
}

// Sets the levels only of heroes that are already in the seats, so a mode that replaces the heroes
// must do so first. Each hero gets its own level for the same power.
static void equalizeParticipants(Room& room, const ParticipantStrength& strength) {
    room.ignoresTalents = true;
    for (Seat& seat : room.seats) {
        seat.participant.level = strength.level;
        seat.participant.baseHp = strength.baseHp;
        for (OneHero& hero : seat.participant.heroes)
            hero.level = levelForPower(*room.rules, hero.heroId, strength.power);
    }
    // Because both are equally strong, only the bot's skill makes a difference. It depends less on the player's rank
    // than in other fights, and rises with the player's wins in this run.
    Seat& rival = room.seats[1];
    // Integer division drops fractions. A bot made for a player of rank 20 who has 7 wins gets 5 +
    // 40 / 5 + 7 / 3 = 5 + 8 + 2 = 15. Without wins, it would get 13.
    if (rival.isBot()) rival.botRank = 5 + rival.botRank * 2 / 5 + room.seats[0].entry.stage / 3;
}

// Returns all heroes of a colour in random order.
static std::vector<int> shuffledHeroes(Context& context, const fight::Rulebook& rules, int colour) {
    std::vector<int> heroes;
    for (const auto& [id, hero] : rules.heroes)
        if (static_cast<int>(hero.colour) == colour) heroes.push_back(id);
    std::ranges::shuffle(heroes, context.serverState.random);
    return heroes;
}

// Players meet only if they are in the same type of challenge.
static std::string checkChallengeEntry(Context& context, FightEntry& entry) {
    // The result is the reason for a refusal, or empty if the player may enter. The wins travel
    // along as `stage`, from which `equalizeParticipants` computes a bot's skill, and the type of
    // challenge as `pool`.
    const ChallengeBook& run = context.readBook<ChallengeBook>(context.player->id);
    entry = {.stage = run.wins, .pool = static_cast<int>(run.type)};
    return run.isRunning() ? "" : "This run is over";
}

static void prepareChallengeFight(Context& context, Room& room) {
    // `createBotSeat` fills in only the stage of an entry, so the pool must be read from seat 0.
    const bool isFinal = room.seats[0].entry.pool == static_cast<int>(EChallengeType::Final);
    equalizeParticipants(room, readStrength(context, isFinal ? finalStrength : challengeStrength));
}

static void countChallengeFight(Context& context, Player& player, const FightOutcome& fight) {
    countChallengeResult(context, player, fight.result.isWin);
}
static void pushChallengesAfterFight(Context& context, const FightOutcome& fight) {
    pushChallenges(context);
}

// The callback's parameters don't include the type, so each mode gets its own instance. `pool`
// keeps its default here.
template <EMatchType Type>
static std::string checkTimedModeEntry(Context& context, FightEntry& entry) {
    entry = {.stage = context.readBook<TimedModeBook>(context.player->id).wins};
    return canFightInTimedMode(context, Type) ? "" : "This run is over";
}

// One function serves several timed modes, because the outcome carries the type of the fight.
static void countTimedModeFight(Context& context, Player& player, const FightOutcome& fight) {
    countTimedModeResult(context, player, fight.type, fight.result.isWin);
}
static void pushTimedModeAfterFight(Context& context, const FightOutcome& fight) {
    pushTimedMode(context, fight.type);
}

// For modes that can't be played yet.
static std::string refuseEntry(Context&, FightEntry&) {
    return "This mode isn't open";
}

static void prepareTimedModeFight(Context& context, Room& room) {
    equalizeParticipants(room, readStrength(context, modeStrength));
}

static void prepareMirrorFight(Context& context, Room& room) {
    room.seats[1].participant.heroes = room.seats[0].participant.heroes;
    prepareTimedModeFight(context, room);
}

// Gives both players random heroes. No hero fights on both sides.
static void prepareMysteryHeroFight(Context& context, Room& room) {
    for (Seat& seat : room.seats) seat.participant.heroes.clear();
    for (int colour = 1; colour <= 4; ++colour) {
        const std::vector<int> heroes = shuffledHeroes(context, *room.rules, colour);
        // Both sides draw from the same shuffled list: seat 0 gets its first hero, seat 1 its
        // second. The rules need at least two heroes of each colour, or `at` throws. The new
        // heroes get their levels only in `prepareTimedModeFight`, so that call must come last.
        for (size_t seat : {0, 1}) room.seats[seat].participant.heroes.push_back({heroes.at(seat)});
    }
    prepareTimedModeFight(context, room);
}

static void prepareDraftFight(Context& context, Room& room) {
    prepareTimedModeFight(context, room);
    ChooseHeroData& draft = room.draft;
    draft.isChoosing = 1;
    draft.remainTimeLimit = 40;
    // The heroes on offer aren't in the seats when `prepareTimedModeFight` sets the levels, so the
    // room also keeps the power.
    room.draftPower = readStrength(context, modeStrength).power;
    ChooseHero* const slots[] = {&draft.heroColour1, &draft.heroColour2, &draft.heroColour3, &draft.heroColour4};
    for (int colour = 1; colour <= 4; ++colour) {
        const std::vector<int> heroes = shuffledHeroes(context, *room.rules, colour);
        // Seat 1 chooses for colours 1 and 3, seat 0 for colours 2 and 4. A bot's choice is fixed
        // here as the first hero, which is random because of the shuffle. For a real player, the
        // last field starts at 0.
        const Seat& chooser = room.seats[colour % 2];
        *slots[colour - 1] = {heroes.at(0), heroes.at(1), chooser.participant.userId, chooser.isBot() ? heroes[0] : 0};
    }
}

// Constructing this static object registers the callbacks, so no other code has to name this type
// of fight.
static const RegisterFightType<EMatchType::Challenge> challenge{{.checkEntry = &checkChallengeEntry,
                                                                 .prepareRoom = &prepareChallengeFight,
                                                                 .onEnd = &countChallengeFight,
                                                                 .onResultRequest = &pushChallengesAfterFight}};

// These modes differ only in their type and in how they prepare the room.
template <EMatchType Type>
static FightType timedModeFightType(void (*prepare)(Context&, Room&)) {
    return {.checkEntry = &checkTimedModeEntry<Type>,
            .prepareRoom = prepare,
            .onEnd = &countTimedModeFight,
            .onResultRequest = &pushTimedModeAfterFight};
}
static const RegisterFightType<EMatchType::Mirror> mirror{timedModeFightType<EMatchType::Mirror>(&prepareMirrorFight)};
static const RegisterFightType<EMatchType::MysteryHero> mystery{
    timedModeFightType<EMatchType::MysteryHero>(&prepareMysteryHeroFight)};
static const RegisterFightType<EMatchType::ChooseHero> chooseHero{
    timedModeFightType<EMatchType::ChooseHero>(&prepareDraftFight)};

// Since `refuseEntry` turns every player away, there is no result to count, and the callbacks for
// results are left out.
static const RegisterFightType<EMatchType::ExtraTime> extraTime{
    {.checkEntry = &refuseEntry, .prepareRoom = &prepareTimedModeFight}};
static const RegisterFightType<EMatchType::Activity1, EMatchType::Activity10> activities{
    {.checkEntry = &refuseEntry, .prepareRoom = &prepareTimedModeFight}};

}  // namespace server
