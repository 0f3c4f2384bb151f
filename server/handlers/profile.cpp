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

    void begin(Visit& visit) {
        if (visit.options.guideStep <= 0) return;
        guides = {{1, visit.options.guideStep}};
        openingPaid = 1;
    }
};
}  // namespace

int guideStep(Visit& visit) {
    for (const GuideData& guide : visit.book<ProfileBook>().guides)
        if (guide.guideGroup == 1) return guide.guideId;
    return 0;
}

static void tellProfile(Visit& visit, GC_User_Data_Rspd& data) {
    const ProfileBook& book = visit.book<ProfileBook>();
    data.canFreeName = book.freeNameUsed ? 0 : 1;
    data.guideList = book.guides;
    data.guideId = guideStep(visit);
}
static const PlayerDataPart profilePart{&tellProfile};

static void changeName(Visit& visit, const CG_User_ChangeName_Rqst& request) {
    ProfileBook& book = visit.book<ProfileBook>();
    const int shown = shownCharacters(request.nickName);
    if (shown < 0) {
        visit.refuse<GC_User_ChangeName_Rspd>(EServerError::Refused, "Not everybody could read this name");
        return;
    }
    if (shown < 2 || engine::utf16Length(request.nickName) > 12) {
        visit.refuse<GC_User_ChangeName_Rspd>(EServerError::Refused, "A name has 2 to 12 letters");
        return;
    }
    const int price = book.freeNameUsed ? visit.tables.parameter(priceOfName) : 0;
    if (!visit.change(Amount::Gem, -price)) {
        visit.refuse<GC_User_ChangeName_Rspd>(EServerError::TooPoor, "Not enough gems");
        return;
    }
    book.freeNameUsed = 1;
    visit.player->nickName = request.nickName;
    visit.lists.name("cups", visit.player->id, request.nickName);
    visit.answer<GC_User_ChangeName_Rspd>().nickName = request.nickName;
    tellPlayerData(visit);  // the next one isn't free
}
static const Handles<&changeName> name;

static constexpr const char* portraits = "headportrait_mobile";

static bool owns(Visit& visit, int portrait) {
    return visit.book<ItemBook>().find(portrait) != nullptr;
}

static E_HeadUnlockType howToGet(Visit& visit, int portrait) {
    return static_cast<E_HeadUnlockType>(visit.tables.number(portraits, portrait, "type"));
}

// Some come with a rank.
static void giveHeads(Visit& visit, Player& whose) {
    if (const Tables::Table* table = visit.tables.find(portraits))
        for (const auto& [portrait, cells] : table->rows)
            if (howToGet(visit, portrait) == E_HeadUnlockType::RANK &&
                visit.tables.number(portraits, portrait, "value") == whose.rankMax)
                give(visit, whose, portrait, 1);
}
static const AtNewRank headsOfRank{&giveHeads};

// Whoever wears it goes on without.
static void undress(Visit& visit, Player& whose, int portrait) {
    if (whose.head != portrait && whose.headFrame != portrait) return;
    if (whose.head == portrait) whose.head = visit.tables.parameter(usualAvatar);
    if (whose.headFrame == portrait) whose.headFrame = 0;
    GC_User_SetHead_Rspd& worn = visit.tell<GC_User_SetHead_Rspd>(whose.id);
    worn.head = whose.head;
    worn.headFrame = whose.headFrame;
}
static const AtLoss undressing{&undress};

// 0 keeps the present one.
static bool canWear(Visit& visit, int portrait, int isFrame) {
    return portrait == 0 || (visit.tables.hasRow(portraits, portrait) && owns(visit, portrait) &&
                             visit.tables.number(portraits, portrait, "is_frame") == isFrame);
}

static void setHead(Visit& visit, const CG_User_SetHead_Rqst& request) {
    Player& player = *visit.player;
    const bool allowed = canWear(visit, request.head, 0) && canWear(visit, request.headFrame, 1);
    if (allowed && request.head != 0) player.head = request.head;
    if (allowed && request.headFrame != 0) player.headFrame = request.headFrame;
    GC_User_SetHead_Rspd& reply =
        allowed ? visit.answer<GC_User_SetHead_Rspd>()
                : visit.refuse<GC_User_SetHead_Rspd>(EServerError::Refused, "This one isn't yours yet");
    reply.head = player.head;
    reply.headFrame = player.headFrame;
}
static const Handles<&setHead> head;

static void unlockHead(Visit& visit, const CG_User_UnlockHead_Rqst& request) {
    const int portrait = request.head != 0 ? request.head : request.headFrame;
    const E_HeadUnlockType how = howToGet(visit, portrait);
    const int price = visit.tables.number(portraits, portrait, "value");
    if (!visit.tables.hasRow(portraits, portrait) || owns(visit, portrait) ||
        (how != E_HeadUnlockType::GOLD && how != E_HeadUnlockType::GEMS)) {
        visit.refuse<GC_User_UnlockHead_Rspd>(EServerError::Refused, "This one isn't for sale");
        return;
    }
    if (visit.player->rankMax < visit.tables.number(portraits, portrait, "limit_rk")) {
        visit.refuse<GC_User_UnlockHead_Rspd>(EServerError::Refused, "Your rank is too low for this");
        return;
    }
    if (!visit.change(how == E_HeadUnlockType::GOLD ? Amount::Coin : Amount::Gem, -price)) {
        visit.refuse<GC_User_UnlockHead_Rspd>(EServerError::TooPoor,
                                              how == E_HeadUnlockType::GOLD ? "Not enough gold" : "Not enough gems");
        return;
    }
    give(visit, *visit.player, portrait, 1);
    GC_User_UnlockHead_Rspd& reply = visit.answer<GC_User_UnlockHead_Rspd>();
    reply.head = request.head;
    reply.headFrame = request.headFrame;
}
static const Handles<&unlockHead> unlock;

static void noteGuide(Visit& visit, int group, int step) {
    std::vector<GuideData>& guides = visit.book<ProfileBook>().guides;
    const auto known = std::ranges::find(guides, group, &GuideData::guideGroup);
    if (known == guides.end())
        guides.push_back({group, step});
    else
        known->guideId = step;
}

// The client shows what the opening fight brings, and nobody else pays it.
static void payOpening(Visit& visit) {
    ProfileBook& book = visit.book<ProfileBook>();
    if (book.openingPaid || guideStep(visit) < afterOpening) return;
    book.openingPaid = 1;
    AtOpeningWon::run(visit, *visit.player);
    visit.change(Amount::Coin, 5);
    visit.change(Amount::SpriteGreen, visit.tables.parameter(greenInABundle));
    visit.change(Amount::SpriteRed, visit.tables.parameter(redInABundle));
    visit.change(Amount::SpriteBlue, visit.tables.parameter(blueInABundle));
    visit.change(Amount::SpriteYellow, visit.tables.parameter(yellowInABundle));
}

static void setGuide(Visit& visit, const CG_User_SetGuide_Rqst& request) {
    noteGuide(visit, std::max(request.guideGroup, 1), request.guideId);
    payOpening(visit);
    visit.answer<GC_User_SetGuide_Rspd>();
}
static const Handles<&setGuide> guide;

// "guide 99"
static void jumpInGuide(Visit& visit, const std::string& name, int step, bool& known) {
    if (name != "guide") return;
    noteGuide(visit, 1, step);
    known = true;
}
static const DebugCommand jump{&jumpInGuide};

static std::string upper(std::string text) {
    std::ranges::transform(text, text.begin(), [](unsigned char c) { return static_cast<char>(std::toupper(c)); });
    return text;
}

// As YYYYMMDD.
static int today(const Visit& visit) {
    const std::time_t now = visit.seconds();
    std::tm day{};
    gmtime_r(&now, &day);
    return (day.tm_year + 1900) * 10000 + (day.tm_mon + 1) * 100 + day.tm_mday;
}

static void redeem(Visit& visit, const CG_ActiveCode_Reward_Rqst& request) {
    const Tables::Table* codes = visit.tables.find("codes");
    int row = 0;
    if (codes)
        for (const auto& [id, cells] : codes->rows)
            if (cells[1] == upper(request.activeCode)) row = id;
    const int until = visit.tables.number("codes", row, "until");
    std::vector<int>& used = visit.book<ProfileBook>().usedCodes;
    const auto refuse = [&](EGiftCodeError why) { visit.refuse<GC_ActiveCode_Reward_Rspd>(why, ""); };
    if (row == 0) return refuse(EGiftCodeError::Unknown);
    if (std::ranges::count(used, row) > 0) return refuse(EGiftCodeError::Used);
    if (until > 0 && today(visit) > until) return refuse(EGiftCodeError::Expired);
    used.push_back(row);
    visit.change(Amount::Coin, visit.tables.number("codes", row, "coin"));
    visit.change(Amount::Gem, visit.tables.number("codes", row, "gem"));
    visit.answer<GC_ActiveCode_Reward_Rspd>();
}
static const Handles<&redeem> codes;

}  // namespace server
