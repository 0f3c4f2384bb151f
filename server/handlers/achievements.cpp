// Deeds for life, in chains: each shows the stage that comes next, and pays in gems. The chain of player levels pays
// whoever has bought the level package, for past levels too.
#include <algorithm>

#include "common/messages/tasks.h"
#include "server/goals.h"
#include "server/handlers/items.h"
#include "server/handlers/orders.h"
#include "server/handlers/player_data.h"
#include "server/handlers/shop.h"
#include "server/residents.h"

namespace server {

namespace {
struct AchieveChain {
    int type = 0;
    int count = 0;  // how far he has come
    int taken = 0;  // stages
    FIELDS(AchieveChain, type, count, taken)
};
struct AchieveBook {
    std::vector<AchieveChain> chains;  // those that he has begun
    int hasLevelGifts = 0;
    FIELDS(AchieveBook, chains, hasLevelGifts)
};
}  // namespace

static constexpr const char* deedTable = "achievement_mobile";
static constexpr int levelGifts = 99;

// By the column `target`.
static constexpr struct {
    int target;
    Goal goal;
} deedGoals[] = {{1, Goal::Win},         {2, Goal::Rank},
                 {3, Goal::HeroesOwned}, {4, Goal::HeroLevel},
                 {5, Goal::Chest},       {6, Goal::LineLength},
                 {7, Goal::Skill},       {8, Goal::CardGiven},
                 {9, Goal::Expedition},  {levelGifts, Goal::PlayerLevel}};

static AchieveChain& chainOf(AchieveBook& book, int type) {
    const auto known = std::ranges::find(book.chains, type, &AchieveChain::type);
    return known == book.chains.end() ? book.chains.emplace_back(AchieveChain{type}) : *known;
}

// What his record tells by itself, whenever it came about.
static int knownCount(Context& context, const Player& player, Goal goal) {
    if (goal == Goal::Rank) return player.rankMax;
    if (goal == Goal::PlayerLevel) return player.level;
    if (goal != Goal::HeroesOwned && goal != Goal::HeroLevel) return 0;
    int heroes = 0, highest = 0;
    for (const OneItem& item : context.readBook<ItemBook>(player.id).items) {
        if (kindOf(context, item.itemId) != E_ItemType::HERO) continue;
        ++heroes;
        highest = std::max(highest, item.level);
    }
    return goal == Goal::HeroesOwned ? heroes : highest;
}

// The stage that he is at; at the end of the chain its last one, as collected.
static AchievementItem stageOf(Context& context, const Player& player, AchieveBook& book, int target, Goal goal) {
    const auto number = [&](int deed, const char* column) { return context.tables.number(deedTable, deed, column); };
    std::vector<int> stages;
    if (const Tables::Table* table = context.tables.find(deedTable))
        for (const auto& [id, cells] : table->rows)
            if (number(id, "target") == target) stages.push_back(id);
    if (stages.empty()) return {};
    AchieveChain& chain = chainOf(book, target);
    chain.count = std::max(chain.count, knownCount(context, player, goal));
    const size_t taken = static_cast<size_t>(chain.taken);
    AchievementItem stage;
    stage.achievementId = stages[std::min(taken, stages.size() - 1)];
    stage.target = target;
    const int sum = number(stage.achievementId, "sum");
    stage.currentCount = std::min(chain.count, sum);
    const bool isHis = target != levelGifts || book.hasLevelGifts;
    if (taken >= stages.size())
        stage.state = EAchievementState::Rewarded;
    else if (chain.count >= sum && isHis)
        stage.state = EAchievementState::Achieved;
    return stage;
}

static void tellDeeds(Context& context, const Player& player) {
    AchieveBook& book = context.book<AchieveBook>(player.id);
    std::vector<AchievementItem>& list = context.pushTo<GC_Achievement_Data_Rspd>(player.id).achievementList;
    for (const auto& [target, goal] : deedGoals)
        if (const AchievementItem stage = stageOf(context, player, book, target, goal);
            stage.achievementId != 0 && canBeReached(goal))
            list.push_back(stage);
}

static void tellHisDeeds(Context& context) {
    tellDeeds(context, *context.player);
}
static const AtLogin deedsAtLogin{&tellHisDeeds, 1};

static void sendDeeds(Context& context, const CG_Achievement_Data_Rqst& request) {
    tellHisDeeds(context);
}
static const Handles<&sendDeeds> deedData;

static void countDeeds(Context& context, Player& player, Goal goal, int by) {
    const auto row = std::ranges::find_if(deedGoals, [&](const auto& one) { return one.goal == goal; });
    if (row == std::end(deedGoals) || isResident(player.id)) return;
    AchieveBook& book = context.book<AchieveBook>(player.id);
    AchieveChain& chain = chainOf(book, row->target);
    const int before = chain.count;
    chain.count = addsUp(goal) ? before + by : std::max(before, by);
    const AchievementItem stage = stageOf(context, player, book, row->target, goal);
    const bool isNew = before < context.tables.number(deedTable, stage.achievementId, "sum");
    if (stage.state == EAchievementState::Achieved && isNew)
        context.pushTo<GC_Achievement_Change_Rspd>(player.id).achievement = stage;
}
static const AtGoal deeds{&countDeeds};

static void countOpening(Context& context, Player& player) {
    countDeeds(context, player, Goal::Win, 1);
}
static const AtOpeningWon firstWin{&countOpening};

static void collectDeed(Context& context, const CG_Achievement_Reward_Rqst& request) {
    AchieveBook& book = context.book<AchieveBook>();
    const int target = context.tables.number(deedTable, request.achievementId, "target");
    const auto row = std::ranges::find_if(deedGoals, [&](const auto& one) { return one.target == target; });
    AchievementItem stage;
    if (row != std::end(deedGoals)) stage = stageOf(context, *context.player, book, target, row->goal);
    if (stage.achievementId != request.achievementId || stage.state != EAchievementState::Achieved) {
        context.refuse<GC_Achievement_Reward_Rspd>(EServerError::Refused, "There is nothing to collect");
        return;
    }
    ++chainOf(book, target).taken;
    context.change(Amount::Gem, context.tables.number(deedTable, request.achievementId, "award"));
    stage.state = EAchievementState::Rewarded;
    context.reply<GC_Achievement_Reward_Rspd>().achievement = stage;
    tellHisDeeds(context);
}
static const Handles<&collectDeed> deedReward;

// ---- the level package

static constexpr int levelPackageId = 30013;  // in the shop

static std::string refuseLevelGifts(Context& context, const Player& player, int shopId) {
    return context.readBook<AchieveBook>(player.id).hasLevelGifts ? "You have bought this already" : "";
}

static Reward deliverLevelGifts(Context& context, Player& player, int shopId) {
    context.book<AchieveBook>(player.id).hasLevelGifts = 1;
    tellDeeds(context, player);
    return reward(context, player, inShopRow(context, shopId));
}
static const ForMoney<E_ShopType::BASE_LEVEL> levelPackage{{&refuseLevelGifts, &deliverLevelGifts}};

static void offerLevelGifts(Context& context, GC_Shop_Data_Rspd& shop) {
    const auto number = [&](const char* column) {
        return context.tables.number("shop_mobile", levelPackageId, column);
    };
    ShopLevelPackage& offer = shop.levelPackage;
    offer.opening = 1;
    offer.isBuy = context.readBook<AchieveBook>(context.player->id).hasLevelGifts;
    offer.shopId = levelPackageId;
    offer.currencyValue = number("cost");
    offer.sales = number("sales");
    offer.totalGem = number("item_sum");
    if (const Tables::Table* table = context.tables.find(deedTable))
        for (const auto& [id, cells] : table->rows)
            if (context.tables.number(deedTable, id, "target") == levelGifts)
                offer.totalGem += context.tables.number(deedTable, id, "award");
}
static const ShopPart levelOffer{&offerLevelGifts};

// "deed 5" reaches the next stage of that chain, "levelgifts 1" gives the level package.
static void reachDeed(Context& context, const std::string& name, int target, bool& known) {
    const auto row = std::ranges::find_if(deedGoals, [&](const auto& one) { return one.target == target; });
    if (name == "levelgifts") {
        deliverLevelGifts(context, *context.player, levelPackageId);
        sendShopCatalogue(context);
        known = true;
    }
    if (name != "deed" || row == std::end(deedGoals)) return;
    AchieveBook& book = context.book<AchieveBook>();
    const AchievementItem stage = stageOf(context, *context.player, book, target, row->goal);
    const int sum = context.tables.number(deedTable, stage.achievementId, "sum");
    countDeeds(context, *context.player, row->goal, addsUp(row->goal) ? sum - stage.currentCount : sum);
    known = true;
}
static const DebugCommand deedCommand{&reachDeed};

}  // namespace server
