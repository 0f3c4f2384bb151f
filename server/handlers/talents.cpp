/*
 * Lets players spend points on talents and tells other features what the learnt talents bring.
 * TalentBook stores only levels and the number of resets; free points are worked out from the
 * player's level and the table whenever they are needed. Learning and resetting follow the same
 * order: check, note the old rune limit, change the book, announce the new limit, reply, and run
 * AtTalentsChanged. Fights get the levels through a hook, and other code asks for sums of effects.
 */
#include "server/handlers/talents.h"

#include <algorithm>
#include <sstream>

#include "common/messages/heroes.h"
#include "server/handlers/player_data.h"
#include "server/match/room.h"

namespace server {

static constexpr Parameter talentPointsPerLevel{50319}, talentResetPrice{50320};

namespace {
// A talent enters `learnt` with its first level, so a missing entry means level 0.
struct TalentBook {
    std::vector<OneTalent> learnt;
    int resets = 0;
    FIELDS(TalentBook, learnt, resets)

    int talentLevel(int talentId) const {
        const auto talent = std::ranges::find(learnt, talentId, &OneTalent::talentId);
        return talent == learnt.end() ? 0 : talent->level;
    }
};
}  // namespace

static constexpr const char* talentTable = "talent_mobile";

// Points spent on a talent come back only with a reset.
static int unusedTalentPoints(Context& context) {
    // At level 10 with 1 point per level, a talent at level 3 that costs 2 per level leaves 10 - 3
    // * 2 = 4 points.
    int points = context.player->level * context.tables.parameter(talentPointsPerLevel);
    for (const OneTalent& talent : context.editBook<TalentBook>().learnt)
        points -= talent.level * context.tables.number(talentTable, talent.talentId, "condition2");
    return points;
}

static void sendTalents(Context& context, const CG_Talent_Data_Rqst&) {
    const TalentBook& book = context.editBook<TalentBook>();
    GC_Talent_Data_Rspd& reply = context.reply<GC_Talent_Data_Rspd>();
    reply.talentPoint = unusedTalentPoints(context);
    // This must agree with the condition in resetTalents, which asks for gems once there has been
    // a reset.
    reply.canFreeReset = book.resets == 0;
    reply.talentList = book.learnt;
    reply.resetCostGem = context.tables.parameter(talentResetPrice);
}
static const RegisterHandler<&sendTalents> sendTalentsHandler;

// Talents change prices and times in many windows, so the client needs them from the beginning.
static void sendTalentsAtLogin(Context& context) {
    sendTalents(context, {});
}
static const AtLogin sendTalentsAtLoginHook{&sendTalentsAtLogin, 1};

static void learnTalent(Context& context, const CG_Talent_LevelUp_Rqst& request) {
    using Reply = GC_Talent_LevelUp_Rspd;
    TalentBook& book = context.editBook<TalentBook>();
    const int id = request.talentId, level = book.talentLevel(id);
    const auto number = [&](const char* column) { return context.tables.number(talentTable, id, column); };
    const auto refuse = [&](const char* why) { context.refuse<Reply>(EServerError::Refused, why); };
    if (level >= number("maxlevel")) return refuse("This talent is fully learnt");
    // "condition" is the id of another talent, or 0 for none. One level of that talent is enough.
    if (const int requiredTalent = number("condition"); requiredTalent != 0 && book.talentLevel(requiredTalent) == 0)
        return refuse("Learn the talent below it first");
    // "condition2" is the price of one level and doesn't rise with the level. unusedTalentPoints
    // subtracts the same number for each level learnt.
    if (unusedTalentPoints(context) < number("condition2")) return refuse("Not enough talent points");
    // The entry must exist before the search below, whose result is used without a check.
    if (level == 0) book.learnt.push_back({id});
    const auto talent = std::ranges::find(book.learnt, id, &OneTalent::talentId);
    // The new level may raise the rune limit, so the old limit must be read before the change.
    const int oldRuneLimit = runeLimit(context, *context.player);
    ++talent->level;
    pushRuneLimitChange(context, *context.player, oldRuneLimit);
    Reply& reply = context.reply<Reply>();
    reply.talent = *talent;
    reply.talentPoint = unusedTalentPoints(context);
    AtTalentsChanged::run(context, *context.player);
}
static const RegisterHandler<&learnTalent> learnTalentHandler;

// Only the first reset is free.
static void resetTalents(Context& context, const CG_Talent_Reset_Rqst& request) {
    using Reply = GC_Talent_Reset_Rspd;
    TalentBook& book = context.editBook<TalentBook>();
    if (book.learnt.empty()) return context.refuse<Reply>(EServerError::Refused, "There is nothing to reset");
    // The consent is checked before the payment, so a request without it costs no gems. A first
    // reset skips both checks.
    if (book.resets > 0 &&
        (request.useGem != 1 || !context.change(Amount::Gem, -context.tables.parameter(talentResetPrice))))
        return context.refuse<Reply>(EServerError::TooPoor, "Not enough gems");
    const int oldRuneLimit = runeLimit(context, *context.player);
    ++book.resets;
    // This gives back all points, since only entries in `learnt` reduce them.
    book.learnt.clear();
    pushRuneLimitChange(context, *context.player, oldRuneLimit);
    context.reply<Reply>().talentPoint = unusedTalentPoints(context);
    sendTalents(context, {});  // the next reset has a price
    AtTalentsChanged::run(context, *context.player);
}
static const RegisterHandler<&resetTalents> resetTalentsHandler;

int totalTalentEffect(Context& context, const std::string& playerId, TalentEffect effect) {
    int sum = 0;
    for (const OneTalent& talent : context.readBook<TalentBook>(playerId).learnt) {
        if (context.tables.number(talentTable, talent.talentId, "effect") != static_cast<int>(effect)) continue;
        // The column holds one total per level, separated by colons, and not the gain of each
        // step. With "5:8:12", level 2 reads "5", then "8", and adds 8. If the level goes beyond
        // the list, as level 3 does with "5:8", the last value read stays in use. An empty text
        // adds 0.
        std::istringstream values(context.tables.text(talentTable, talent.talentId, "effect_value"));
        std::string value;
        for (int level = 0; level < talent.level && std::getline(values, value, ':');) ++level;
        sum += std::atoi(value.c_str());
    }
    return sum;
}

int talentBonus(Context& context, const std::string& playerId, TalentEffect effect, int amount) {
    // Adding 99 before the division rounds up: 5 percent of 50 is (250 + 99) / 100 = 3. Without
    // any talents the result is 0. This rounding holds for amounts and sums that aren't negative.
    return (amount * totalTalentEffect(context, playerId, effect) + 99) / 100;
}

static void addTalentsToParticipant(Context& context, const Room& room, fight::FightParticipant& participant) {
    // Such rooms leave the participant's talents as they are.
    if (room.ignoresTalents) return;
    for (const OneTalent& talent : context.readBook<TalentBook>(participant.userId).learnt)
        participant.talents[talent.talentId] = talent.level;
}
static const AdjustParticipant addTalentsToParticipantHook{&addTalentsToParticipant};

}  // namespace server
