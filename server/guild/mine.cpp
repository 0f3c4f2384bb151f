// The gold mine of each guild member. It produces gold until its cart is full.
#include <algorithm>

#include "server/goals.h"
#include "server/guild/guild.h"
#include "server/handlers/adverts.h"
#include "server/handlers/player_data.h"
#include "server/handlers/talents.h"
#include "server/job.h"

namespace server {

namespace {
// `gold` and `since` belong together: the cart held this much at that second, and what came later
// is worked out when the mine is next used. A `since` of 0 means the mine has never been used.
struct MineBook {
    int level = 1;
    int gold = 0;  // in the cart at the time `since`
    int since = 0;
    FIELDS(MineBook, level, gold, since)
};
// A value of the mine, such as its speed. `talents` is what the player's talents add to it.
struct MineValue {
    // The two parts stay apart because the reply lists them separately; everything that calculates
    // gold uses sum().
    int plain = 0, talents = 0;
    int sum() const { return plain + talents; }
};
}  // namespace

static constexpr const char* mineTable = "goldcar_mobile";

// Level 1 is row 1001, level 2 is row 1002. A level exists if the table has its row, which is how
// the code below finds the top level.
static int mineRow(int level) {
    return 1000 + level;
}
static MineValue mineValue(Context& context, const std::string& playerId, int level, const char* column,
                           TalentEffect talent) {
    const int plain = context.tables.number(mineTable, mineRow(level), column);
    return {plain, talentBonus(context, playerId, talent, plain)};
}
static MineValue miningSpeed(Context& context, const std::string& playerId, int level) {  // gold per hour
    return mineValue(context, playerId, level, "value", TalentEffect::MineSpeed);
}
static MineValue mineCapacity(Context& context, const std::string& playerId, int level) {
    return mineValue(context, playerId, level, "max", TalentEffect::MineSize);
}

// Adds the gold that the player's mine has produced since the last call, and returns the mine.
static MineBook& addProducedGold(Context& context, const std::string& playerId) {
    MineBook& mine = context.editBook<MineBook>(playerId);
    // On first use, production counts from the day the player joined the guild, so a member who
    // opens the mine late finds gold in it. Without a membership it starts now, with nothing
    // produced.
    if (mine.since == 0) {
        const Membership* member = readGuildBook(context, guildIdOf(context, playerId)).find(playerId);
        mine.since = member ? member->joined : context.seconds();
    }
    const int64_t speed = miningSpeed(context, playerId, mine.level).sum();
    // At 100 gold per hour, 90 seconds give 90 * 100 / 3600 = 2 coins. These cost 72 seconds, so
    // `since` moves by 72 and the other 18 count next time. The 64-bit speed keeps the product
    // from overflowing.
    const int64_t produced = std::max(context.seconds() - mine.since, 0) * speed / hour;
    // Leaves `since` alone, so that frequent calls still add up to a coin. The check also keeps a
    // speed of 0 out of the division below.
    if (produced == 0 || speed == 0) return mine;
    // Keep the seconds that didn't suffice for a whole coin.
    mine.since += static_cast<int>(produced * hour / speed);
    const int size = mineCapacity(context, playerId, mine.level).sum();
    // A full cart loses the surplus, because `since` has already moved on. The outer max keeps
    // gold that is already above the limit: with a size of 500, 450 + 100 becomes 500, but 600
    // stays 600.
    mine.gold = static_cast<int>(std::max<int64_t>(mine.gold, std::min<int64_t>(mine.gold + produced, size)));
    return mine;
}

// Collecting, levelling up and adverts call this too, after their change, so that the client sees
// the new state of the mine.
static void addMineReply(Context& context) {
    const std::string& player = context.player->id;
    const MineBook& mine = addProducedGold(context, player);
    const bool isTopLevel = !context.tables.hasRow(mineTable, mineRow(mine.level + 1));
    // At the top level the values for the next level repeat the current ones, since there is no
    // further row to read.
    const int next = isTopLevel ? mine.level : mine.level + 1;
    const MineValue speed = miningSpeed(context, player, mine.level), size = mineCapacity(context, player, mine.level);
    // Builds a text such as "8_120,4_30" for 120 from the mine and 30 from talents, or just
    // "8_120" without a talent bonus.
    const auto detail = [](const MineValue& value) {
        constexpr int fromMine = 8, fromTalents = 4;
        std::string text = std::to_string(fromMine) + "_" + std::to_string(value.plain);
        if (value.talents > 0) text += "," + std::to_string(fromTalents) + "_" + std::to_string(value.talents);
        return text;
    };
    BaseGold& state = context.reply<GC_Base_Data_Rspd>().baseGold;
    state.opening = 1;
    state.level = mine.level;
    state.currentGold = mine.gold;
    state.output = speed.sum();
    state.outputDetail = detail(speed);
    state.outputNext = miningSpeed(context, player, next).sum();
    state.outputLimit = size.sum();
    state.outputLimitDetail = detail(size);
    state.outputLimitNext = mineCapacity(context, player, next).sum();
    const int missing = std::max(state.outputLimit - mine.gold, 0);
    // The time is counted from `since`, because the seconds after it aren't in the cart yet, and
    // rounded up to the second in which the last coin is complete. A full or idle mine leaves the
    // field unset.
    if (missing > 0 && state.output > 0)
        state.fullSec =
            std::max(mine.since + (missing * hour + state.output - 1) / state.output - context.seconds(), 1);
}

// `Reply` is the type of reply that carries the refusal. Callers must return when this is false,
// as the refusal has then been sent.
template <class Reply>
static bool requireGuild(Context& context) {
    if (!guildIdOf(context, context.player->id).empty()) return true;
    context.refuse<Reply>(EServerError::Refused, "You aren't in a guild");
    return false;
}

static void sendMineData(Context& context, const CG_Base_Data_Rqst& request) {
    if (requireGuild<GC_Base_Data_Rspd>(context)) addMineReply(context);
}
static const RegisterHandler<&sendMineData> sendMineDataHandler;

static void collectMinedGold(Context& context, const CG_Base_GoldReward_Rqst& request) {
    using Reply = GC_Base_GoldReward_Rspd;
    if (!requireGuild<Reply>(context)) return;
    MineBook& mine = addProducedGold(context, context.player->id);
    if (mine.gold == 0) return context.refuse<Reply>(EServerError::Refused, "The cart is still empty");
    // Empty the cart before the reply is filled, so that it shows 0 gold. `since` stays, so
    // seconds towards the next coin aren't lost.
    const int gold = std::exchange(mine.gold, 0);
    addMineReply(context);
    context.reply<Reply>();
    context.change(Amount::Coin, gold);
    AtGoalProgress::run(context, *context.player, Goal::Mine, 1);
}
static const RegisterHandler<&collectMinedGold> collectMinedGoldHandler;

static void levelUpMine(Context& context, const CG_Base_GoldLvUp_Rqst& request) {
    using Reply = GC_Base_GoldLvUp_Rspd;
    if (!requireGuild<Reply>(context)) return;
    const auto refuse = [&](EServerError code, const char* why) { context.refuse<Reply>(code, why); };
    // Credits the time so far at the old level's speed. If the level rose first, those hours would
    // be paid at the new speed.
    MineBook& mine = addProducedGold(context, context.player->id);
    if (!context.tables.hasRow(mineTable, mineRow(mine.level + 1)))
        return refuse(EServerError::Refused, "The mine can't grow any more");
    // The price stands in the row of the level being left: going from 3 to 4 reads row 1003.
    const int gold = context.tables.number(mineTable, mineRow(mine.level), "cost_gold");
    const int runes = context.tables.number(mineTable, mineRow(mine.level), "cost_stone");
    const RuneData& own = context.player->runes;
    // The price applies to each of the four colours, so the smallest stock decides. This comes
    // before the gold is taken, so a lack of runes costs nothing.
    if (std::min({own.spriteGreen, own.spriteRed, own.spriteBlue, own.spriteYellow}) < runes)
        return refuse(EServerError::TooPoor, "Not enough runes");
    if (!context.change(Amount::Coin, -gold)) return refuse(EServerError::TooPoor, "Not enough gold");
    for (const Amount colour : {Amount::SpriteGreen, Amount::SpriteRed, Amount::SpriteBlue, Amount::SpriteYellow})
        context.change(colour, -runes);
    ++mine.level;
    addMineReply(context);
    context.reply<Reply>();
}
static const RegisterHandler<&levelUpMine> levelUpMineHandler;

// ---- Adverts

static void addMinedGoldForAdvert(Context& context, EAdType type) {
    constexpr int hours = 2;
    if (type != EAdType::GoldCar || guildIdOf(context, context.player->id).empty()) return;
    const std::string& player = context.player->id;
    MineBook& mine = addProducedGold(context, player);
    const int filled = mine.gold + hours * miningSpeed(context, player, mine.level).sum();
    // The advert adds two hours of production at once, up to the cart's size, and never lowers the
    // amount. `since` isn't moved, so normal production goes on besides.
    mine.gold = std::max(mine.gold, std::min(filled, mineCapacity(context, player, mine.level).sum()));
    addMineReply(context);
}
static const AtAdvertWatched addMinedGoldForAdvertHook{&addMinedGoldForAdvert};

static void fillMineAdvertCount(Context& context, GC_User_Data_Rspd& data) {
    data.adGoldCarCount = advertsLeft(context, context.player->id, EAdType::GoldCar);
}
static const PlayerDataPart fillMineAdvertCountPart{&fillMineAdvertCount};

// The debug command "mine 9" sets the mine to level 9, with 100 gold in its cart.
static void runMineDebugCommand(Context& context, const std::string& name, int level, bool& isHandled) {
    if (name != "mine" || !context.tables.hasRow(mineTable, mineRow(level))) return;
    // Starting at the current second keeps earlier time from adding to the 100 gold.
    context.editBook<MineBook>() = {level, 100, context.seconds()};
    isHandled = true;
}
static const DebugCommand runMineDebugCommandHook{&runMineDebugCommand};

}  // namespace server
