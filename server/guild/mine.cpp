// The gold mine that each member has in the guild's cellar: it digs by itself until the cart is full.
#include <algorithm>

#include "server/goals.h"
#include "server/guild/guild.h"
#include "server/handlers/adverts.h"
#include "server/handlers/player_data.h"
#include "server/handlers/talents.h"
#include "server/job.h"

namespace server {

namespace {
struct MineBook {
    int level = 1;
    int gold = 0;   // that lay in the cart at this time
    int since = 0;  // Unix second
    FIELDS(MineBook, level, gold, since)
};
// An amount, and what talents add to it.
struct Yield {
    int plain = 0, talents = 0;
    int sum() const { return plain + talents; }
};
}  // namespace

static constexpr const char* mines = "goldcar_mobile";

static int rowOfMine(int level) {
    return 1000 + level;
}
static Yield yieldOf(Context& context, const std::string& playerId, int level, const char* column,
                     TalentEffect talent) {
    const int plain = context.tables.number(mines, rowOfMine(level), column);
    return {plain, talentGain(context, playerId, talent, plain)};
}
static Yield speedOf(Context& context, const std::string& playerId, int level) {  // gold an hour
    return yieldOf(context, playerId, level, "value", TalentEffect::MineSpeed);
}
static Yield roomOf(Context& context, const std::string& playerId, int level) {
    return yieldOf(context, playerId, level, "max", TalentEffect::MineSize);
}

// With the cart as it is now.
static MineBook& mineOf(Context& context, const std::string& playerId) {
    MineBook& mine = context.book<MineBook>(playerId);
    if (mine.since == 0) {
        const Membership* member = lookAtGuild(context, guildIdOf(context, playerId)).find(playerId);
        mine.since = member ? member->joined : context.seconds();
    }
    const int64_t speed = speedOf(context, playerId, mine.level).sum();
    const int64_t dug = std::max(context.seconds() - mine.since, 0) * speed / hour;
    if (dug == 0 || speed == 0) return mine;
    // The seconds of a coin that isn't whole yet count on.
    mine.since += static_cast<int>(dug * hour / speed);
    const int size = roomOf(context, playerId, mine.level).sum();
    mine.gold = static_cast<int>(std::max<int64_t>(mine.gold, std::min<int64_t>(mine.gold + dug, size)));
    return mine;
}

static void tellMine(Context& context) {
    const std::string& player = context.player->id;
    const MineBook& mine = mineOf(context, player);
    const bool isTop = !context.tables.hasRow(mines, rowOfMine(mine.level + 1));
    const int next = isTop ? mine.level : mine.level + 1;
    const Yield speed = speedOf(context, player, mine.level), size = roomOf(context, player, mine.level);
    const auto sources = [](const Yield& yield) {
        constexpr int fromMine = 8, fromTalents = 4;
        std::string text = std::to_string(fromMine) + "_" + std::to_string(yield.plain);
        if (yield.talents > 0) text += "," + std::to_string(fromTalents) + "_" + std::to_string(yield.talents);
        return text;
    };
    BaseGold& state = context.reply<GC_Base_Data_Rspd>().baseGold;
    state.opening = 1;
    state.level = mine.level;
    state.currentGold = mine.gold;
    state.output = speed.sum();
    state.outputDetail = sources(speed);
    state.outputNext = speedOf(context, player, next).sum();
    state.outputLimit = size.sum();
    state.outputLimitDetail = sources(size);
    state.outputLimitNext = roomOf(context, player, next).sum();
    const int missing = std::max(state.outputLimit - mine.gold, 0);
    if (missing > 0 && state.output > 0)
        state.fullSec =
            std::max(mine.since + (missing * hour + state.output - 1) / state.output - context.seconds(), 1);
}

template <class Reply>
static bool mayDig(Context& context) {
    if (!guildIdOf(context, context.player->id).empty()) return true;
    context.refuse<Reply>(EServerError::Refused, "You are in no guild");
    return false;
}

static void sendMine(Context& context, const CG_Base_Data_Rqst& request) {
    if (mayDig<GC_Base_Data_Rspd>(context)) tellMine(context);
}
static const Handles<&sendMine> mineData;

static void emptyCart(Context& context, const CG_Base_GoldReward_Rqst& request) {
    using Reply = GC_Base_GoldReward_Rspd;
    if (!mayDig<Reply>(context)) return;
    MineBook& mine = mineOf(context, context.player->id);
    if (mine.gold == 0) {
        context.refuse<Reply>(EServerError::Refused, "The cart is still empty");
        return;
    }
    const int gold = std::exchange(mine.gold, 0);
    tellMine(context);
    context.reply<Reply>();
    context.change(Amount::Coin, gold);
    AtGoal::run(context, *context.player, Goal::Mine, 1);
}
static const Handles<&emptyCart> mineReward;

static void digDeeper(Context& context, const CG_Base_GoldLvUp_Rqst& request) {
    using Reply = GC_Base_GoldLvUp_Rspd;
    if (!mayDig<Reply>(context)) return;
    const auto refuse = [&](EServerError code, const char* why) { context.refuse<Reply>(code, why); };
    MineBook& mine = mineOf(context, context.player->id);
    if (!context.tables.hasRow(mines, rowOfMine(mine.level + 1)))
        return refuse(EServerError::Refused, "The mine can't grow any more");
    const int gold = context.tables.number(mines, rowOfMine(mine.level), "cost_gold");
    const int runes = context.tables.number(mines, rowOfMine(mine.level), "cost_stone");
    const RuneData& own = context.player->runes;
    if (std::min({own.spriteGreen, own.spriteRed, own.spriteBlue, own.spriteYellow}) < runes)
        return refuse(EServerError::TooPoor, "Not enough runes");
    if (!context.change(Amount::Coin, -gold)) return refuse(EServerError::TooPoor, "Not enough gold");
    for (const Amount colour : {Amount::SpriteGreen, Amount::SpriteRed, Amount::SpriteBlue, Amount::SpriteYellow})
        context.change(colour, -runes);
    ++mine.level;
    tellMine(context);
    context.reply<Reply>();
}
static const Handles<&digDeeper> mineLevel;

// ---- For a video

static void fillCart(Context& context, EAdType type) {
    constexpr int hours = 2;
    if (type != EAdType::GoldCar || guildIdOf(context, context.player->id).empty()) return;
    const std::string& player = context.player->id;
    MineBook& mine = mineOf(context, player);
    const int filled = mine.gold + hours * speedOf(context, player, mine.level).sum();
    mine.gold = std::max(mine.gold, std::min(filled, roomOf(context, player, mine.level).sum()));
    tellMine(context);
}
static const AtAdvert mineAdvert{&fillCart};

static void tellMineAdverts(Context& context, GC_User_Data_Rspd& data) {
    data.adGoldCarCount = advertsLeft(context, context.player->id, EAdType::GoldCar);
}
static const PlayerDataPart mineAdverts{&tellMineAdverts};

// "mine 9": it is on this level, with 100 gold in the cart.
static void tryMine(Context& context, const std::string& name, int level, bool& known) {
    if (name != "mine" || !context.tables.hasRow(mines, rowOfMine(level))) return;
    context.book<MineBook>() = {level, 100, context.seconds()};
    known = true;
}
static const DebugCommand mineCommand{&tryMine};

}  // namespace server
