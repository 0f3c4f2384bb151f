/*
 * Carries messages between the game and the native SDK. Outgoing methods pack their arguments into
 * a list and pass it on under a fixed method name. Incoming messages enter through onMessage,
 * which picks the handler by name; CallVexor unwraps the general ones and raises them through
 * EventCtrl for whoever listens. Method names, their spelling and the order of arguments are an
 * agreement with the receiving side, so a change here needs the same change there.
 */
#include "client/account/sdk_manager.h"

#include "client/account/account_prox.h"
#include "client/account/account_sys.h"
#include "client/account/game_ad_manager.h"
#include "client/config/text_id.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_config.h"
#include "client/core/logger.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/player/game_data_porx.h"
#include "client/ui/msg_box_controller.h"
#include "engine/base/json.h"
#include "engine/base/loop.h"
#include "engine/sdk/simulated_sdk.h"

using engine::Json;
using engine::SimulatedSdk;

static const TextId chestIsOpen = 100001, mineIsFull = 100002, leaveTitle = 92001, leaveQuestion = 92002;

// Only account and phone logins send texts, led by the kind, as in "Phone", number, code. A type
// without a branch of its own, such as Apple, goes out as SDKLogin without arguments.
void SDKManager::Login(ELoginType type, const std::string& account, const std::string& password, bool) {
    if (type == ELoginType::Account || type == ELoginType::Phone)
        SimulatedSdk::call("SDKLogin", {type == ELoginType::Phone ? "Phone" : "Account", account, password});
    else if (type == ELoginType::Wechat)
        SimulatedSdk::call("SDKLogin", {"Chat"});
    else if (type == ELoginType::Guest)
        SimulatedSdk::call("SDKLogin", {"Guest"});
    else
        SimulatedSdk::call("SDKLogin");
}

void SDKManager::SDKRegister(const std::string& account, const std::string& password) {
    SimulatedSdk::call("SDKRegister", {account, password});
}

void SDKManager::PhoneVerificationCodeRequst(const std::string& phone, EPhone_Verification_Code_Type type) {
    // Indexed by the enum's value, so the order must match EPhone_Verification_Code_Type: withdraw
    // is 2 and picks the third name. A new enumerator needs a name here, or the index would run
    // past the array.
    static const char* const names[] = {"login", "bindPhone", "withdraw", "resetPwd"};
    SimulatedSdk::call("SDKPhoneVerificationCodeRequst", {phone, names[static_cast<int>(type)]});
}

void SDKManager::Verification() {
    SimulatedSdk::call("SDKVerification");
}
void SDKManager::AgreePrivacyPolicy() {
    SimulatedSdk::call("AgreePrivacyPolicy");
}
void SDKManager::SDKLogOut() {
    SimulatedSdk::call("SDKLogOut");
}
void SDKManager::SwitchAccount(const std::string& login) {
    SimulatedSdk::call("SDKSwitchAccount", {login});
}

void SDKManager::LoginSucceed(const std::string& gameUid, const std::string& gameNickName, int level,
                              const std::string& gameServerId, const std::string& gameServerName, int vipLevel,
                              int gemsNum, const std::string& regTime) {
    SimulatedSdk::call("LoginSucceed",
                       {gameUid, gameNickName, level, gameServerId, gameServerName, vipLevel, gemsNum, regTime});
}

void SDKManager::QuellEventAchievement(E_QuellEventType type, int oldValue, int newValue,
                                       const std::string& extraParam) {
    // The type travels as its number, LOG_OUT as 5 for instance, so renumbering the enum would
    // change what is reported.
    SimulatedSdk::call("QuellEventAchievement", {static_cast<int>(type), oldValue, newValue, extraParam});
}

void SDKManager::AppsFlyerEvent(std::string_view name, const std::string& value) {
    SimulatedSdk::call("Vexor_AppsFlyerEvent", {std::string(name), value});
}

void SDKManager::LoacalNotifier(EPush_Type type, int delayed) {
    std::string text;
    if (type == EPush_Type::UNLOCK_CHETS) text = chestIsOpen;
    if (type == EPush_Type::GUILD_GOLD) text = mineIsFull;
    // The phone has no call to cancel a notification, but a new one replaces the last one of its type.
    constexpr int aYear = 365 * 24 * 60 * 60;
    // A delay of 600 is sent as it is, while 0 or a negative one becomes 365 * 24 * 60 * 60 =
    // 31536000 seconds, which fits an int. The type is sent too, since replacement goes by type.
    SimulatedSdk::call("LoaclNotifier", {text, delayed > 0 ? delayed : aYear, static_cast<int>(type)});
}

void SDKManager::InviteFriends(const std::string& url, const std::string& subject, const std::string& title) {
    SimulatedSdk::call("InviteFriends", {url, subject, title});
}

void SDKManager::WeChatInvite(const std::string& url, const std::string& title, const std::string& desc,
                              const std::string& iconUrl) {
    // Uses the same native call as InviteFriends, but with five arguments in another order: the
    // title comes second and the player's id last.
    SimulatedSdk::call("InviteFriends", {url, title, desc, iconUrl, AccountProx::inst().getUId()});
}

void SDKManager::PlayAds(EAdType type) {
    SimulatedSdk::call("PlayAds", {GameAdManager::NameOf(type)});
}
void SDKManager::CheckAdLoad() {
    SimulatedSdk::call("isLoadedAds");
}

// The game asks for a review only at this rank.
static bool isReviewRank() {
    return gameDataPorx::inst()._data.rank == 2;
}

void SDKManager::TryUserReviewLoad() {
    if (isReviewRank()) SimulatedSdk::call("UserReviewLoad");
}
void SDKManager::TryUserReview() {
    if (isReviewRank()) SimulatedSdk::call("UserReview");
}

void SDKManager::FindAllProductPrice(const std::vector<std::string>& products) {
    // All ids form one array that is passed as a single argument, so an empty list still sends one
    // argument.
    Json ids = Json::array();
    for (const std::string& id : products) ids.push(id);
    SimulatedSdk::call("FindAllProductPrice", {ids});
}

void SDKManager::Recharge(const std::string& userId, const std::string& gameOrderId, const std::string& productId,
                          int type, int price, const std::string& subject, const std::string& payType) {
    // The currency isn't a parameter; it is taken from GameConfig and must stay between the
    // subject and the payment type.
    SimulatedSdk::call("Recharge",
                       {userId, gameOrderId, productId, type, price, subject, GameConfig::CurrencySign, payType});
}

// Only passes the wish to the SDK. The game loop is ended by quitNow, which is reached through an
// incoming QuitGame message.
void SDKManager::SDKExitGame() {
    Logger::info("SDKExitGame");
    SimulatedSdk::call("QuitGame");
}

// The names exclude each other, so at most one handler runs. A message with another name is
// ignored.
void SDKManager::onMessage(std::string_view method, std::string_view text) {
    if (method == "SdkInit") SdkInit(text);
    if (method == "QuitGame") QuitGame(text);
    if (method == "CloseHighPower") CloseHighPower();
    if (method == "CallVexor") CallVexor(text);
}

// Copies the device's details from a JSON object. A missing key leaves its field alone, so
// channelCode keeps its default when the SDK doesn't send one. isInit comes last, after the fields
// have been filled.
void SDKManager::SdkInit(std::string_view text) {
    std::string fault;
    const Json device = Json::parse(text, fault);
    const auto read = [&](const char* key, std::string& into) {
        if (const Json* value = device.find(key)) into = value->text();
    };
    read("RELEASE", systemVersion);
    read("MODEL", deviceModel);
    read("inviteCode", inviteCode);
    read("channelCode", channelCode);
    // A flag that is present becomes true only for the text "1" and false for everything else; an
    // absent one keeps its default.
    if (const Json* value = device.find("iosVersionLess13")) iosVersionLess13 = value->text() == "1";
    if (const Json* value = device.find("hasWeChat")) hasWeChat = value->text() == "1";
    isInit = true;
}

void SDKManager::quitNow() {
    // Reported before the loop is told to quit. The seconds online travel as the old value, and
    // the new value is a plain 0.
    QuellEventAchievement(E_QuellEventType::LOG_OUT, AccountSys::inst().SecondsOnline(), 0, "");
    engine::Loop::quit();
}

// The text "0" quits without a question. Any other text opens a box that names the price of
// leaving, or asks the general question if that price is empty. Only its OK button leads to
// quitNow.
void SDKManager::QuitGame(std::string_view text) {
    if (text == "0") return quitNow();
    const std::string price = PvpDataProxy::inst().PriceOfLeaving();
    MsgBoxController::inst().ShowMsgBox({.title = leaveTitle,
                                         .content = price.empty() ? std::string(leaveQuestion) : price,
                                         .btnText = MsgBoxContent::ok,
                                         .okBtnClick = [this] { quitNow(); },
                                         .cancelBtnText = MsgBoxContent::cancel,
                                         .allCancel = true});
}

void SDKManager::CloseHighPower() {
    // The same flag that the player switches in SettingView::SwitchEnergy.
    GameConfig::m_PowerOpen = false;
}

// Unwraps a message such as {"Event":"X","args":"y"} and raises X with "y". Without "args" the
// event is raised with no argument, which differs from an empty one.
void SDKManager::CallVexor(std::string_view text) {
    std::string fault;
    const Json call = Json::parse(text, fault);
    const Json* name = call.find("Event");
    if (!name) return Logger::error("the native SDK sent a message without an event");
    const std::string event = name->text();
    // Only the event's name is logged; its arguments may hold tokens.
    Logger::info("Event :" + event);
    if (const Json* argument = call.find("args"))
        EventCtrl::inst().TriggerEvent(event, argument->text());
    else
        EventCtrl::inst().TriggerEvent(event);
}

OFFER(SDKManager::WeChatInvite);
