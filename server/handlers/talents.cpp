#include "server/handlers/talents.h"

#include <algorithm>
#include <sstream>

#include "common/messages/heroes.h"
#include "server/handlers/player_data.h"
#include "server/match/room.h"

namespace server {

static constexpr Parameter pointsForALevel{50319}, priceOfReset{50320};

namespace {
struct TalentBook {
    std::vector<OneTalent> learnt;
    int resets = 0;
    FIELDS(TalentBook, learnt, resets)

    int levelOf(int talentId) const {
        const auto talent = std::ranges::find(learnt, talentId, &OneTalent::talentId);
        return talent == learnt.end() ? 0 : talent->level;
    }
};
}  // namespace

static constexpr const char* table = "talent_mobile";

// Every player level brings points; what is learnt holds them until a reset.
static int pointsLeft(Context& context) {
    int points = context.player->level * context.tables.parameter(pointsForALevel);
    for (const OneTalent& talent : context.book<TalentBook>().learnt)
        points -= talent.level * context.tables.number(table, talent.talentId, "condition2");
    return points;
}

static void tellTalents(Context& context, const CG_Talent_Data_Rqst&) {
    const TalentBook& book = context.book<TalentBook>();
    GC_Talent_Data_Rspd& reply = context.reply<GC_Talent_Data_Rspd>();
    reply.talentPoint = pointsLeft(context);
    reply.canFreeReset = book.resets == 0;
    reply.talentList = book.learnt;
    reply.resetCostGem = context.tables.parameter(priceOfReset);
}
static const Handles<&tellTalents> talentData;

// They change prices and times everywhere.
static void greetWithTalents(Context& context) {
    tellTalents(context, {});
}
static const AtLogin talentGreeting{&greetWithTalents, 1};

static void learn(Context& context, const CG_Talent_LevelUp_Rqst& request) {
    using Reply = GC_Talent_LevelUp_Rspd;
    TalentBook& book = context.book<TalentBook>();
    const int id = request.talentId, level = book.levelOf(id);
    const auto number = [&](const char* column) { return context.tables.number(table, id, column); };
    const auto refuse = [&](const char* why) { context.refuse<Reply>(EServerError::Refused, why); };
    if (level >= number("maxlevel")) return refuse("This talent is learnt to the end");
    if (const int below = number("condition"); below != 0 && book.levelOf(below) == 0)
        return refuse("Learn the talent below it first");
    if (pointsLeft(context) < number("condition2")) return refuse("Not enough talent points");
    if (level == 0) book.learnt.push_back({id});
    const auto talent = std::ranges::find(book.learnt, id, &OneTalent::talentId);
    const int room = runeRoom(context, *context.player);
    ++talent->level;
    tellRuneRoom(context, *context.player, room);
    Reply& reply = context.reply<Reply>();
    reply.talent = *talent;
    reply.talentPoint = pointsLeft(context);
}
static const Handles<&learn> learning;

// The first one is free.
static void reset(Context& context, const CG_Talent_Reset_Rqst& request) {
    using Reply = GC_Talent_Reset_Rspd;
    TalentBook& book = context.book<TalentBook>();
    if (book.learnt.empty()) {
        context.refuse<Reply>(EServerError::Refused, "There is nothing to reset");
        return;
    }
    if (book.resets > 0 &&
        (request.useGem != 1 || !context.change(Amount::Gem, -context.tables.parameter(priceOfReset)))) {
        context.refuse<Reply>(EServerError::TooPoor, "Not enough gems");
        return;
    }
    const int room = runeRoom(context, *context.player);
    ++book.resets;
    book.learnt.clear();
    tellRuneRoom(context, *context.player, room);
    context.reply<Reply>().talentPoint = pointsLeft(context);
    tellTalents(context, {});  // the next one has a price
}
static const Handles<&reset> forgetting;

int talentValue(Context& context, const std::string& playerId, TalentEffect effect) {
    int sum = 0;
    for (const OneTalent& talent : context.readBook<TalentBook>(playerId).learnt) {
        if (context.tables.number(table, talent.talentId, "effect") != static_cast<int>(effect)) continue;
        std::istringstream values(context.tables.text(table, talent.talentId, "effect_value"));
        std::string value;
        for (int level = 0; level < talent.level && std::getline(values, value, ':');) ++level;
        sum += std::atoi(value.c_str());
    }
    return sum;
}

int talentGain(Context& context, const std::string& playerId, TalentEffect effect, int gain) {
    return (gain * talentValue(context, playerId, effect) + 99) / 100;
}

// Fights between equals are without them.
static void bringTalents(Context& context, const Room&, fight::Fighter& fighter) {
    if (fighter.baseHp > 0) return;
    for (const OneTalent& talent : context.readBook<TalentBook>(fighter.userId).learnt)
        fighter.talents[talent.talentId] = talent.level;
}
static const FighterPart talents{&bringTalents};

}  // namespace server
