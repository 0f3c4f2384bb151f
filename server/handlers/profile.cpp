#include <algorithm>
#include <cctype>
#include <ctime>

#include "common/messages/guide.h"
#include "common/messages/lobby.h"
#include "engine/base/utf.h"
#include "server/handlers/player_data.h"

// How a player appears to others, what he has learned, and gifts by code.
namespace server {

static constexpr int refused = 1, tooPoor = 2;

static void changeName(Visit& visit, const CG_User_ChangeName_Rqst& request) {
    const int length = engine::utf16Length(request.nickName);
    const bool readable = std::ranges::none_of(request.nickName, [](char c) { return c >= 0 && c < ' '; });
    if (length < 2 || length > 12 || !readable) {
        visit.answer<GC_User_ChangeName_Rspd>(refused, "A name has 2 to 12 letters");
        return;
    }
    const int price = visit.player->freeNameUsed ? visit.tables.parameter(30004) : 0;
    if (price > 0 && !visit.change(Amount::Gem, -price)) {
        visit.answer<GC_User_ChangeName_Rspd>(tooPoor, "Not enough gems");
        return;
    }
    visit.player->freeNameUsed = 1;
    visit.player->nickName = request.nickName;
    visit.answer<GC_User_ChangeName_Rspd>().nickName = request.nickName;
    tellPlayerData(visit, *visit.player);  // the next one isn't free
}
static const Handles<&changeName> name;

static constexpr const char* portraits = "headportrait_mobile";
enum HowToGet { FromStart = 0, ByRank = 1, ForGold = 2, ForGems = 3 };

static bool owns(Visit& visit, int portrait) {
    if (std::ranges::count(visit.player->heads, portrait) > 0) return true;
    const int how = visit.tables.number(portraits, portrait, "type");
    return how == FromStart || (how == ByRank && visit.player->rankMax >= visit.tables.number(portraits, portrait, "value"));
}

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
        visit.answer<GC_User_SetHead_Rspd>(allowed ? 0 : refused, allowed ? "" : "This one isn't yours yet");
    reply.head = player.head;
    reply.headFrame = player.headFrame;
}
static const Handles<&setHead> head;

static void unlockHead(Visit& visit, const CG_User_UnlockHead_Rqst& request) {
    const int portrait = request.head != 0 ? request.head : request.headFrame;
    const int how = visit.tables.number(portraits, portrait, "type");
    const int price = visit.tables.number(portraits, portrait, "value");
    if (!visit.tables.hasRow(portraits, portrait) || owns(visit, portrait) || (how != ForGold && how != ForGems)) {
        visit.answer<GC_User_UnlockHead_Rspd>(refused, "This one isn't for sale");
        return;
    }
    if (!visit.change(how == ForGold ? Amount::Coin : Amount::Gem, -price)) {
        visit.answer<GC_User_UnlockHead_Rspd>(tooPoor, how == ForGold ? "Not enough gold" : "Not enough gems");
        return;
    }
    visit.player->heads.push_back(portrait);
    GC_User_UnlockHead_Rspd& reply = visit.answer<GC_User_UnlockHead_Rspd>();
    reply.head = request.head;
    reply.headFrame = request.headFrame;
}
static const Handles<&unlockHead> unlock;

static void setGuide(Visit& visit, const CG_User_SetGuide_Rqst& request) {
    Player& player = *visit.player;
    const int group = std::max(request.guideGroup, 1);
    if (group == 1) player.guideId = request.guideId;
    const auto known = std::ranges::find(player.guides, group, &GuideData::guideGroup);
    if (known == player.guides.end())
        player.guides.push_back({group, request.guideId});
    else
        known->guideId = request.guideId;
    visit.answer<GC_User_SetGuide_Rspd>();
}
static const Handles<&setGuide> guide;

static std::string upper(std::string text) {
    std::ranges::transform(text, text.begin(), [](unsigned char c) { return static_cast<char>(std::toupper(c)); });
    return text;
}

static int today() {
    const std::time_t now = std::time(nullptr);
    std::tm day{};
    gmtime_r(&now, &day);
    return (day.tm_year + 1900) * 10000 + (day.tm_mon + 1) * 100 + day.tm_mday;
}

static void redeem(Visit& visit, const CG_ActiveCode_Reward_Rqst& request) {
    constexpr int unknown = 201, used = 202, expired = 203;
    const Tables::Table* codes = visit.tables.find("codes");
    int row = 0;
    if (codes)
        for (const auto& [id, cells] : codes->rows)
            if (cells[1] == upper(request.activeCode)) row = id;
    const int until = visit.tables.number("codes", row, "until");
    std::vector<int>& usedCodes = visit.player->usedCodes;
    const int fault = row == 0                                  ? unknown
                      : std::ranges::count(usedCodes, row) > 0 ? used
                      : until > 0 && today() > until           ? expired
                                                               : 0;
    if (fault == 0) {
        usedCodes.push_back(row);
        visit.change(Amount::Coin, visit.tables.number("codes", row, "coin"));
        visit.change(Amount::Gem, visit.tables.number("codes", row, "gem"));
    }
    visit.answer<GC_ActiveCode_Reward_Rspd>(fault);
}
static const Handles<&redeem> codes;

}  // namespace server
