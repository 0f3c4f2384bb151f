#include "common/messages/account.h"

#include "common/messages/lobby.h"
#include "engine/base/hash.h"
#include "server/handlers/player_data.h"

// Who a player is: login, binding, log-out.
namespace server {

static constexpr int notYours = 1001;

static void startOut(Visit& visit, Player& player) {
    player.coin = visit.tables.parameter(50201);
    player.gem = visit.tables.parameter(50202);
    const int runes = visit.tables.parameter(50203);
    player.runes.spriteGreen = player.runes.spriteRed = player.runes.spriteBlue = player.runes.spriteYellow = runes;
    player.nickName = "Player" + player.id.substr(player.id.size() - 4);
    player.head = visit.tables.parameter(40001);
}

static void logIn(Visit& visit, const CG_User_Login_Rqst& request) {
    std::optional<Player> player;
    const std::string loginData = engine::fromBase64(request.loginData).value_or("");
    if (!loginData.empty()) {
        player = visit.players.byLogin(loginData);
        if (!player) {
            player = visit.players.create(loginData);
            startOut(visit, *player);
        }
        if (!request.userId.empty() && request.userId == player->provenOther) {
            player = visit.players.byId(request.userId);
            visit.players.moveLogin(loginData, request.userId);
        }
    } else if (visit.options.testLogins) {
        player = visit.players.byId(request.userId);
    }
    // An id alone proves nothing.
    if (!player) {
        visit.answer<GC_User_Login_Rspd>(notYours, "This login isn't known here");
        return;
    }
    player->lang = request.lang;
    visit.players.save(*player);

    GC_User_Login_Rspd& reply = visit.answer<GC_User_Login_Rspd>();
    reply.userId = player->id;
    reply.userToken = visit.players.newToken(player->id);
    reply.bindingType = player->bindingType;
    reply.bindingId = player->bindingId;
    reply.currencySymbol = "$";
    reply.sv = "1";
    reply.regTime = player->registered;
    tellPlayerData(visit, *player);
}
static const Handles<&logIn, Who::Guests> login;

static void logOut(Visit& visit, const CG_User_Logout_Rqst& request) {
    visit.players.endToken(visit.player->id);
    visit.answer<GC_User_Logout_Rspd>();
}
static const Handles<&logOut> logout;

static void bindAccount(Visit& visit, const CG_User_Binding_Rqst& request) {
    const std::string proof = request.platformToken + request.platformUid;
    if (proof.empty()) {
        visit.answer<GC_User_Binding_Rspd>(notYours, "There is nothing to bind");
        return;
    }
    // The proof is a secret; what is shown and kept is made from it.
    const std::string id = engine::md5(proof).substr(0, 12);
    const std::optional<Player> other = visit.players.byBinding(request.platform, id);
    if (!other || other->id == visit.player->id) {
        visit.player->bindingType = request.platform;
        visit.player->bindingId = id;
        GC_User_Binding_Rspd& reply = visit.answer<GC_User_Binding_Rspd>();
        reply.bindingType = request.platform;
        reply.bindingId = id;
        return;
    }
    visit.player->provenOther = other->id;
    GC_User_Binding_Rspd& reply = visit.answer<GC_User_Binding_Rspd>(notYours, "Another player has this account");
    reply.alreadyBindUserId = other->id;
    reply.alreadyBindNickName = other->nickName;
    reply.alreadyBindCoin = other->coin;
    reply.alreadyBindGem = other->gem;
    reply.alreadyBindLevel = other->level;
    reply.alreadyBindRank = other->rank;
    reply.alreadyBindCup = other->cup;
    reply.alreadyBindUserHead = other->head;
    reply.alreadyBindUserHeadFrame = other->headFrame;
    reply.alreadyBindUserExp = other->exp;
}
static const Handles<&bindAccount> binding;

static void setLanguage(Visit& visit, const CG_User_SetLang_Rqst& request) {
    visit.player->lang = request.lang;
    visit.answer<GC_User_SetLang_Rspd>();
}
static const Handles<&setLanguage> language;

}  // namespace server
