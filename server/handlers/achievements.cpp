// Achievements: chains of stages, each of which pays gems. The chain for player levels pays only players who bought the
// level package. Levels reached before the purchase are paid, too.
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
// Keeps a player's achievement progress as one chain per table target, and pays the stages one
// after another. A chain stores just its total progress and the number of collected stages;
// updateCurrentStage derives the stage, its displayed count and its state from these whenever they
// are needed. Goal hooks raise the count, and goals such as rank or hero level are also read from
// the player's records. Collecting a reward raises `taken`, so that the next call yields the
// following stage. Buying the level package sets a flag in the same book, which unlocks the chain
// for player levels.
struct AchieveChain {
    int type = 0;
    int count = 0;  // total progress, never reset
    int taken = 0;  // stages whose reward was collected
    FIELDS(AchieveChain, type, count, taken)
};
struct AchieveBook {
    std::vector<AchieveChain> chains;  // only those with progress
    // 1 once the level package is delivered. Without it, the chain for player levels gathers
    // progress but never becomes Achieved.
    int hasLevelGifts = 0;
    FIELDS(AchieveBook, chains, hasLevelGifts)
};
}  // namespace

static constexpr const char* achievementTable = "achievement_mobile";
static constexpr int playerLevelTarget = 99;

// The goal for each value of the table's column `target`.
static constexpr struct {
    int target;
    Goal goal;
} achievementGoals[] = {{1, Goal::Win},         {2, Goal::Rank},
                        {3, Goal::HeroesOwned}, {4, Goal::HeroLevel},
                        {5, Goal::Chest},       {6, Goal::LineLength},
                        {7, Goal::Skill},       {8, Goal::CardGiven},
                        {9, Goal::Expedition},  {playerLevelTarget, Goal::PlayerLevel}};

// The reference points into the vector, so don't keep it while a chain of another type may be
// added: emplace_back can move them all.
static AchieveChain& findOrAddChain(AchieveBook& book, int type) {
    const auto existing = std::ranges::find(book.chains, type, &AchieveChain::type);
    return existing == book.chains.end() ? book.chains.emplace_back(AchieveChain{type}) : *existing;
}

// Returns the progress that can be read from the player's records. Returns 0 for goals that are counted as they happen.
static int progressFromRecords(Context& context, const Player& player, Goal goal) {
    // Uses the highest rank, so losing rank costs no progress.
    if (goal == Goal::Rank) return player.rankMax;
    if (goal == Goal::PlayerLevel) return player.level;
    if (goal != Goal::HeroesOwned && goal != Goal::HeroLevel) return 0;
    int heroes = 0, highest = 0;
    for (const OneItem& item : context.readBook<ItemBook>(player.id).items) {
        if (itemTypeOf(context, item.itemId) != E_ItemType::HERO) continue;
        ++heroes;
        highest = std::max(highest, item.level);
    }
    // With two heroes at levels 3 and 7, this is 2 for HeroesOwned and 7 for HeroLevel.
    return goal == Goal::HeroesOwned ? heroes : highest;
}

// Achievements with the same target are stages of one chain. Updates the chain's progress, and returns the first stage
// whose reward isn't collected, or the last stage.
static AchievementItem updateCurrentStage(Context& context, const Player& player, AchieveBook& book, int target,
                                          Goal goal) {
    const auto number = [&](int achievementId, const char* column) {
        return context.tables.number(achievementTable, achievementId, column);
    };
    // `taken` is an index into this list, so the order of the table's rows is the order of the
    // stages. A row inserted before collected ones would shift what players have already been paid
    // for.
    std::vector<int> stages;
    for (const auto& [id, cells] : context.tables.rows(achievementTable))
        if (number(id, "target") == target) stages.push_back(id);
    // Leaves before a chain is added. Callers recognize the empty stage by its id 0.
    if (stages.empty()) return {};
    AchieveChain& chain = findOrAddChain(book, target);
    // Brings in progress made before the chain existed. For goals without records the second value
    // is 0, which changes nothing.
    chain.count = std::max(chain.count, progressFromRecords(context, player, goal));
    const size_t taken = static_cast<size_t>(chain.taken);
    AchievementItem stage;
    // With three stages and all three taken, the index 3 is limited to 2, so the last stage stays
    // visible.
    stage.achievementId = stages[std::min(taken, stages.size() - 1)];
    stage.target = target;
    const int sum = number(stage.achievementId, "sum");
    stage.currentCount = std::min(chain.count, sum);
    const bool isUnlocked = target != playerLevelTarget || book.hasLevelGifts;
    // Check this first: the count still reaches the last stage's sum after it was collected, so
    // the other branch would offer its reward again.
    if (taken >= stages.size())
        stage.state = EAchievementState::Rewarded;
    else if (chain.count >= sum && isUnlocked)
        stage.state = EAchievementState::Achieved;
    return stage;
}

// Needs the book for editing even though it just displays the list, because updateCurrentStage may
// add chains and raise counts.
static void pushAchievements(Context& context, const Player& player) {
    AchieveBook& book = context.editBook<AchieveBook>(player.id);
    std::vector<AchievementItem>& list = context.pushTo<GC_Achievement_Data_Rspd>(player.id).achievementList;
    for (const auto& [target, goal] : achievementGoals)
        if (const AchievementItem stage = updateCurrentStage(context, player, book, target, goal);
            stage.achievementId != 0 && canReachGoal(goal))
            list.push_back(stage);
}

static void pushOwnAchievements(Context& context) {
    pushAchievements(context, *context.player);
}
static const AtLogin pushOwnAchievementsHook{&pushOwnAchievements, 1};

static void sendAchievements(Context& context, const CG_Achievement_Data_Rqst& request) {
    pushOwnAchievements(context);
}
static const RegisterHandler<&sendAchievements> sendAchievementsHandler;

// `amount` is an increase for cumulative goals, and the value reached for the others, of which the
// chain keeps the highest.
static void addAchievementProgress(Context& context, Player& player, Goal goal, int amount) {
    const auto row = std::ranges::find_if(achievementGoals, [&](const auto& one) { return one.goal == goal; });
    if (row == std::end(achievementGoals) || isResident(player.id)) return;
    AchieveBook& book = context.editBook<AchieveBook>(player.id);
    AchieveChain& chain = findOrAddChain(book, row->target);
    const int before = chain.count;
    chain.count = isCumulative(goal) ? before + amount : std::max(before, amount);
    const AchievementItem stage = updateCurrentStage(context, player, book, row->target, goal);
    // Announces a stage once, when this step crosses its sum. With a sum of 10, going from 9 to 10
    // is announced, but going from 10 to 11 is not, even if the reward still waits.
    const bool isNew = before < context.tables.number(achievementTable, stage.achievementId, "sum");
    if (stage.state == EAchievementState::Achieved && isNew)
        context.pushTo<GC_Achievement_Change_Rspd>(player.id).achievement = stage;
}
static const AtGoalProgress addAchievementProgressHook{&addAchievementProgress};

static void countOpeningFightWin(Context& context, Player& player) {
    addAchievementProgress(context, player, Goal::Win, 1);
}
static const AtOpeningFightWon countOpeningFightWinHook{&countOpeningFightWin};

// Works out the current stage anew and accepts no other id. A repeated request is therefore
// refused: by then the chain has moved on, or its last stage is Rewarded.
static void collectAchievementReward(Context& context, const CG_Achievement_Reward_Rqst& request) {
    AchieveBook& book = context.editBook<AchieveBook>();
    const int target = context.tables.number(achievementTable, request.achievementId, "target");
    const auto row = std::ranges::find_if(achievementGoals, [&](const auto& one) { return one.target == target; });
    AchievementItem stage;
    if (row != std::end(achievementGoals))
        stage = updateCurrentStage(context, *context.player, book, target, row->goal);
    if (stage.achievementId != request.achievementId || stage.state != EAchievementState::Achieved)
        return context.refuse<GC_Achievement_Reward_Rspd>(EServerError::Refused, "There is nothing to collect");
    // Must precede the push below, which then contains the next stage. That one may be ready at
    // once: with sums of 10 and 20 and a count of 25, both can be collected in succession.
    ++findOrAddChain(book, target).taken;
    context.change(Amount::Gem, context.tables.number(achievementTable, request.achievementId, "award"));
    // `stage` is a copy made before `taken` rose, so its state has to be set here for the reply.
    stage.state = EAchievementState::Rewarded;
    context.reply<GC_Achievement_Reward_Rspd>().achievement = stage;
    pushOwnAchievements(context);
}
static const RegisterHandler<&collectAchievementReward> collectAchievementRewardHandler;

// ---- The level package

static constexpr int levelPackageId = 30013;  // row of the shop's table

// An empty text permits the purchase. The package can be bought once, as the flag is never
// cleared.
static std::string levelPackageRefusalReason(Context& context, const Player& player, int shopId) {
    return context.readBook<AchieveBook>(player.id).hasLevelGifts ? "You have bought this already" : "";
}

static Reward deliverLevelPackage(Context& context, Player& player, int shopId) {
    // Set the flag before pushing the achievements, so that levels reached earlier appear as
    // Achieved right away.
    context.editBook<AchieveBook>(player.id).hasLevelGifts = 1;
    pushAchievements(context, player);
    return giveReward(context, player, itemsInShopRow(context, shopId));
}
static const RegisterProduct<E_ShopType::BASE_LEVEL> levelPackageProduct{
    {&levelPackageRefusalReason, &deliverLevelPackage}};

static void fillLevelPackageOffer(Context& context, GC_Shop_Data_Rspd& shop) {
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
    // Adds the awards of the whole chain, collected or not, to the gems of the package itself. If
    // `item_sum` is 300 and two stages award 100 and 200, the offer shows 600.
    for (const auto& [id, cells] : context.tables.rows(achievementTable))
        if (context.tables.number(achievementTable, id, "target") == playerLevelTarget)
            offer.totalGem += context.tables.number(achievementTable, id, "award");
}
static const ShopPart fillLevelPackageOfferPart{&fillLevelPackageOffer};

// The debug command "deed 5" completes the current stage of the chain with target 5. "levelgifts 1" gives the level
// package.
static void runAchievementCommand(Context& context, const std::string& name, int target, bool& isHandled) {
    const auto row = std::ranges::find_if(achievementGoals, [&](const auto& one) { return one.target == target; });
    if (name == "levelgifts") {
        // Delivers directly, without asking levelPackageRefusalReason. The catalogue is sent
        // afterwards because the offer's `isBuy` has changed.
        deliverLevelPackage(context, *context.player, levelPackageId);
        sendShopCatalogue(context);
        isHandled = true;
    }
    if (name != "deed" || row == std::end(achievementGoals)) return;
    AchieveBook& book = context.editBook<AchieveBook>();
    const AchievementItem stage = updateCurrentStage(context, *context.player, book, target, row->goal);
    const int sum = context.tables.number(achievementTable, stage.achievementId, "sum");
    // A cumulative goal needs just the missing part: at 7 of 10 this adds 3. Other goals are given
    // the full sum as the value reached. `currentCount` is capped at the sum, so the difference is
    // never negative.
    addAchievementProgress(context, *context.player, row->goal,
                           isCumulative(row->goal) ? sum - stage.currentCount : sum);
    isHandled = true;
}
static const DebugCommand runAchievementCommandHook{&runAchievementCommand};

}  // namespace server
