// The rune box: a chest that runes wake up and upgrade, and a new one every few hours.
#include <algorithm>
#include <cstdlib>

#include "server/goals.h"
#include "server/handlers/chests.h"

namespace server {

static constexpr Parameter hoursOfABox{50405}, upgradesOfABox{50403}, runesToWake{50401}, runesToUpgrade{50402},
    chanceOfTheBest{50404};

using State = ERuneBoxState;

namespace {
struct RuneBoxBook {
    State state = State::Asleep;
    int upgrades = 0;  // made on this box
    int material = 0;  // 0 wood, 1 iron, 2 gold
    int chestId = 0;
    int renewedAt = 0;  // Unix second at which this box came
    FIELDS(RuneBoxBook, state, upgrades, material, chestId, renewedAt)
};
}  // namespace

static constexpr int best = 2;
static constexpr Amount colours[] = {Amount::SpriteGreen, Amount::SpriteRed, Amount::SpriteBlue, Amount::SpriteYellow};

// The player's rank decides what is in it, as with chests won in fights.
static int chestOf(Context& context, int material) {
    const std::string chests = context.tables.text("rank_mobile", context.player->rank, "preview_chest");
    return std::atoi(chests.substr(std::min(static_cast<size_t>(material) * 6, chests.size())).c_str());
}

// One that runes have woken waits until it is opened.
static RuneBoxBook& currentBox(Context& context) {
    RuneBoxBook& box = context.book<RuneBoxBook>();
    const int lasts = context.tables.parameter(hoursOfABox) * 3600;
    const bool isKept = box.state == State::Awake || context.seconds() < box.renewedAt + lasts;
    if (box.chestId != 0 && isKept) return box;
    box = {};
    box.chestId = chestOf(context, 0);
    box.renewedAt = context.seconds();
    return box;
}

static RuneBoxData shown(Context& context, const RuneBoxBook& box) {
    RuneBoxData data;
    data.chestId = box.chestId;
    data.boxState = box.state;
    data.levelUpCount = box.upgrades;
    // Beyond gold there is nothing.
    data.levelUpCountLimit = box.material == best ? box.upgrades : context.tables.parameter(upgradesOfABox);
    data.activeNeedGreen = data.activeNeedRed = data.activeNeedBlue = data.activeNeedYellow =
        context.tables.parameter(runesToWake);
    data.levelUpNeedGreen = data.levelUpNeedRed = data.levelUpNeedBlue = data.levelUpNeedYellow =
        context.tables.parameter(runesToUpgrade);
    constexpr int untilHeAsksAgain = 600;
    data.nextRefreshTime = std::max(box.renewedAt + context.tables.parameter(hoursOfABox) * 3600 - context.seconds(),
                                    box.state == State::Awake ? untilHeAsksAgain : 0);
    return data;
}

// So many runes of each colour, or none.
static bool pay(Context& context, int runes) {
    const RuneData& own = context.player->runes;
    if (std::min({own.spriteGreen, own.spriteRed, own.spriteBlue, own.spriteYellow}) < runes) return false;
    for (const Amount colour : colours) context.change(colour, -runes);
    return true;
}

template <class Reply>
static void refuse(Context& context, EServerError code, std::string_view why) {
    context.refuse<Reply>(code, why).runeBoxData = shown(context, currentBox(context));
}

static void sendBox(Context& context, const CG_RuneBox_Data_Rqst& request) {
    context.reply<GC_RuneBox_Data_Rspd>().runeBoxData = shown(context, currentBox(context));
}
static const Handles<&sendBox> boxData;

static void wake(Context& context, const CG_RuneBox_Active_Rqst& request) {
    using Reply = GC_RuneBox_Active_Rspd;
    RuneBoxBook& box = currentBox(context);
    if (box.state != State::Asleep) return refuse<Reply>(context, EServerError::Refused, "The box can't do that now");
    if (!pay(context, context.tables.parameter(runesToWake)))
        return refuse<Reply>(context, EServerError::TooPoor, "Not enough runes");
    box.state = State::Awake;
    context.reply<Reply>().runeBoxData = shown(context, box);
}
static const Handles<&wake> active;

static void upgrade(Context& context, const CG_RuneBox_LevelUp_Rqst& request) {
    using Reply = GC_RuneBox_LevelUp_Rspd;
    RuneBoxBook& box = currentBox(context);
    const bool possible =
        box.state == State::Awake && box.material < best && box.upgrades < context.tables.parameter(upgradesOfABox);
    if (!possible) return refuse<Reply>(context, EServerError::Refused, "The box can't do that now");
    if (!pay(context, context.tables.parameter(runesToUpgrade)))
        return refuse<Reply>(context, EServerError::TooPoor, "Not enough runes");
    const bool isBest = static_cast<int>(context.world.chance() % 100) < context.tables.parameter(chanceOfTheBest);
    ++box.upgrades;
    box.material = isBest ? best : box.material + 1;
    box.chestId = chestOf(context, box.material);
    Reply& reply = context.reply<Reply>();
    reply.isBest = isBest;
    reply.runeBoxData = shown(context, box);
}
static const Handles<&upgrade> upgrading;

static void openBox(Context& context, const CG_RuneBox_Open_Rqst& request) {
    using Reply = GC_RuneBox_Open_Rspd;
    RuneBoxBook& box = currentBox(context);
    if (box.state != State::Awake) return refuse<Reply>(context, EServerError::Refused, "The box can't do that now");
    box.state = State::Opened;
    Reply& reply = context.reply<Reply>();
    reply.runeBoxData = shown(context, box);
    reply.chestId = box.chestId;
    reply.itemList = openChest(context, *context.player, box.chestId);
    AtGoal::run(context, *context.player, Goal::RuneBox, 1);
}
static const Handles<&openBox> openingBox;

}  // namespace server
