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
static int pointsLeft(Visit& visit) {
    int points = visit.player->level * visit.tables.parameter(pointsForALevel);
    for (const OneTalent& talent : visit.book<TalentBook>().learnt)
        points -= talent.level * visit.tables.number(table, talent.talentId, "condition2");
    return points;
}

static void tellTalents(Visit& visit, const CG_Talent_Data_Rqst&) {
    const TalentBook& book = visit.book<TalentBook>();
    GC_Talent_Data_Rspd& reply = visit.answer<GC_Talent_Data_Rspd>();
    reply.talentPoint = pointsLeft(visit);
    reply.canFreeReset = book.resets == 0;
    reply.talentList = book.learnt;
    reply.resetCostGem = visit.tables.parameter(priceOfReset);
}
static const Handles<&tellTalents> talentData;

// They change prices and times everywhere.
static void greetWithTalents(Visit& visit) {
    tellTalents(visit, {});
}
static const AtLogin talentGreeting{&greetWithTalents, 1};

static void learn(Visit& visit, const CG_Talent_LevelUp_Rqst& request) {
    using Reply = GC_Talent_LevelUp_Rspd;
    TalentBook& book = visit.book<TalentBook>();
    const int id = request.talentId, level = book.levelOf(id);
    const auto number = [&](const char* column) { return visit.tables.number(table, id, column); };
    const auto refuse = [&](const char* why) { visit.refuse<Reply>(EServerError::Refused, why); };
    if (level >= number("maxlevel")) return refuse("This talent is learnt to the end");
    if (const int below = number("condition"); below != 0 && book.levelOf(below) == 0)
        return refuse("Learn the talent below it first");
    if (pointsLeft(visit) < number("condition2")) return refuse("Not enough talent points");
    if (level == 0) book.learnt.push_back({id});
    const auto talent = std::ranges::find(book.learnt, id, &OneTalent::talentId);
    const int room = runeRoom(visit, *visit.player);
    ++talent->level;
    tellRuneRoom(visit, *visit.player, room);
    Reply& reply = visit.answer<Reply>();
    reply.talent = *talent;
    reply.talentPoint = pointsLeft(visit);
}
static const Handles<&learn> learning;

// The first one is free.
static void reset(Visit& visit, const CG_Talent_Reset_Rqst& request) {
    using Reply = GC_Talent_Reset_Rspd;
    TalentBook& book = visit.book<TalentBook>();
    if (book.learnt.empty()) {
        visit.refuse<Reply>(EServerError::Refused, "There is nothing to reset");
        return;
    }
    if (book.resets > 0 && (request.useGem != 1 || !visit.change(Amount::Gem, -visit.tables.parameter(priceOfReset)))) {
        visit.refuse<Reply>(EServerError::TooPoor, "Not enough gems");
        return;
    }
    const int room = runeRoom(visit, *visit.player);
    ++book.resets;
    book.learnt.clear();
    tellRuneRoom(visit, *visit.player, room);
    visit.answer<Reply>().talentPoint = pointsLeft(visit);
    tellTalents(visit, {});  // the next one has a price
}
static const Handles<&reset> forgetting;

int talentValue(Visit& visit, const std::string& playerId, TalentEffect effect) {
    int sum = 0;
    for (const OneTalent& talent : visit.look<TalentBook>(playerId).learnt) {
        if (visit.tables.number(table, talent.talentId, "effect") != static_cast<int>(effect)) continue;
        std::istringstream values(visit.tables.text(table, talent.talentId, "effect_value"));
        std::string value;
        for (int level = 0; level < talent.level && std::getline(values, value, ':');) ++level;
        sum += std::atoi(value.c_str());
    }
    return sum;
}

int talentGain(Visit& visit, const std::string& playerId, TalentEffect effect, int gain) {
    return (gain * talentValue(visit, playerId, effect) + 99) / 100;
}

// Fights between equals are without them.
static void bringTalents(Visit& visit, const Room&, fight::Fighter& fighter) {
    if (fighter.baseHp > 0) return;
    for (const OneTalent& talent : visit.look<TalentBook>(fighter.userId).learnt)
        fighter.talents[talent.talentId] = talent.level;
}
static const FighterPart talents{&bringTalents};

}  // namespace server
