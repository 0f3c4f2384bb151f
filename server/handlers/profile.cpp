#include <algorithm>
#include <cctype>
#include <ctime>

#include "common/messages/guide.h"
#include "common/messages/lobby.h"
#include "engine/base/utf.h"
#include "server/handlers/items.h"
#include "server/handlers/player_data.h"
#include "server/names.h"

// How a player appears to others, what he has learned, and gifts by code.
namespace server {

static constexpr Parameter priceOfName{30004}, usualAvatar{40001}, greenInABundle{83}, redInABundle{84},
    blueInABundle{85}, yellowInABundle{86};

namespace {
struct ProfileBook {
    int freeNameUsed = 0;
    std::vector<int> usedCodes;
    std::vector<GuideData> guides;
    int openingPaid = 0;
    FIELDS(ProfileBook, freeNameUsed, usedCodes, guides, openingPaid)

    void begin(Context& context) {
        if (context.options.guideStep <= 0) return;
        guides = {{1, context.options.guideStep}};
        openingPaid = 1;
    }
};
}  // namespace

int guideStep(Context& context) {
    for (const GuideData& guide : context.book<ProfileBook>().guides)
        if (guide.guideGroup == 1) return guide.guideId;
    return 0;
}

static void tellProfile(Context& context, GC_User_Data_Rspd& data) {
    const ProfileBook& book = context.book<ProfileBook>();
    data.canFreeName = book.freeNameUsed ? 0 : 1;
    data.guideList = book.guides;
    data.guideId = guideStep(context);
}
static const PlayerDataPart profilePart{&tellProfile};

static void changeName(Context& context, const CG_User_ChangeName_Rqst& request) {
    ProfileBook& book = context.book<ProfileBook>();
    const int shown = shownCharacters(request.nickName);
    if (shown < 0) {
        context.refuse<GC_User_ChangeName_Rspd>(EServerError::Refused, "Not everybody could read this name");
        return;
    }
    if (shown < 2 || engine::utf16Length(request.nickName) > 12) {
        context.refuse<GC_User_ChangeName_Rspd>(EServerError::Refused, "A name has 2 to 12 letters");
        return;
    }
    const int price = book.freeNameUsed ? context.tables.parameter(priceOfName) : 0;
    if (!context.change(Amount::Gem, -price)) {
        context.refuse<GC_User_ChangeName_Rspd>(EServerError::TooPoor, "Not enough gems");
        return;
    }
    book.freeNameUsed = 1;
    context.player->nickName = request.nickName;
    context.lists.name("cups", context.player->id, request.nickName);
    context.reply<GC_User_ChangeName_Rspd>().nickName = request.nickName;
    tellPlayerData(context);  // the next one isn't free
}
static const Handles<&changeName> name;

static constexpr const char* portraits = "headportrait_mobile";

static bool owns(Context& context, int portrait) {
    return context.book<ItemBook>().find(portrait) != nullptr;
}

static E_HeadUnlockType howToGet(Context& context, int portrait) {
    return static_cast<E_HeadUnlockType>(context.tables.number(portraits, portrait, "type"));
}

// Some come with a rank.
static void giveHeads(Context& context, Player& whose) {
    if (const Tables::Table* table = context.tables.find(portraits))
        for (const auto& [portrait, cells] : table->rows)
            if (howToGet(context, portrait) == E_HeadUnlockType::RANK &&
                context.tables.number(portraits, portrait, "value") == whose.rankMax)
                give(context, whose, portrait, 1);
}
static const AtNewRank headsOfRank{&giveHeads};

// Whoever wears it goes on without.
static void undress(Context& context, Player& whose, int portrait) {
    if (whose.head != portrait && whose.headFrame != portrait) return;
    if (whose.head == portrait) whose.head = context.tables.parameter(usualAvatar);
    if (whose.headFrame == portrait) whose.headFrame = 0;
    GC_User_SetHead_Rspd& worn = context.pushTo<GC_User_SetHead_Rspd>(whose.id);
    worn.head = whose.head;
    worn.headFrame = whose.headFrame;
}
static const AtLoss undressing{&undress};

// 0 keeps the present one.
static bool canWear(Context& context, int portrait, int isFrame) {
    return portrait == 0 || (context.tables.hasRow(portraits, portrait) && owns(context, portrait) &&
                             context.tables.number(portraits, portrait, "is_frame") == isFrame);
}

static void setHead(Context& context, const CG_User_SetHead_Rqst& request) {
    Player& player = *context.player;
    const bool allowed = canWear(context, request.head, 0) && canWear(context, request.headFrame, 1);
    if (allowed && request.head != 0) player.head = request.head;
    if (allowed && request.headFrame != 0) player.headFrame = request.headFrame;
    GC_User_SetHead_Rspd& reply =
        allowed ? context.reply<GC_User_SetHead_Rspd>()
                : context.refuse<GC_User_SetHead_Rspd>(EServerError::Refused, "This one isn't yours yet");
    reply.head = player.head;
    reply.headFrame = player.headFrame;
}
static const Handles<&setHead> head;

static void unlockHead(Context& context, const CG_User_UnlockHead_Rqst& request) {
    const int portrait = request.head != 0 ? request.head : request.headFrame;
    const E_HeadUnlockType how = howToGet(context, portrait);
    const int price = context.tables.number(portraits, portrait, "value");
    if (!context.tables.hasRow(portraits, portrait) || owns(context, portrait) ||
        (how != E_HeadUnlockType::GOLD && how != E_HeadUnlockType::GEMS)) {
        context.refuse<GC_User_UnlockHead_Rspd>(EServerError::Refused, "This one isn't for sale");
        return;
    }
    if (context.player->rankMax < context.tables.number(portraits, portrait, "limit_rk")) {
        context.refuse<GC_User_UnlockHead_Rspd>(EServerError::Refused, "Your rank is too low for this");
        return;
    }
    if (!context.change(how == E_HeadUnlockType::GOLD ? Amount::Coin : Amount::Gem, -price)) {
        context.refuse<GC_User_UnlockHead_Rspd>(EServerError::TooPoor,
                                                how == E_HeadUnlockType::GOLD ? "Not enough gold" : "Not enough gems");
        return;
    }
    give(context, *context.player, portrait, 1);
    GC_User_UnlockHead_Rspd& reply = context.reply<GC_User_UnlockHead_Rspd>();
    reply.head = request.head;
    reply.headFrame = request.headFrame;
}
static const Handles<&unlockHead> unlock;

static void noteGuide(Context& context, int group, int step) {
    std::vector<GuideData>& guides = context.book<ProfileBook>().guides;
    const auto known = std::ranges::find(guides, group, &GuideData::guideGroup);
    if (known == guides.end())
        guides.push_back({group, step});
    else
        known->guideId = step;
}

// The client shows what the opening fight brings, and nobody else pays it.
static void payOpening(Context& context) {
    ProfileBook& book = context.book<ProfileBook>();
    if (book.openingPaid || guideStep(context) < afterOpening) return;
    book.openingPaid = 1;
    AtOpeningWon::run(context, *context.player);
    context.change(Amount::Coin, 5);
    context.change(Amount::SpriteGreen, context.tables.parameter(greenInABundle));
    context.change(Amount::SpriteRed, context.tables.parameter(redInABundle));
    context.change(Amount::SpriteBlue, context.tables.parameter(blueInABundle));
    context.change(Amount::SpriteYellow, context.tables.parameter(yellowInABundle));
}

static void setGuide(Context& context, const CG_User_SetGuide_Rqst& request) {
    noteGuide(context, std::max(request.guideGroup, 1), request.guideId);
    payOpening(context);
    context.reply<GC_User_SetGuide_Rspd>();
}
static const Handles<&setGuide> guide;

// "guide 99"
static void jumpInGuide(Context& context, const std::string& name, int step, bool& known) {
    if (name != "guide") return;
    noteGuide(context, 1, step);
    known = true;
}
static const DebugCommand jump{&jumpInGuide};

static std::string upper(std::string text) {
    std::ranges::transform(text, text.begin(), [](unsigned char c) { return static_cast<char>(std::toupper(c)); });
    return text;
}

// As YYYYMMDD.
static int today(const Context& context) {
    const std::time_t now = context.seconds();
    std::tm day{};
    gmtime_r(&now, &day);
    return (day.tm_year + 1900) * 10000 + (day.tm_mon + 1) * 100 + day.tm_mday;
}

static void redeem(Context& context, const CG_ActiveCode_Reward_Rqst& request) {
    const Tables::Table* codes = context.tables.find("codes");
    int row = 0;
    if (codes)
        for (const auto& [id, cells] : codes->rows)
            if (cells[1] == upper(request.activeCode)) row = id;
    const int until = context.tables.number("codes", row, "until");
    std::vector<int>& used = context.book<ProfileBook>().usedCodes;
    const auto refuse = [&](EGiftCodeError why) { context.refuse<GC_ActiveCode_Reward_Rspd>(why, ""); };
    if (row == 0) return refuse(EGiftCodeError::Unknown);
    if (std::ranges::count(used, row) > 0) return refuse(EGiftCodeError::Used);
    if (until > 0 && today(context) > until) return refuse(EGiftCodeError::Expired);
    used.push_back(row);
    context.change(Amount::Coin, context.tables.number("codes", row, "coin"));
    context.change(Amount::Gem, context.tables.number("codes", row, "gem"));
    context.reply<GC_ActiveCode_Reward_Rspd>();
}
static const Handles<&redeem> codes;

}  // namespace server
