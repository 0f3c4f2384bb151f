// The rune box is a chest that players activate and upgrade with runes. They get a new one every few hours.
#include <algorithm>
#include <cstdlib>

#include "server/goals.h"
#include "server/handlers/chests.h"

namespace server {

// Four request handlers move one record per player from Asleep through Awake to Opened: activation
// and upgrades cost runes, opening pays out the chest. Each handler first calls updateRuneBox(),
// which swaps an expired box for a fresh wooden one, so expiry needs no timer. The handlers then
// check the state, take the runes and only then change the record. Replies, refusals included,
// carry the box as runeBoxData() describes it.
static constexpr Parameter hoursPerRuneBox{50405}, maxUpgrades{50403}, runesToActivate{50401}, runesToUpgrade{50402},
    bestUpgradeChance{50404};

using State = ERuneBoxState;

namespace {
struct RuneBoxBook {
    State state = State::Asleep;
    int upgrades = 0;
    int material = 0;  // 0 wood, 1 iron, 2 gold
    // Stays 0 until the first box is made, which is how updateRuneBox() recognizes a new record.
    // It is chosen when the box is made or upgraded, so a new rank alone doesn't change it.
    int chestId = 0;
    int renewedAt = 0;  // Unix second at which the player got this box
    FIELDS(RuneBoxBook, state, upgrades, material, chestId, renewedAt)
};
}  // namespace

static constexpr int goldenMaterial = 2;
static constexpr Amount runeKinds[] = {Amount::SpriteGreen, Amount::SpriteRed, Amount::SpriteBlue,
                                       Amount::SpriteYellow};

// Returns the chest of this material for the player's rank.
static int chestForMaterial(Context& context, int material) {
    const std::string chests = context.tables.text("rank_mobile", context.player->rank, "preview_chest");
    // The cell lists ids of five digits with a separator after each, so material 1 starts at
    // offset 6, and atoi() stops at the next separator. The min() keeps substr() from throwing on
    // a shorter cell; the result is then 0.
    return std::atoi(chests.substr(std::min(static_cast<size_t>(material) * 6, chests.size())).c_str());
}

// Replaces the box when its time is over, unless the player has activated it. Returns the current box.
static RuneBoxBook& updateRuneBox(Context& context) {
    RuneBoxBook& box = context.editBook<RuneBoxBook>();
    const int duration = context.tables.parameter(hoursPerRuneBox) * 3600;
    const bool isKept = box.state == State::Awake || context.seconds() < box.renewedAt + duration;
    // An opened box also stays until its time is over, which keeps the player from getting the
    // next one early.
    if (box.chestId != 0 && isKept) return box;
    box = {};
    box.chestId = chestForMaterial(context, 0);
    // The time counts from this request, not from the end of the last box, so a player who was
    // away doesn't collect missed boxes.
    box.renewedAt = context.seconds();
    return box;
}

static RuneBoxData runeBoxData(Context& context, const RuneBoxBook& box) {
    RuneBoxData data;
    data.chestId = box.chestId;
    data.boxState = box.state;
    data.levelUpCount = box.upgrades;
    // A golden box can't be upgraded any further.
    data.levelUpCountLimit = box.material == goldenMaterial ? box.upgrades : context.tables.parameter(maxUpgrades);
    data.activeNeedGreen = data.activeNeedRed = data.activeNeedBlue = data.activeNeedYellow =
        context.tables.parameter(runesToActivate);
    data.levelUpNeedGreen = data.levelUpNeedRed = data.levelUpNeedBlue = data.levelUpNeedYellow =
        context.tables.parameter(runesToUpgrade);
    constexpr int secondsToNextRequest = 600;
    // With 4 hours per box, one renewed at second 1000 has 1000 + 14400 - 5000 = 10400 seconds
    // left at second 5000. An active box doesn't expire, so its time could drop to zero or below;
    // it reports at least 600 instead.
    data.nextRefreshTime =
        std::max(box.renewedAt + context.tables.parameter(hoursPerRuneBox) * 3600 - context.seconds(),
                 box.state == State::Awake ? secondsToNextRequest : 0);
    return data;
}

// Takes this many runes of each colour. If the player has too few, takes none and returns false.
static bool takeRunes(Context& context, int runes) {
    const RuneData& own = context.player->runes;
    // Checking the scarcest colour before the loop ensures that a refusal never takes only some of
    // the colours.
    if (std::min({own.spriteGreen, own.spriteRed, own.spriteBlue, own.spriteYellow}) < runes) return false;
    for (const Amount colour : runeKinds) context.change(colour, -runes);
    return true;
}

template <class Reply>
static void refuseWithRuneBox(Context& context, EServerError code, std::string_view why) {
    context.addRefusal<Reply>(code, why).runeBoxData = runeBoxData(context, updateRuneBox(context));
}

static void sendRuneBox(Context& context, const CG_RuneBox_Data_Rqst& request) {
    context.reply<GC_RuneBox_Data_Rspd>().runeBoxData = runeBoxData(context, updateRuneBox(context));
}
static const RegisterHandler<&sendRuneBox> sendRuneBoxHandler;

static void activateRuneBox(Context& context, const CG_RuneBox_Active_Rqst& request) {
    using Reply = GC_RuneBox_Active_Rspd;
    RuneBoxBook& box = updateRuneBox(context);
    if (box.state != State::Asleep)
        return refuseWithRuneBox<Reply>(context, EServerError::Refused, "The rune box can't do that right now");
    if (!takeRunes(context, context.tables.parameter(runesToActivate)))
        return refuseWithRuneBox<Reply>(context, EServerError::TooPoor, "Not enough runes");
    // From here on the box no longer expires, however long the player takes to open it.
    box.state = State::Awake;
    context.reply<Reply>().runeBoxData = runeBoxData(context, box);
}
static const RegisterHandler<&activateRuneBox> activateRuneBoxHandler;

static void upgradeRuneBox(Context& context, const CG_RuneBox_LevelUp_Rqst& request) {
    using Reply = GC_RuneBox_LevelUp_Rspd;
    RuneBoxBook& box = updateRuneBox(context);
    const bool possible = box.state == State::Awake && box.material < goldenMaterial &&
                          box.upgrades < context.tables.parameter(maxUpgrades);
    if (!possible)
        return refuseWithRuneBox<Reply>(context, EServerError::Refused, "The rune box can't do that right now");
    if (!takeRunes(context, context.tables.parameter(runesToUpgrade)))
        return refuseWithRuneBox<Reply>(context, EServerError::TooPoor, "Not enough runes");
    // The roll is from 0 to 99, so a chance of 15 succeeds for 0 to 14. Success skips straight to
    // gold, even from wood.
    const bool isBest =
        static_cast<int>(context.serverState.random() % 100) < context.tables.parameter(bestUpgradeChance);
    ++box.upgrades;
    // The check above keeps the material below gold, so adding 1 can't exceed it. Iron becomes
    // gold either way, but `isBest` is set only after a lucky roll.
    box.material = isBest ? goldenMaterial : box.material + 1;
    // Looks up the chest by the player's current rank, which may be higher or lower than when the
    // box was made.
    box.chestId = chestForMaterial(context, box.material);
    Reply& reply = context.reply<Reply>();
    reply.isBest = isBest;
    reply.runeBoxData = runeBoxData(context, box);
}
static const RegisterHandler<&upgradeRuneBox> upgradeRuneBoxHandler;

static void openRuneBox(Context& context, const CG_RuneBox_Open_Rqst& request) {
    using Reply = GC_RuneBox_Open_Rspd;
    RuneBoxBook& box = updateRuneBox(context);
    if (box.state != State::Awake)
        return refuseWithRuneBox<Reply>(context, EServerError::Refused, "The rune box can't do that right now");
    box.state = State::Opened;
    // The reply must exist before openChest() runs, because the client needs the chest's content
    // ahead of the new amounts.
    Reply& reply = context.reply<Reply>();
    reply.runeBoxData = runeBoxData(context, box);
    reply.chestId = box.chestId;
    reply.itemList = openChest(context, *context.player, box.chestId);
    AtGoalProgress::run(context, *context.player, Goal::RuneBox, 1);
}
static const RegisterHandler<&openRuneBox> openRuneBoxHandler;

}  // namespace server
