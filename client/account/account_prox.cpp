/*
 * Keeps the record of who is logged in and exchanges it with the game server and the device's
 * storage. A successful login in the SDK leads to SDKLoginSuccess, which sends a login request;
 * loginRspd copies the answer into account, StoredAccount and the request header. Bindings pass
 * through Bind, and their answer either updates account or fills CloudAccount with the player to
 * whom the login already belongs. TryGetLocalAccount has to run before the first login request, or
 * that request lacks the stored user id. Forget resets the state in memory but leaves
 * StoredAccount as it is.
 */
#include "client/account/account_prox.h"

#include <strings.h>
#include <charconv>

#include "client/account/account_sys.h"
#include "client/config/text_id.h"
#include "client/core/event_ctrl.h"
#include "client/core/file_utils.h"
#include "client/core/for_scripts.h"
#include "client/core/game_config.h"
#include "client/core/game_event_type.h"
#include "client/core/player_prefs.h"
#include "client/lobby/battle_main_sys.h"
#include "client/net/net_manager.h"
#include "client/social/mail_proxy.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/account.h"
#include "engine/base/hash.h"
#include "engine/device/device.h"

using LoginEvent = GameEventType::VantrelSDKEvent;

static const TextId signInFailed = 97001, tryAgain = 97002;

// Each of these events carries a string that SDKLoginSuccess passes on to the game server.
static constexpr GameEvent<std::string> loginSuccesses[] = {
    LoginEvent::SDK_LOGIN_SUCCESS,       LoginEvent::ACCOUNT_LOGIN_SUCCESS, LoginEvent::GUEST_LOGIN_SUCCESS,
    LoginEvent::WECHAT_LOGIN_SUCCESS,    LoginEvent::PHONE_LONGIN_SUCCESS,  LoginEvent::TOKEN_LOGIN_SUCCESS,
    LoginEvent::ACCOUNT_REGISTER_SUCCESS};

// Leaves out SDK_LOGIN_SUCCESS and TOKEN_LOGIN_SUCCESS, which don't tell whether the player is a
// guest. After those, the stored flag stays as it was.
static constexpr GameEvent<std::string> nonGuestLogins[] = {
    LoginEvent::ACCOUNT_LOGIN_SUCCESS, LoginEvent::WECHAT_LOGIN_SUCCESS, LoginEvent::PHONE_LONGIN_SUCCESS,
    LoginEvent::ACCOUNT_REGISTER_SUCCESS};

void AccountProx::AddListeners() {
    // Replies need no event name here: the parameter type of the handler tells which message it
    // wants.
    m_listening.to(this, &AccountProx::loginRspd);
    m_listening.to(this, &AccountProx::UserBindingRspd);
    m_listening.to(GameEventType::SDKEvent::GoogleLogin, this, &AccountProx::GoogleLogin);
    m_listening.to(GameEventType::SDKEvent::GooglePlayGameLogin, this, &AccountProx::GooglePlayGameLogin);
    m_listening.to(GameEventType::SDKEvent::GoogleLoginError, this, &AccountProx::GoogleLoginError);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &AccountProx::SDKUpdate);
    for (const auto& event : loginSuccesses) m_listening.to(event, this, &AccountProx::SDKLoginSuccess);
    // An event such as ACCOUNT_LOGIN_SUCCESS reaches both SDKLoginSuccess and NoteOwnAccount.
    // Their order doesn't matter, because the login request doesn't contain the guest flag.
    for (const auto& event : nonGuestLogins) m_listening.to(event, this, &AccountProx::NoteOwnAccount);
    m_listening.to(LoginEvent::GUEST_LOGIN_SUCCESS, this, &AccountProx::NoteGuest);
    m_listening.to(LoginEvent::SDK_VERIFY_STATUS_RSPD, this, &AccountProx::SDKVerifyStatusRspd);
    m_listening.to(LoginEvent::BIND_PHONE_SUCCESS, this, &AccountProx::SDKBindPhoneSuccess);
    m_listening.to(LoginEvent::WECHAT_BIND_SUCCESS, this, &AccountProx::SDKBindWechatSuccess);
    m_listening.to(LoginEvent::PHONE_VERIFICATION_CODE_REQUEST_SUCCESS, this, &AccountProx::SDKPVCSuccess);
    m_listening.to(LoginEvent::AddictedPrevention, this, &AccountProx::AddictedPrevention);
    m_listening.to(GameEventType::EVENT_QUIT_GAME, this, &AccountProx::UserLogOut);
}

// Copies the stored values into account without marking it as logged in; that takes a reply from
// the server. The binding isn't read here either, as it comes with the login reply.
void AccountProx::TryGetLocalAccount() {
    account.userID = StoredAccount::userId.get();
    account.token = StoredAccount::token.get();
    account.isShowVerify = StoredAccount::isVerifyShown.get();
    account.verifyStatus = StoredAccount::verifyStatus.get();
    account.agreePrivate = StoredAccount::agreedPrivacy.get();
    account.isGuest = StoredAccount::isGuest.get();
}

// Fills in what both kinds of login request have in common. The id may be empty, which is the case
// for a new player.
CG_User_Login_Rqst AccountProx::NewLogin(const std::string& userId) const {
    const SDKManager& sdk = SDKManager::inst();
    CG_User_Login_Rqst request;
    request.userId = userId;
    request.libCode = sdk.upload_device_id;
    request.deviceRegion = engine::Device::systemRegion();
    request.lang = GameConfig::LanguageId;
    request.mailId = MailProxy::inst().GetMailMaxId();
    request.platform = SDKUtil::GetCurrPlatform();
    request.channelCode = sdk.channelCode;
    return request;
}

void AccountProx::loginServerRqst(const std::string& userId) {
    NewLogin(userId).Send(1);
}

void AccountProx::SDKLoginServerRqst(const std::string& userId, const std::string& sdkData) {
    CG_User_Login_Rqst request = NewLogin(userId);
    // Base64 turns whatever characters the SDK's data contains into plain letters, digits and a
    // few signs that need no escaping in JSON.
    request.loginData = engine::toBase64(sdkData);
    request.Send(1);
}

void AccountProx::SDKLoginSuccess(const std::string& data) {
    // The player has chosen another login: drop the request that is still waiting with the previous one.
    if (data != sdkLoginData) NetManager::inst().Withdraw(CG_User_Login_Rqst::wCmd);
    // Remembered for two uses: to notice a change of login next time, which is why the comparison
    // comes first, and to let SDKVerifyStatusRspd send the login again.
    sdkLoginData = data;
    SDKLoginServerRqst(account.userID, data);
}

// Returns whether the login succeeded. Without an id and a token, the server would refuse all later requests.
bool AccountProx::IsLogin(const GC_User_Login_Rspd& reply) {
    return reply.errorCode == 0 && !reply.userId.empty() && !reply.userToken.empty();
}

// Changes nothing if the login failed; AccountSys listens to the same reply and tells the player.
void AccountProx::loginRspd(const GC_User_Login_Rspd& reply) {
    if (!IsLogin(reply)) return;
    account.userID = reply.userId;
    account.token = reply.userToken;
    account.isBind = reply.bindingType != ELoginType::None;
    account.bindType = reply.bindingType;
    account.bindId = reply.bindingId;
    account.regTime = reply.regTime;
    // The server's time, so it can be compared with regTime. AccountSys::UserDataRspd takes equal
    // values as a new account.
    account.loginTime = reply.timestamp;

    // Chooses the version to store. A forced one wins. Otherwise reply.sv is taken if none is
    // stored yet, or if the current version differs from it and isn't "none". With "5" stored, "5"
    // current and "6" in the reply, "6" is taken; with "5" stored and "none" current, nothing
    // changes.
    const std::string storedVersion = PlayerPrefsUtil::GetStringPlayerPrefs(E_PlayerPrefs::SV).value_or("");
    const bool follows = GameConfig::ServerVersion != "none" && GameConfig::ServerVersion != reply.sv;
    std::string version = reply.forceSv;
    if (version.empty() && (storedVersion.empty() || follows)) version = reply.sv;
    // An empty result means that the reply gave no reason to switch, so the stored version must
    // not be overwritten.
    if (!version.empty()) {
        PlayerPrefsUtil::SetStringPlayerPrefs(E_PlayerPrefs::SV, version);
        GameConfig::ServerVersion = version;
    }
    StoredAccount::userId.set(account.userID);
    StoredAccount::token.set(account.token);
    StoredAccount::bindId.set(account.bindId);
    // Later requests identify the player by this header. Forget removes it again.
    NetManager::inst().AddHeader("x-user-token", account.token);
    account.isLogin = true;
}

// Sends a binding request. The argument login identifies the chosen login: UserBindingRspd copies
// it into CloudAccount, and CoverAccount later gives it to the SDK to switch accounts.
void AccountProx::Bind(const CG_User_Binding_Rqst& request, const std::string& login) {
    // Drop the previous binding if it is still waiting: the player has chosen another login since.
    if (login != m_shownLogin) NetManager::inst().Withdraw(CG_User_Binding_Rqst::wCmd);
    m_shownLogin = login;
    request.Send(0);
}

void AccountProx::SDKBindRqst(const std::string& data) {
    Bind({.platform = static_cast<ELoginType>(SDKUtil::GetCurrPlatform()), .platformToken = engine::toBase64(data)},
         data);
}

// Handles three outcomes: the binding worked, it failed, or it failed because the login belongs to
// another player, whose data then goes into CloudAccount.
void AccountProx::UserBindingRspd(const GC_User_Binding_Rspd& reply) {
    if (reply.errorCode == 0) {
        account.isBind = reply.bindingType != ELoginType::None;
        account.bindType = reply.bindingType;
        account.bindId = reply.bindingId;
        StoredAccount::bindId.set(account.bindId);
        return;
    }
    account.isGuest = StoredAccount::isGuest.get();  // the binding failed, so a guest is still a guest
    // If the login is already bound to another player, show that player, unless this one has opened something else.
    if (reply.alreadyBindUserId.empty() || uiWindowManager::inst().HasPlayerMovedOn()) return;
    FloatTipsController::inst().ClearTipsItem();
    // Replaces the result of an earlier attempt completely, so no field of another player is left
    // over.
    CloudAccountInfo& other = CloudAccount.emplace();
    other.login = m_shownLogin;
    other.userID = reply.alreadyBindUserId;
    other.userToken = reply.alreadyBindUserToken;
    other.rnak = reply.alreadyBindRank;
    other.coinNum = reply.alreadyBindCoin;
    other.gemNum = reply.alreadyBindGem;
    other.level = reply.alreadyBindLevel;
    other.cup = reply.alreadyBindCup;
    other.nickName = reply.alreadyBindNickName;
    other.alreadyBindUserExp = reply.alreadyBindUserExp;
    other.alreadyBindUserHead = reply.alreadyBindUserHead;
    other.alreadyBindUserAvatarFrame = reply.alreadyBindUserHeadFrame;
    other.alreadyBindUserGuildName = reply.alreadyBindUserGuildName;
    other.alreadyBindUserGuildBadge = reply.alreadyBindUserGuildBadge;
    // The window for binding makes way for the one that presents the other player. CloudAccount is
    // complete by now, and AccountSys::CoverAccount reads it if the player switches.
    uiWindowManager::inst().HideWindow("BindAccountView", false);
    BattleMainSys::inst().ShowBindTipsView();
}

void AccountProx::SDKBindPhoneSuccess(const std::string& data) {
    // Changes only the copy in memory. The stored flag stays untouched, so UserBindingRspd can
    // restore it if the server refuses the binding.
    account.isGuest = false;
    account.bindPhone = true;
    SDKBindRqst(data);
}

void AccountProx::SDKBindWechatSuccess(const std::string& data) {
    account.isGuest = false;
    account.bindWeChat = true;
    SDKBindRqst(data);
}

// Returns the login type with this name in upper or lower case, or with this number.
static ELoginType parseLoginType(const std::string& name) {
    // The position of a name is its number in ELoginType, so the order here has to match the enum.
    // For example, "wechat" gives 3.
    static const char* const names[] = {"None",   "Account",    "Phone", "Wechat", "Guest",
                                        "Google", "GameCenter", "Token", "Apple"};
    for (int i = 0; i < 9; ++i)
        if (strcasecmp(name.c_str(), names[i]) == 0) return ELoginType{i};
    // Stays 0 if the text doesn't start with a number, so an unknown name gives the same type as
    // "None".
    int number = 0;
    std::from_chars(name.data(), name.data() + name.size(), number);
    return ELoginType{number};
}

// Expects "uid::token::type". In "u1::abc::Google", the separators are at 2 and 7, which gives the
// uid "u1", the token "abc" and the type "Google".
void AccountProx::GoogleLogin(const std::string& data) {
    // The second search depends on the first, because npos + 2 would wrap round to 1 and search
    // from there.
    const size_t first = data.find("::"), second = first == std::string::npos ? first : data.find("::", first + 2);
    // Without both separators, the parts can't be told apart, so the event is ignored.
    if (second == std::string::npos) return;
    BindPlatform(parseLoginType(data.substr(second + 2)), data.substr(0, first),
                 data.substr(first + 2, second - first - 2));
}

void AccountProx::GooglePlayGameLogin(const std::string& uid, const std::string& token) {
    BindPlatform(ELoginType::Google, uid, token);
}

void AccountProx::BindPlatform(ELoginType platform, const std::string& uid, const std::string& token) {
    // The uid and the token together identify this login, so a new token for the same uid also
    // counts as another choice.
    Bind({.platform = platform, .platformUid = uid, .platformToken = token}, uid + token);
}

void AccountProx::GoogleLoginError(const std::string& message) {
    MsgBoxController::inst().ShowMsgBox({.title = signInFailed,
                                         .content = std::string(tryAgain) + "--" + message,
                                         .btnText = MsgBoxContent::ok,
                                         .allCancel = true});
}

// Changes the stored flag as well as the one in memory, because TryGetLocalAccount reads the
// stored one at the next start.
void AccountProx::NoteOwnAccount(const std::string&) {
    StoredAccount::isGuest.set(false);
    account.isGuest = false;
}
void AccountProx::NoteGuest(const std::string&) {
    StoredAccount::isGuest.set(true);
    account.isGuest = true;
}

void AccountProx::SDKVerifyStatusRspd(const std::string& status) {
    int number = 0;
    const auto [rest, error] = std::from_chars(status.data(), status.data() + status.size(), number);
    // Accepts the status only if the whole text is a number: "2" passes, while "2x" and an empty
    // text leave the account as it was.
    if (error != std::errc() || rest != status.data() + status.size()) return;
    account.verifyStatus = number;
    account.isShowVerify = true;
    StoredAccount::verifyStatus.set(number);
    StoredAccount::isVerifyShown.set(true);
    // If the SDK has logged in but the server hasn't accepted it yet, the login is sent again now
    // that the age check has an answer.
    if (!account.isLogin && !sdkLoginData.empty()) SDKLoginServerRqst(account.userID, sdkLoginData);
}

void AccountProx::SDKPVCSuccess() {
    // Starts the countdown at 60. SDKUpdate takes off 1 with each second event, and AccountInput
    // keeps the button disabled until it reaches 0.
    PVCRemainTime = PhoneVerificationCodeRemainTime;
}

void AccountProx::SDKUpdate() {
    if (PVCRemainTime > 0) --PVCRemainTime;
}

void AccountProx::AddictedPrevention() {
    account.addicted = true;
}

// Runs when the game quits, and from AccountSys::SDKLogOut. It only sends the request; the state
// of the account stays until Forget.
void AccountProx::UserLogOut() {
    CG_User_Logout_Rqst{.onlineTime = AccountSys::inst().SecondsOnline()}.Send(0);
}

void AccountProx::Forget() {
    NetManager::inst().RemoveHeader("x-user-token");
    // Assigning a new object resets the fields to their defaults, including CloudAccount, the
    // countdown and the remembered logins. The consent has to be saved before and put back after.
    const bool consent = account.agreePrivate;  // applies to the device, not to the account
    *this = AccountProx();
    account.agreePrivate = consent;
}

// Has to run after Forget, which would erase these values again. They are stored too, because
// TryGetLocalAccount overwrites account from the storage when the login starts anew.
void AccountProx::CoverAccount(const CloudAccountInfo& other) {
    SDKManager::inst().SwitchAccount(other.login);
    StoredAccount::isGuest.set(false);
    account.userID = other.userID;
    account.token = other.userToken;
    StoredAccount::userId.set(account.userID);
    StoredAccount::token.set(account.token);
}

// Passes a function and not a finished path, since the id isn't known yet when static objects are
// initialised, and it changes with the account.
OFFER_VALUE_AS("PathUtil::MailFilePath", [] { return PathUtil::MailFilePath(AccountProx::inst().getUId()); });
