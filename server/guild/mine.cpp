// The gold mine that each member has in the guild's cellar: it digs by itself until the cart is full.
#include <algorithm>

#include "server/due.h"
#include "server/goals.h"
#include "server/guild/guild.h"
#include "server/handlers/adverts.h"
#include "server/handlers/player_data.h"
#include "server/handlers/talents.h"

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
static Yield yieldOf(Visit& visit, const std::string& playerId, int level, const char* column, TalentEffect talent) {
    const int plain = visit.tables.number(mines, rowOfMine(level), column);
    return {plain, talentGain(visit, playerId, talent, plain)};
}
static Yield speedOf(Visit& visit, const std::string& playerId, int level) {  // gold an hour
    return yieldOf(visit, playerId, level, "value", TalentEffect::MineSpeed);
}
static Yield roomOf(Visit& visit, const std::string& playerId, int level) {
    return yieldOf(visit, playerId, level, "max", TalentEffect::MineSize);
}

// With the cart as it is now.
static MineBook& mineOf(Visit& visit, const std::string& playerId) {
    MineBook& mine = visit.book<MineBook>(playerId);
    if (mine.since == 0) {
        const Membership* member = lookAtGuild(visit, guildIdOf(visit, playerId)).find(playerId);
        mine.since = member ? member->joined : visit.seconds();
    }
    const int64_t speed = speedOf(visit, playerId, mine.level).sum();
    const int64_t dug = std::max(visit.seconds() - mine.since, 0) * speed / hour;
    if (dug == 0 || speed == 0) return mine;
    // The seconds of a coin that isn't whole yet count on.
    mine.since += static_cast<int>(dug * hour / speed);
    const int size = roomOf(visit, playerId, mine.level).sum();
    mine.gold = static_cast<int>(std::max<int64_t>(mine.gold, std::min<int64_t>(mine.gold + dug, size)));
    return mine;
}

static void tellMine(Visit& visit) {
    const std::string& player = visit.player->id;
    const MineBook& mine = mineOf(visit, player);
    const bool isTop = !visit.tables.hasRow(mines, rowOfMine(mine.level + 1));
    const int next = isTop ? mine.level : mine.level + 1;
    const Yield speed = speedOf(visit, player, mine.level), size = roomOf(visit, player, mine.level);
    const auto sources = [](const Yield& yield) {
        constexpr int fromMine = 8, fromTalents = 4;
        std::string text = std::to_string(fromMine) + "_" + std::to_string(yield.plain);
        if (yield.talents > 0) text += "," + std::to_string(fromTalents) + "_" + std::to_string(yield.talents);
        return text;
    };
    BaseGold& state = visit.answer<GC_Base_Data_Rspd>().baseGold;
    state.opening = 1;
    state.level = mine.level;
    state.currentGold = mine.gold;
    state.output = speed.sum();
    state.outputDetail = sources(speed);
    state.outputNext = speedOf(visit, player, next).sum();
    state.outputLimit = size.sum();
    state.outputLimitDetail = sources(size);
    state.outputLimitNext = roomOf(visit, player, next).sum();
    const int missing = std::max(state.outputLimit - mine.gold, 0);
    if (missing > 0 && state.output > 0)
        state.fullSec = std::max(mine.since + (missing * hour + state.output - 1) / state.output - visit.seconds(), 1);
}

template <class Reply>
static bool mayDig(Visit& visit) {
    if (!guildIdOf(visit, visit.player->id).empty()) return true;
    visit.refuse<Reply>(EServerError::Refused, "You are in no guild");
    return false;
}

static void sendMine(Visit& visit, const CG_Base_Data_Rqst& request) {
    if (mayDig<GC_Base_Data_Rspd>(visit)) tellMine(visit);
}
static const Handles<&sendMine> mineData;

static void emptyCart(Visit& visit, const CG_Base_GoldReward_Rqst& request) {
    using Reply = GC_Base_GoldReward_Rspd;
    if (!mayDig<Reply>(visit)) return;
    MineBook& mine = mineOf(visit, visit.player->id);
    if (mine.gold == 0) {
        visit.refuse<Reply>(EServerError::Refused, "The cart is still empty");
        return;
    }
    const int gold = std::exchange(mine.gold, 0);
    tellMine(visit);
    visit.answer<Reply>();
    visit.change(Amount::Coin, gold);
    AtGoal::run(visit, *visit.player, Goal::Mine, 1);
}
static const Handles<&emptyCart> mineReward;

static void digDeeper(Visit& visit, const CG_Base_GoldLvUp_Rqst& request) {
    using Reply = GC_Base_GoldLvUp_Rspd;
    if (!mayDig<Reply>(visit)) return;
    const auto refuse = [&](EServerError code, const char* why) { visit.refuse<Reply>(code, why); };
    MineBook& mine = mineOf(visit, visit.player->id);
    if (!visit.tables.hasRow(mines, rowOfMine(mine.level + 1)))
        return refuse(EServerError::Refused, "The mine can't grow any more");
    const int gold = visit.tables.number(mines, rowOfMine(mine.level), "cost_gold");
    const int runes = visit.tables.number(mines, rowOfMine(mine.level), "cost_stone");
    const RuneData& own = visit.player->runes;
    if (std::min({own.spriteGreen, own.spriteRed, own.spriteBlue, own.spriteYellow}) < runes)
        return refuse(EServerError::TooPoor, "Not enough runes");
    if (!visit.change(Amount::Coin, -gold)) return refuse(EServerError::TooPoor, "Not enough gold");
    for (const Amount colour : {Amount::SpriteGreen, Amount::SpriteRed, Amount::SpriteBlue, Amount::SpriteYellow})
        visit.change(colour, -runes);
    ++mine.level;
    tellMine(visit);
    visit.answer<Reply>();
}
static const Handles<&digDeeper> mineLevel;

// ---- For a video

static void fillCart(Visit& visit, EAdType type) {
    constexpr int hours = 2;
    if (type != EAdType::GoldCar || guildIdOf(visit, visit.player->id).empty()) return;
    const std::string& player = visit.player->id;
    MineBook& mine = mineOf(visit, player);
    const int filled = mine.gold + hours * speedOf(visit, player, mine.level).sum();
    mine.gold = std::max(mine.gold, std::min(filled, roomOf(visit, player, mine.level).sum()));
    tellMine(visit);
}
static const AtAdvert mineAdvert{&fillCart};

static void tellMineAdverts(Visit& visit, GC_User_Data_Rspd& data) {
    data.adGoldCarCount = advertsLeft(visit, visit.player->id, EAdType::GoldCar);
}
static const PlayerDataPart mineAdverts{&tellMineAdverts};

// "mine 9": it is on this level, with 100 gold in the cart.
static void tryMine(Visit& visit, const std::string& name, int level, bool& known) {
    if (name != "mine" || !visit.tables.hasRow(mines, rowOfMine(level))) return;
    visit.book<MineBook>() = {level, 100, visit.seconds()};
    known = true;
}
static const DebugCommand mineCommand{&tryMine};

}  // namespace server
