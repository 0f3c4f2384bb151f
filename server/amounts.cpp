/*
 * Changes a stored number through Context::change(), which looks it up by kind, refuses to go
 * below zero, stores the result, pushes it to the player and runs the hooks. Gained experience can
 * then raise the level, and a change of cups moves the rank. Both do so by further calls of
 * change(), so their effects are pushed and hooked like the first one. Rune limits aren't stored
 * but computed from the level, talents and subscription, and pushed when a level up alters them.
 */
#include <algorithm>

#include "common/messages/player.h"
#include "server/goals.h"
#include "server/handler.h"
#include "server/handlers/items.h"
#include "server/handlers/player_data.h"
#include "server/handlers/subscriptions.h"
#include "server/handlers/talents.h"

// Changes a player's amounts, such as gold and cups, and what depends on them, such as the level and the rank.
namespace server {

static int* findAmount(Player& player, Amount kind) {
    switch (kind) {
        case Amount::Exp:
            return &player.exp;
        case Amount::Level:
            return &player.level;
        case Amount::Rank:
            return &player.rank;
        case Amount::Coin:
            return &player.coin;
        case Amount::Gem:
            return &player.gem;
        case Amount::Cup:
            return &player.cup;
        case Amount::SpriteGreen:
            return &player.runes.spriteGreen;
        case Amount::SpriteRed:
            return &player.runes.spriteRed;
        case Amount::SpriteBlue:
            return &player.runes.spriteBlue;
        case Amount::SpriteYellow:
            return &player.runes.spriteYellow;
        case Amount::ChestKey:
            return &player.chestKeys;
        case Amount::GuildCoin:
            return &player.guildCoin;
        // Kinds without a stored number, such as the rune limits, end here, and change() returns
        // false for them.
        default:
            return nullptr;
    }
}

static bool isRune(Amount kind) {
    return kind == Amount::SpriteGreen || kind == Amount::SpriteRed || kind == Amount::SpriteBlue ||
           kind == Amount::SpriteYellow;
}

static void pushAmountChange(Context& context, const Player& player, Amount kind, int from, int to, int reason) {
    GC_User_DataChange_Rspd& push = context.pushTo<GC_User_DataChange_Rspd>(player.id);
    push.dataType = kind;
    push.oldValue = from;
    push.changeValue = to - from;
    push.newValue = to;
    push.changeReason = reason;
}

int runeLimit(Context& context, const Player& player) {
    static constexpr Parameter forSubscribers{11005};
    return context.tables.number("base_mobile", player.level, "stone_max") +
           totalTalentEffect(context, player.id, TalentEffect::RuneLimit) +
           (isSubscriber(context, player.id) ? context.tables.parameter(forSubscribers) : 0);
}

// The caller must take `before` ahead of the change, as runeLimit() reads the player's present
// level. All four colours share one limit, so they get equal numbers.
void pushRuneLimitChange(Context& context, const Player& player, int before, int reason) {
    const int now = runeLimit(context, player);
    for (const Amount kind :
         {Amount::SpriteGreenLimit, Amount::SpriteRedLimit, Amount::SpriteBlueLimit, Amount::SpriteYellowLimit})
        if (now != before) pushAmountChange(context, player, kind, before, now, reason);
}

// Experience is counted from the last level up, so each level up subtracts the experience that it needed.
static void levelUpIfPossible(Context& context, Player& player, int reason) {
    for (;;) {
        const int needed = context.tables.number("base_mobile", player.level, "exp");
        // A need of zero or less ends the climb; otherwise the loop wouldn't stop at such a level.
        // With 130 experience and a need of 100, one level is gained and the remaining 30 are
        // tested against the next need.
        if (needed <= 0 || player.exp < needed) return;
        context.change(player, Amount::Exp, -needed, reason);
        const int room = runeLimit(context, player);
        context.change(player, Amount::Level, 1, reason);
        pushRuneLimitChange(context, player, room, reason);
        AtGoalProgress::run(context, player, Goal::PlayerLevel, player.level);
    }
}

// Returns the highest id whose need is met, whatever the order of the rows, and at least 1.
int rankForCups(Context& context, int cups) {
    int rank = 1;
    for (const auto& [id, cells] : context.tables.rows("rank_mobile"))
        if (cups >= context.tables.number("rank_mobile", id, "cup")) rank = std::max(rank, id);
    return rank;
}

static void updateRank(Context& context, Player& player, int reason) {
    context.change(player, Amount::Rank, rankForCups(context, player.cup) - player.rank, reason);
    // rankMax doesn't fall with the rank, so each rank pays its gold once. A rise from 3 to 5 pays
    // for 4 and 5; falling to 4 and returning to 5 pays nothing. It is raised before the hooks
    // run, so a nested change of cups can't pay for the same rank again.
    while (player.rankMax < player.rank) {
        ++player.rankMax;
        context.change(player, Amount::Coin, context.tables.number("rank_mobile", player.rankMax, "gold"), reason);
        AtNewRank::run(context, player);
        AtGoalProgress::run(context, player, Goal::Rank, player.rankMax);
    }
}

bool Context::change(Player& anyPlayer, Amount kind, int by, int reason) {
    int* const amount = findAmount(anyPlayer, kind);
    if (!amount || *amount + int64_t{by} < 0) return false;
    const int from = *amount;
    // Added in 64 bits, as the sum may not fit an int, and capped at the largest int. The push
    // then reports the difference that was really made.
    const int to = static_cast<int>(std::min<int64_t>(from + int64_t{by}, INT32_MAX));
    if (to == from) return true;
    *amount = to;
    pushAmountChange(*this, anyPlayer, kind, from, to, reason);
    AtAmountChanged::run(*this, anyPlayer, kind, to - from);
    // The client also lists keys among the items.
    if (kind == Amount::ChestKey)
        pushTo<GC_Item_Change_Rspd>(anyPlayer.id).item = {static_cast<int>(EItemId::ChestKey), to};
    // Only gains lead here, so the subtraction in levelUpIfPossible() doesn't start a second loop.
    if (kind == Amount::Exp && by > 0) levelUpIfPossible(*this, anyPlayer, reason);
    if (kind == Amount::Cup) {
        lists.set("cups", anyPlayer.id, to);
        updateRank(*this, anyPlayer, reason);
    }
    if (kind == Amount::Coin && by > 0) AtGoalProgress::run(*this, anyPlayer, Goal::Gold, by);
    if (isRune(kind) && by < 0) AtGoalProgress::run(*this, anyPlayer, Goal::Rune, -by);
    return true;
}

}  // namespace server
