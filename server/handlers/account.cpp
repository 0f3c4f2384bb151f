#include "common/messages/account.h"

#include <map>

#include "engine/base/hash.h"
#include "server/handlers/player_data.h"
#include "server/residents.h"

// Who a player is: login, binding, log-out.
namespace server {

static constexpr Parameter goldAtFirst{50201}, gemsAtFirst{50202}, runesAtFirst{50203}, keysAtFirst{50205},
    avatarAtFirst{40001};

namespace {
struct AccountBook {
    int registered = 0;  // Unix seconds
    ELoginType bindingType = ELoginType::None;
    std::string bindingId;
    // Nobody asks for these, but players' files have them in their places.
    std::string provenOther;
    int logins = 0, provenAt = 0;
    FIELDS(AccountBook, registered, bindingType, bindingId, provenOther, logins, provenAt)

    void begin(Context& context) { registered = context.seconds(); }
};
}  // namespace

static void startOut(Context& context, Player& player) {
    player.coin = context.tables.parameter(goldAtFirst);
    player.gem = context.tables.parameter(gemsAtFirst);
    const int runes = context.tables.parameter(runesAtFirst);
    player.runes.spriteGreen = player.runes.spriteRed = player.runes.spriteBlue = player.runes.spriteYellow = runes;
    player.chestKeys = context.tables.parameter(keysAtFirst);
    player.nickName = context.tables.translate("Player", player.lang) + player.id.substr(player.id.size() - 4);
    player.head = context.tables.parameter(avatarAtFirst);
    context.lists.set("cups", player.id, 0);
    context.lists.name("cups", player.id, player.nickName);
}

// The player whom these login data belong to, made if there is none yet.
static std::string ownerOf(Context& context, const std::string& loginData, int lang) {
    std::string id = context.players.byLogin(loginData);
    if (id.empty()) {
        id = context.players.create(loginData);
        Player& player = context.book<Player>(id);
        player.id = id;
        player.lang = lang;
        startOut(context, player);
    }
    return id;
}

namespace {
struct LastLogins {
    struct Login {
        std::string request, token;
        int64_t at = 0, sentAt = 0;
    };
    std::map<std::string, Login> byPlayer;
};
}  // namespace

// Each login ends the one before it. But one that was sent again, since it took long, may still arrive after that. A
// game that starts anew says the same as well, but later.
static std::string tokenFor(Context& context, const std::string& id) {
    constexpr int64_t longestWay = 30'000;
    auto& logins = context.world.running<LastLogins>().byPlayer;
    std::erase_if(logins, [&](const auto& one) { return context.now - one.second.at > longestWay; });
    LastLogins::Login& last = logins[id];
    const bool isLate = last.request == context.request && context.sentAt <= last.sentAt &&
                        context.now - last.at < longestWay && context.players.byToken(last.token) == id;
    if (!isLate) last = {context.request, context.players.newToken(id), context.now, context.sentAt};
    return last.token;
}

static void logIn(Context& context, const CG_User_Login_Rqst& request) {
    const std::string loginData = engine::fromBase64(request.loginData).value_or("");
    std::string id;
    // An id proves nothing: a device also names whoever played on it last.
    if (!loginData.empty())
        id = ownerOf(context, loginData, request.lang);
    else if (context.options.testLogins && !isResident(request.userId) && context.find(request.userId))
        id = request.userId;
    if (id.empty()) {
        context.refuse<GC_User_Login_Rspd>(EAccountError::NotYours, "This login isn't known here");
        return;
    }
    context.enter(id);
    context.player->lang = request.lang;

    const AccountBook& account = context.book<AccountBook>();
    GC_User_Login_Rspd& reply = context.reply<GC_User_Login_Rspd>();
    reply.userId = id;
    reply.userToken = tokenFor(context, id);
    reply.bindingType = account.bindingType;
    reply.bindingId = account.bindingId;
    reply.currencySymbol = "$";
    reply.sv = "1";
    reply.regTime = account.registered;
    LoginPart::fill(context, reply);
    context.isLogin = true;
}
static const Handles<&logIn, Who::Guests> login;

// Whoever was logged out already is glad to hear it again.
static void logOut(Context& context, const CG_User_Logout_Rqst& request) {
    if (context.player) context.players.endToken(context.player->id);
    context.player = nullptr;  // what is new would reach whoever plays next
    context.reply<GC_User_Logout_Rspd>();
}
static const Handles<&logOut, Who::Guests> logout;

// What the other side can show as well: chat and phone accounts come as the login data that they also log in with.
static std::string proofOf(const CG_User_Binding_Rqst& request) {
    if (!request.platformUid.empty()) return request.platformUid + request.platformToken;
    return engine::fromBase64(request.platformToken).value_or(request.platformToken);
}

static void bindAccount(Context& context, const CG_User_Binding_Rqst& request) {
    const std::string proof = proofOf(request);
    if (proof.empty()) {
        context.refuse<GC_User_Binding_Rspd>(EAccountError::NotYours, "There is nothing to bind");
        return;
    }
    // The proof is a secret; what is shown is made from it.
    const std::string id = engine::md5(proof).substr(0, 12);
    const std::string owner = context.players.byLogin(proof);
    AccountBook& book = context.book<AccountBook>();
    if (owner.empty() || owner == context.player->id) {
        context.players.bind(proof, context.player->id);
        book.bindingType = request.platform;
        book.bindingId = id;
        GC_User_Binding_Rspd& reply = context.reply<GC_User_Binding_Rspd>();
        reply.bindingType = request.platform;
        reply.bindingId = id;
        return;
    }
    const Player& other = context.readBook<Player>(owner);
    GC_User_Binding_Rspd& reply =
        context.refuse<GC_User_Binding_Rspd>(EAccountError::NotYours, "Another player has this account");
    reply.alreadyBindUserId = other.id;
    reply.alreadyBindNickName = other.nickName;
    reply.alreadyBindCoin = other.coin;
    reply.alreadyBindGem = other.gem;
    reply.alreadyBindLevel = other.level;
    reply.alreadyBindRank = other.rank;
    reply.alreadyBindCup = other.cup;
    reply.alreadyBindUserHead = other.head;
    reply.alreadyBindUserHeadFrame = other.headFrame;
    reply.alreadyBindUserExp = other.exp;
    const GuildCard guild = guildOf(context, owner);
    reply.alreadyBindUserGuildName = guild.name;
    reply.alreadyBindUserGuildBadge = guild.badge;
}
static const Handles<&bindAccount> binding;

static void setLanguage(Context& context, const CG_User_SetLang_Rqst& request) {
    context.player->lang = request.lang;
    context.reply<GC_User_SetLang_Rspd>();
}
static const Handles<&setLanguage> language;

}  // namespace server
