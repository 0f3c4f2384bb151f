#include "common/messages/account.h"

#include <map>

#include "engine/base/hash.h"
#include "server/guild/guild.h"
#include "server/handlers/player_data.h"
#include "server/residents.h"

// Login, logout, and binding an account: linking the player to another service, with which they can then log in, too.
namespace server {

static constexpr Parameter startingGold{50201}, startingGems{50202}, startingRunes{50203}, startingKeys{50205},
    startingAvatar{40001};

namespace {
struct AccountBook {
    int registered = 0;  // Unix seconds
    ELoginType bindingType = ELoginType::None;
    std::string bindingId;
    // No longer used, but needed: stored records identify fields by their position.
    std::string provenOther;
    int logins = 0, provenAt = 0;
    FIELDS(AccountBook, registered, bindingType, bindingId, provenOther, logins, provenAt)

    void initialize(Context& context) { registered = context.seconds(); }
};
}  // namespace

static void setUpNewPlayer(Context& context, Player& player) {
    player.coin = context.tables.parameter(startingGold);
    player.gem = context.tables.parameter(startingGems);
    const int runes = context.tables.parameter(startingRunes);
    player.runes.spriteGreen = player.runes.spriteRed = player.runes.spriteBlue = player.runes.spriteYellow = runes;
    player.chestKeys = context.tables.parameter(startingKeys);
    player.nickName = context.tables.translate("Player", player.lang) + player.id.substr(player.id.size() - 4);
    player.head = context.tables.parameter(startingAvatar);
    context.lists.set("cups", player.id, 0);
    context.lists.setName("cups", player.id, player.nickName);
}

static std::string findOrCreatePlayer(Context& context, const std::string& loginData, int lang) {
    std::string id = context.players.idByLogin(loginData);
    if (id.empty()) {
        id = context.players.createId(loginData);
        Player& player = context.editBook<Player>(id);
        player.id = id;
        player.lang = lang;
        setUpNewPlayer(context, player);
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

// Each login gets a new token, which invalidates the last one. But a client may send its login twice if the reply is
// slow. Then both logins get the same token, because a new one would invalidate the token in the first reply. A
// restarted client sends the same request with a later `sentAt`, and gets a new token.
static std::string reuseOrCreateToken(Context& context, const std::string& id) {
    constexpr int64_t longestDelay = 30'000;
    auto& logins = context.serverState.temporaryData<LastLogins>().byPlayer;
    std::erase_if(logins, [&](const auto& one) { return context.now - one.second.at > longestDelay; });
    LastLogins::Login& last = logins[id];
    const bool isRepeated = last.request == context.requestHash && context.sentAt <= last.sentAt &&
                            context.now - last.at < longestDelay && context.players.idByToken(last.token) == id;
    if (!isRepeated) last = {context.requestHash, context.players.createToken(id), context.now, context.sentAt};
    return last.token;
}

static void logIn(Context& context, const CG_User_Login_Rqst& request) {
    const std::string loginData = engine::fromBase64(request.loginData).value_or("");
    std::string id;
    // Clients send the id of the last player on the device, which proves nothing. Only tests may log in with it.
    if (!loginData.empty())
        id = findOrCreatePlayer(context, loginData, request.lang);
    else if (context.options.testLogins && !isResident(request.userId) && context.findPlayer(request.userId))
        id = request.userId;
    if (id.empty())
        return context.refuse<GC_User_Login_Rspd>(EAccountError::NotYours,
                                                  "This login has expired. Please log in again");
    context.setPlayer(id);
    context.player->lang = request.lang;

    const AccountBook& account = context.editBook<AccountBook>();
    GC_User_Login_Rspd& reply = context.reply<GC_User_Login_Rspd>();
    reply.userId = id;
    reply.userToken = reuseOrCreateToken(context, id);
    reply.bindingType = account.bindingType;
    reply.bindingId = account.bindingId;
    reply.currencySymbol = "$";
    reply.sv = "1";
    reply.regTime = account.registered;
    LoginPart::fillReply(context, reply);
    context.isLogin = true;
}
static const RegisterHandler<&logIn, Access::Guests> logInHandler;

// Also succeeds if the player is already logged out.
static void logOut(Context& context, const CG_User_Logout_Rqst& request) {
    if (context.player) context.players.revokeToken(context.player->id);
    context.player = nullptr;  // otherwise waiting pushes would go out with this reply
    context.reply<GC_User_Logout_Rspd>();
}
static const RegisterHandler<&logOut, Access::Guests> logOutHandler;

// Returns the secret with which the player can log in later.
static std::string accountSecret(const CG_User_Binding_Rqst& request) {
    if (!request.platformUid.empty()) return request.platformUid + request.platformToken;
    return engine::fromBase64(request.platformToken).value_or(request.platformToken);
}

static void bindAccount(Context& context, const CG_User_Binding_Rqst& request) {
    const std::string secret = accountSecret(request);
    if (secret.empty())
        return context.refuse<GC_User_Binding_Rspd>(EAccountError::NotYours, "There is no account to link");
    // The client shows this id, so make it from the secret's hash.
    const std::string id = engine::md5(secret).substr(0, 12);
    const std::string owner = context.players.idByLogin(secret);
    AccountBook& book = context.editBook<AccountBook>();
    if (owner.empty() || owner == context.player->id) {
        context.players.bindAccount(secret, context.player->id);
        book.bindingType = request.platform;
        book.bindingId = id;
        GC_User_Binding_Rspd& reply = context.reply<GC_User_Binding_Rspd>();
        reply.bindingType = request.platform;
        reply.bindingId = id;
        return;
    }
    const Player& other = context.readBook<Player>(owner);
    GC_User_Binding_Rspd& reply =
        context.addRefusal<GC_User_Binding_Rspd>(EAccountError::NotYours, "This account belongs to another player");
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
    const GuildSummary guild = guildOf(context, owner);
    reply.alreadyBindUserGuildName = guild.name;
    reply.alreadyBindUserGuildBadge = guild.badge;
}
static const RegisterHandler<&bindAccount> bindAccountHandler;

static void setLanguage(Context& context, const CG_User_SetLang_Rqst& request) {
    context.player->lang = request.lang;
    context.reply<GC_User_SetLang_Rspd>();
}
static const RegisterHandler<&setLanguage> setLanguageHandler;

}  // namespace server
