/*
 * Handles a player's requests to rename, to choose or buy an avatar, to save a tutorial step and
 * to redeem a gift code. Flags, steps and used codes live in the ProfileBook, owned avatars in the
 * ItemBook, and the chosen ones in the Player itself. Where something costs gems or gold, the
 * request is checked first, then paid, and the state changes only after the payment succeeded.
 * Hooks cover what happens without such a request: a new rank, an expired item and a debug
 * command.
 */
#include <algorithm>
#include <cctype>
#include <ctime>

#include "common/messages/guide.h"
#include "common/messages/lobby.h"
#include "engine/base/utf.h"
#include "server/handlers/items.h"
#include "server/handlers/player_data.h"
#include "server/names.h"

// The player's name, avatar and tutorial progress, and gift codes. Avatar frames count as avatars here.
namespace server {

static constexpr Parameter renamePrice{30004}, defaultAvatar{40001}, greenRunesInBundle{83}, redRunesInBundle{84},
    blueRunesInBundle{85}, yellowRunesInBundle{86};

namespace {
// usedCodes holds row numbers of the table "codes", not the texts, so a code that moves to another
// row counts as unused. guides has at most one entry per group.
struct ProfileBook {
    int freeNameUsed = 0;
    std::vector<int> usedCodes;
    std::vector<GuideData> guides;
    int openingPaid = 0;
    FIELDS(ProfileBook, freeNameUsed, usedCodes, guides, openingPaid)

    void initialize(Context& context) {
        if (context.options.guideStep <= 0) return;
        guides = {{1, context.options.guideStep}};
        // The configured step may lie beyond the opening fight. Without this, the next saved step
        // could pay for a fight that was skipped.
        openingPaid = 1;
    }
};
}  // namespace

// Reads group 1, which decides about the opening fight's reward. Without an entry the result is 0,
// which is below stepAfterOpeningFight, so nothing is paid yet.
int tutorialStep(Context& context) {
    for (const GuideData& guide : context.editBook<ProfileBook>().guides)
        if (guide.guideGroup == 1) return guide.guideId;
    return 0;
}

static void fillProfile(Context& context, GC_User_Data_Rspd& data) {
    const ProfileBook& book = context.editBook<ProfileBook>();
    data.canFreeName = book.freeNameUsed ? 0 : 1;
    data.guideList = book.guides;
    data.guideId = tutorialStep(context);
}
static const PlayerDataPart fillProfilePart{&fillProfile};

static void changePlayerName(Context& context, const CG_User_ChangeName_Rqst& request) {
    ProfileBook& book = context.editBook<ProfileBook>();
    const std::optional<int> length = visibleLengthIfAllowed(request.nickName);
    if (!length)
        return context.refuse<GC_User_ChangeName_Rspd>(EServerError::Refused, "Not everybody could read this name");
    // The minimum counts visible characters, the maximum UTF-16 units. A character outside the
    // basic plane takes two units, so seven of them make 14 and are refused.
    if (length < 2 || engine::utf16Length(request.nickName) > 12)
        return context.refuse<GC_User_ChangeName_Rspd>(EServerError::Refused, "A name needs 2 to 12 characters");
    const int price = book.freeNameUsed ? context.tables.parameter(renamePrice) : 0;
    // Checks and pays in one step, so it must come before the name changes. The first change of
    // name has the price 0.
    if (!context.change(Amount::Gem, -price))
        return context.refuse<GC_User_ChangeName_Rspd>(EServerError::TooPoor, "Not enough gems");
    book.freeNameUsed = 1;
    context.player->nickName = request.nickName;
    // The list of cups keeps a name of its own, so it must follow the player's.
    context.lists.setName("cups", context.player->id, request.nickName);
    context.reply<GC_User_ChangeName_Rspd>().nickName = request.nickName;
    sendPlayerData(context);  // only the first change of name is free
}
static const RegisterHandler<&changePlayerName> changePlayerNameHandler;

static constexpr const char* avatarTable = "headportrait_mobile";

static bool hasAvatar(Context& context, int avatar) {
    return context.editBook<ItemBook>().find(avatar) != nullptr;
}

static E_HeadUnlockType avatarUnlockType(Context& context, int avatar) {
    return static_cast<E_HeadUnlockType>(context.tables.number(avatarTable, avatar, "type"));
}

// Compares for equality with the highest rank: the avatars of lower ranks were due when the player
// reached those, and aren't given again.
static void giveAvatarsOfRank(Context& context, Player& player) {
    for (const auto& [avatar, cells] : context.tables.rows(avatarTable))
        if (avatarUnlockType(context, avatar) == E_HeadUnlockType::RANK &&
            context.tables.number(avatarTable, avatar, "value") == player.rankMax)
            giveItem(context, player, avatar, 1);
}
static const AtNewRank giveAvatarsOfRankHook{&giveAvatarsOfRank};

// If the player uses the expired avatar, replaces it by the default one.
static void replaceExpiredAvatar(Context& context, Player& player, int avatar) {
    if (player.head != avatar && player.headFrame != avatar) return;
    // A player needs some avatar, so the default one steps in, but they can do without a frame,
    // which 0 expresses. Both are checked, because one id is compared with both fields.
    if (player.head == avatar) player.head = context.tables.parameter(defaultAvatar);
    if (player.headFrame == avatar) player.headFrame = 0;
    GC_User_SetHead_Rspd& push = context.pushTo<GC_User_SetHead_Rspd>(player.id);
    push.head = player.head;
    push.headFrame = player.headFrame;
}
static const AtItemExpired replaceExpiredAvatarHook{&replaceExpiredAvatar};

// 0 stands for the current avatar, which is always allowed.
static bool canUseAvatar(Context& context, int avatar, int isFrame) {
    // The row must exist before its columns are read. The last condition keeps a frame from being
    // used as an avatar and the reverse.
    return avatar == 0 || (context.tables.hasRow(avatarTable, avatar) && hasAvatar(context, avatar) &&
                           context.tables.number(avatarTable, avatar, "is_frame") == isFrame);
}

// Takes both parts or none: if the frame isn't allowed, the avatar stays too. Even a refusal
// carries the values that are still in force, so that the client can show them.
static void setAvatar(Context& context, const CG_User_SetHead_Rqst& request) {
    Player& player = *context.player;
    const bool allowed = canUseAvatar(context, request.head, 0) && canUseAvatar(context, request.headFrame, 1);
    if (allowed && request.head != 0) player.head = request.head;
    if (allowed && request.headFrame != 0) player.headFrame = request.headFrame;
    GC_User_SetHead_Rspd& reply =
        allowed ? context.reply<GC_User_SetHead_Rspd>()
                : context.addRefusal<GC_User_SetHead_Rspd>(EServerError::Refused, "This one isn't yours yet");
    reply.head = player.head;
    reply.headFrame = player.headFrame;
}
static const RegisterHandler<&setAvatar> setAvatarHandler;

static void buyAvatar(Context& context, const CG_User_UnlockHead_Rqst& request) {
    const int avatar = request.head != 0 ? request.head : request.headFrame;
    const E_HeadUnlockType unlockType = avatarUnlockType(context, avatar);
    const int price = context.tables.number(avatarTable, avatar, "value");
    // The column "value" is a price only for the types GOLD and GEMS. For RANK it is a rank, so
    // the type must be checked before the payment.
    if (!context.tables.hasRow(avatarTable, avatar) || hasAvatar(context, avatar) ||
        (unlockType != E_HeadUnlockType::GOLD && unlockType != E_HeadUnlockType::GEMS))
        return context.refuse<GC_User_UnlockHead_Rspd>(EServerError::Refused, "This one isn't for sale");
    if (context.player->rankMax < context.tables.number(avatarTable, avatar, "limit_rk"))
        return context.refuse<GC_User_UnlockHead_Rspd>(EServerError::Refused, "Your rank is too low for this");
    if (!context.change(unlockType == E_HeadUnlockType::GOLD ? Amount::Coin : Amount::Gem, -price))
        return context.refuse<GC_User_UnlockHead_Rspd>(
            EServerError::TooPoor, unlockType == E_HeadUnlockType::GOLD ? "Not enough gold" : "Not enough gems");
    giveItem(context, *context.player, avatar, 1);
    GC_User_UnlockHead_Rspd& reply = context.reply<GC_User_UnlockHead_Rspd>();
    reply.head = request.head;
    reply.headFrame = request.headFrame;
}
static const RegisterHandler<&buyAvatar> buyAvatarHandler;

static void setTutorialStep(Context& context, int group, int step) {
    std::vector<GuideData>& guides = context.editBook<ProfileBook>().guides;
    const auto entry = std::ranges::find(guides, group, &GuideData::guideGroup);
    if (entry == guides.end())
        guides.push_back({group, step});
    else
        entry->guideId = step;
}

// Gives the rewards of the opening fight, once. The client plays this fight and shows the rewards itself.
static void rewardOpeningFight(Context& context) {
    ProfileBook& book = context.editBook<ProfileBook>();
    if (book.openingPaid || tutorialStep(context) < stepAfterOpeningFight) return;
    // Set before anything is given, so that a hook that led back here couldn't cause a second
    // payment.
    book.openingPaid = 1;
    AtOpeningFightWon::run(context, *context.player);
    context.change(Amount::Coin, 5);
    context.change(Amount::SpriteGreen, context.tables.parameter(greenRunesInBundle));
    context.change(Amount::SpriteRed, context.tables.parameter(redRunesInBundle));
    context.change(Amount::SpriteBlue, context.tables.parameter(blueRunesInBundle));
    context.change(Amount::SpriteYellow, context.tables.parameter(yellowRunesInBundle));
}

static void saveTutorialStep(Context& context, const CG_User_SetGuide_Rqst& request) {
    const int group = std::max(request.guideGroup, 1);
    // After the debug command "guide 99", the client continues the tutorial until the next login. Ignore its steps.
    constexpr int tutorialEnded = 99;
    if (group != 1 || tutorialStep(context) < tutorialEnded) setTutorialStep(context, group, request.guideId);
    // Must follow the saving, because it reads the stored step. A player who goes from step 9 to
    // step 10 is paid by this very request.
    rewardOpeningFight(context);
    context.reply<GC_User_SetGuide_Rspd>();
}
static const RegisterHandler<&saveTutorialStep> saveTutorialStepHandler;

// The debug command "guide 99" sets the tutorial to step 99.
static void runTutorialCommand(Context& context, const std::string& name, int step, bool& isHandled) {
    if (name != "guide") return;
    // Pays nothing by itself. If the opening fight is still unpaid, the next CG_User_SetGuide_Rqst
    // pays for it, as 99 is past step 10.
    setTutorialStep(context, 1, step);
    isHandled = true;
}
static const DebugCommand runTutorialCommandHook{&runTutorialCommand};

static std::string toUpperCase(std::string text) {
    // The parameter is unsigned, because std::toupper() has undefined behaviour for negative
    // values, which bytes above 127 could become.
    std::ranges::transform(text, text.begin(), [](unsigned char c) { return static_cast<char>(std::toupper(c)); });
    return text;
}

// Returns the date as a number, such as 20240131.
static int todayAsNumber(const Context& context) {
    const std::time_t now = context.seconds();
    std::tm day{};
    gmtime_r(&now, &day);
    // std::tm counts years from 1900 and months from 0. For 31 January 2024 it holds 124, 0 and
    // 31, which gives 20240000 + 100 + 31. The day changes at midnight UTC.
    return (day.tm_year + 1900) * 10000 + (day.tm_mon + 1) * 100 + day.tm_mday;
}

static void redeemGiftCode(Context& context, const CG_ActiveCode_Reward_Rqst& request) {
    int row = 0;
    // Only the player's text is converted, so the table must hold its codes in upper case. Row 0
    // means that none matched. If two rows have the same code, the later one counts.
    for (const auto& [id, cells] : context.tables.rows("codes"))
        if (cells[1] == toUpperCase(request.activeCode)) row = id;
    const int until = context.tables.number("codes", row, "until");
    std::vector<int>& used = context.editBook<ProfileBook>().usedCodes;
    const auto refuse = [&](EGiftCodeError why) { context.refuse<GC_ActiveCode_Reward_Rspd>(why, ""); };
    if (row == 0) return refuse(EGiftCodeError::Unknown);
    if (std::ranges::count(used, row) > 0) return refuse(EGiftCodeError::Used);
    // Dates in this form compare like numbers. The last day still counts: with 20240131, the code
    // works on 31 January and is refused from 20240201 on. 0 means no end.
    if (until > 0 && todayAsNumber(context) > until) return refuse(EGiftCodeError::Expired);
    used.push_back(row);
    context.change(Amount::Coin, context.tables.number("codes", row, "coin"));
    context.change(Amount::Gem, context.tables.number("codes", row, "gem"));
    context.reply<GC_ActiveCode_Reward_Rspd>();
}
static const RegisterHandler<&redeemGiftCode> redeemGiftCodeHandler;

}  // namespace server
