#include <algorithm>

#include "common/messages/player.h"
#include "server/goals.h"
#include "server/handler.h"
#include "server/handlers/items.h"
#include "server/handlers/player_data.h"
#include "server/handlers/talents.h"

// Gold, cups, runes and the rest: what a player has of them, and what follows when they change.
namespace server {

static int* amountOf(Player& player, Amount kind) {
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
        default:
            return nullptr;
    }
}

static bool isRune(Amount kind) {
    return kind == Amount::SpriteGreen || kind == Amount::SpriteRed || kind == Amount::SpriteBlue ||
           kind == Amount::SpriteYellow;
}

static void push(Context& context, const Player& player, Amount kind, int from, int to, int reason) {
    GC_User_DataChange_Rspd& push = context.pushTo<GC_User_DataChange_Rspd>(player.id);
    push.dataType = kind;
    push.oldValue = from;
    push.changeValue = to - from;
    push.newValue = to;
    push.changeReason = reason;
}

int runeRoom(Context& context, const Player& player) {
    static constexpr Parameter forSubscribers{11005};
    bool privileged = false;
    AskPrivilege::run(context, player, privileged);
    return context.tables.number("base_mobile", player.level, "stone_max") +
           talentValue(context, player.id, TalentEffect::RuneRoom) +
           (privileged ? context.tables.parameter(forSubscribers) : 0);
}

void tellRuneRoom(Context& context, const Player& player, int before, int reason) {
    const int now = runeRoom(context, player);
    for (const Amount kind :
         {Amount::SpriteGreenLimit, Amount::SpriteRedLimit, Amount::SpriteBlueLimit, Amount::SpriteYellowLimit})
        if (now != before) push(context, player, kind, before, now, reason);
}

// Experience counts from the last level on, so a new level uses it up.
static void growUp(Context& context, Player& player, int reason) {
    for (;;) {
        const int needed = context.tables.number("base_mobile", player.level, "exp");
        if (needed <= 0 || player.exp < needed) return;
        context.change(player, Amount::Exp, -needed, reason);
        const int room = runeRoom(context, player);
        context.change(player, Amount::Level, 1, reason);
        tellRuneRoom(context, player, room, reason);
        AtGoal::run(context, player, Goal::PlayerLevel, player.level);
    }
}

static void findRank(Context& context, Player& player, int reason) {
    int rank = 1;
    if (const Tables::Table* ranks = context.tables.find("rank_mobile"))
        for (const auto& [id, cells] : ranks->rows)
            if (player.cup >= context.tables.number("rank_mobile", id, "cup")) rank = std::max(rank, id);
    context.change(player, Amount::Rank, rank - player.rank, reason);
    while (player.rankMax < player.rank) {
        ++player.rankMax;
        context.change(player, Amount::Coin, context.tables.number("rank_mobile", player.rankMax, "gold"), reason);
        AtNewRank::run(context, player);
        AtGoal::run(context, player, Goal::Rank, player.rankMax);
    }
}

bool Context::change(Player& whose, Amount kind, int by, int reason) {
    int* const amount = amountOf(whose, kind);
    if (!amount || *amount + int64_t{by} < 0) return false;
    const int from = *amount;
    const int to = static_cast<int>(std::min<int64_t>(from + int64_t{by}, INT32_MAX));
    if (to == from) return true;
    *amount = to;
    push(*this, whose, kind, from, to, reason);
    AtChange::run(*this, whose, kind, to - from);
    // The client counts keys among the items, too.
    if (kind == Amount::ChestKey)
        pushTo<GC_Item_Change_Rspd>(whose.id).item = {static_cast<int>(EItemId::ChestKey), to};
    if (kind == Amount::Exp && by > 0) growUp(*this, whose, reason);
    if (kind == Amount::Cup) {
        lists.set("cups", whose.id, to);
        findRank(*this, whose, reason);
    }
    if (kind == Amount::Coin && by > 0) AtGoal::run(*this, whose, Goal::Gold, by);
    if (isRune(kind) && by < 0) AtGoal::run(*this, whose, Goal::Rune, -by);
    return true;
}

// Players of a time before there were lists.
static void listAll(Context& context) {
    if (context.lists.count("cups") > 0) return;
    for (const std::string& id : context.players.all()) {
        const Player& player = context.readBook<Player>(id);
        context.lists.set("cups", id, player.cup);
        context.lists.name("cups", id, player.nickName);
    }
}
static const AtStart listing{&listAll};

}  // namespace server
