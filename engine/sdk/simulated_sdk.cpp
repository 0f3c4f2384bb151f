#include "engine/sdk/simulated_sdk.h"

#include <cstdlib>
#include <utility>

#include "engine/base/clock.h"
#include "engine/base/hash.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "engine/device/device.h"
#include "engine/files/files.h"
#include "engine/scene/node.h"
#include "engine/scene/routine.h"
#include "engine/sdk/simulated_accounts.h"
#include "engine/sdk/store_ledger.h"
#include "engine/sdk/test_dialog.h"

namespace engine {

namespace {

struct SdkState {
    SimulatedSdk::Choices choices;
    std::vector<std::string> calls;
    bool silentLoginDone = false;  // the first login after the start was silent; later ones may ask the player
    bool isLoggedIn = false;       // the player is logged in, so the next login binds another account to theirs
    std::string phone;             // the number to which a code was sent
    std::map<int, int> notifications;
};
SdkState state;

// ---- Replies

void sendToGame(std::string method, std::string text) {
    runAfterFrames(1, [method = std::move(method), text = std::move(text)] {
        if (Node* receiver = Node::find("SDKManager"))
            receiver->sendMessage(method, text);
        else
            Log::error("the native SDK can't call " + method + ": there is no node \"SDKManager\"");
    });
}

void sendEvent(const char* event) {
    Json message = Json::object();
    message.set("Event", event);
    sendToGame("CallVexor", message.dump());
}

void sendEvent(const char* event, const std::string& argument) {
    Json message = Json::object();
    message.set("Event", event);
    message.set("args", argument);
    sendToGame("CallVexor", message.dump());
}

std::function<std::string()> findLanguage;

// Translates a text for the player into the game's language.
std::string translate(const char* english) {
    static constexpr const char* phrases[][3] = {
        {"The login service doesn't answer", "登录服务没有响应", "登入服務沒有回應"},
        {"An account needs a name and a password", "账号需要名称和密码", "帳號需要名稱和密碼"},
        {"This isn't a phone number", "这不是手机号码", "這不是手機號碼"},
        {"This isn't the code we sent", "验证码不正确", "驗證碼不正確"},
        {"This name is already taken", "这个名称已被使用", "這個名稱已被使用"},
        {"Wrong name or password", "名称或密码不正确", "名稱或密碼不正確"},
        {"The log-out failed", "退出登录失败", "登出失敗"},
        {"There is no video at the moment", "暂时没有视频", "暫時沒有影片"},
        {"Not enough storage to save the account", "设备空间不足，无法保存账号", "裝置空間不足，無法保存帳號"},
    };
    const std::string language = findLanguage ? findLanguage() : "";
    const int column = language == "CN" ? 1 : language == "TW" ? 2 : 0;
    for (const auto& phrase : phrases)
        if (std::string_view(phrase[0]) == english) return phrase[column];
    return english;
}

bool canShowDialog() {
    return Device::hasDisplay() && !Clock::isSteppedByHand();
}

// ---- The login, stored in a file that only its owner can read

constexpr const char* loginFile = "/native_login";

// Returns an empty text if there is no login, or if it is incomplete: part of a login would count as another player's.
std::string readLogin(const char* file) {
    const std::string login = Files::read(Files::persistentFolder() + file).value_or("");
    const bool isWhole = login.size() == 32 && login.find_first_not_of("0123456789abcdef") == std::string::npos;
    return isWhole ? login : "";
}

// Files with the logins of the device's guest and of its owner's chat account. They stay after a log-out.
constexpr const char *guestFile = "/native_guest", *accountFile = "/native_account";

// Returns an empty text if the login can't be saved. The player would otherwise lose their progress at the next start.
std::string createLogin(const char* file) {
    const std::string login = SimulatedAccounts::randomId();
    return Files::write(Files::persistentFolder() + file, login, true) ? login : "";
}
std::string readOrCreateLogin(const char* file) {
    const std::string login = readLogin(file);
    return login.empty() ? createLogin(file) : login;
}

void saveLogin(const std::string& login) {
    Files::write(Files::persistentFolder() + loginFile, login, true);
}

void finishLogin(const char* event, const std::string& login) {
    if (login.empty()) return sendEvent("GUEST_LOGIN_ERROE", translate("Not enough storage to save the account"));
    saveLogin(login);
    sendEvent(event, login);
}

void finishLogin(const char* event, const char* failure, const SimulatedAccounts::Result& result) {
    result.login.empty() ? sendEvent(failure, translate(result.refusal)) : finishLogin(event, result.login);
}

void bindChatAccount() {
    const std::string login = readOrCreateLogin(accountFile);
    if (login.empty()) return sendEvent("WECHAT_LOGIN_ERROE", translate("Not enough storage to save the account"));
    sendEvent("WECHAT_BIND_SUCCESS", login);
}

void logInByPhoneCode(const std::string& number, const std::string& code) {
    const char* const failure = state.isLoggedIn ? "BIND_PHONE_FAILED" : "PHONE_LONGIN_ERROR";
    if (number.empty() || number != state.phone || code != state.choices.phoneCode)
        return sendEvent(failure, translate("This isn't the code we sent"));
    state.phone.clear();
    const SimulatedAccounts::Result result = SimulatedAccounts::logInByPhone(number);
    if (!state.isLoggedIn) return finishLogin("PHONE_LONGIN_SUCCESS", failure, result);
    result.login.empty() ? sendEvent(failure, translate(result.refusal))
                         : sendEvent("BIND_PHONE_SUCCESS", result.login);
}

void logInAs(SimulatedSdk::Login login) {
    if (login == SimulatedSdk::Login::ChatAccount)
        return finishLogin("WECHAT_LOGIN_SUCCESS", readOrCreateLogin(accountFile));
    finishLogin("GUEST_LOGIN_SUCCESS",
                login == SimulatedSdk::Login::NewGuest ? createLogin(guestFile) : readOrCreateLogin(guestFile));
}

void logInAsGuest() {
    if (state.choices.loginFails) return sendEvent("GUEST_LOGIN_ERROE", translate("The login service doesn't answer"));
    if (!canShowDialog() || !state.choices.asksForLogin) return logInAs(state.choices.login);
    TestDialog::show("Who wants to play?",
                     {{"This device's guest", [] { logInAs(SimulatedSdk::Login::Guest); }},
                      {"A new guest", [] { logInAs(SimulatedSdk::Login::NewGuest); }},
                      {"The chat account's owner", [] { logInAs(SimulatedSdk::Login::ChatAccount); }}});
}

// Logs in the last player. The first call after the start never asks the player: it fails if nobody was logged in.
void logInLastPlayer() {
    if (state.isLoggedIn) return bindChatAccount();
    const bool isSilent = !std::exchange(state.silentLoginDone, true);
    if (state.choices.loginFails)
        return sendEvent(isSilent ? "TOKEN_LOGIN_ERROR" : "GUEST_LOGIN_ERROE",
                         translate("The login service doesn't answer"));
    const std::string login = readLogin(loginFile);
    if (!login.empty()) return sendEvent("TOKEN_LOGIN_SUCCESS", login);
    if (isSilent) return sendEvent("TOKEN_LOGIN_ERROR", "nobody is logged in on this device");
    logInAsGuest();
}

// The chat app is already logged in, so no password is needed.
void logInByChat() {
    if (state.isLoggedIn) return bindChatAccount();
    if (state.choices.loginFails) return sendEvent("WECHAT_LOGIN_ERROE", translate("The login service doesn't answer"));
    logInAs(SimulatedSdk::Login::ChatAccount);
}

// Logs in with the name or number, and the password or code, that the player has typed into the game's login window.
void logIn(const std::string& loginMethod, const std::string& account, const std::string& passwordOrCode) {
    if (loginMethod == "Guest") return logInAsGuest();
    if (loginMethod == "Chat") return logInByChat();
    const bool isPhone = loginMethod == "Phone";
    if (state.choices.loginFails)
        return sendEvent(isPhone ? "PHONE_LONGIN_ERROR" : "ACCOUNT_LOGIN_ERROE",
                         translate("The login service doesn't answer"));
    if (isPhone) return logInByPhoneCode(account, passwordOrCode);
    finishLogin("ACCOUNT_LOGIN_SUCCESS", "ACCOUNT_LOGIN_ERROE",
                SimulatedAccounts::logInByName(account, passwordOrCode));
}

void signUp(const std::string& account, const std::string& password) {
    if (state.choices.loginFails)
        return sendEvent("ACCOUNT_REGISTER_ERROR", translate("The login service doesn't answer"));
    if (account.empty() || password.empty())
        return sendEvent("ACCOUNT_REGISTER_ERROR", translate("An account needs a name and a password"));
    finishLogin("ACCOUNT_REGISTER_SUCCESS", "ACCOUNT_REGISTER_ERROR", SimulatedAccounts::signUp(account, password));
}

void sendCode(const std::string& phone) {
    if (phone.find_first_of("0123456789") == std::string::npos)
        return sendEvent("PHONE_VERIFICATION_CODE_REQUEST_ERROR", translate("This isn't a phone number"));
    state.phone = phone;
    sendEvent("PHONE_VERIFICATION_CODE_REQUEST_SUCCESS");
    if (canShowDialog())
        TestDialog::show("A message for " + phone + ": your code is " + state.choices.phoneCode, {{"OK", nullptr}});
}

void logOut() {
    if (state.choices.logoutFails) return sendEvent("SDK_LOGOUT_ERROR", translate("The log-out failed"));
    Files::remove(Files::persistentFolder() + loginFile);
    state.silentLoginDone = state.isLoggedIn = false;
    sendEvent("SDK_LOGOUT_SUCCESS", "1");
}

// ---- Payments and adverts

std::function<int(const std::string&)> findPrice;

// Returns a text such as "$9.99".
std::string priceText(const std::string& sign, int cents) {
    const std::string rest = std::to_string(cents % 100);
    return sign + std::to_string(cents / 100) + (rest.size() < 2 ? ".0" : ".") + rest;
}

// Writes the payment to the ledger first, because the server checks it there as soon as the game knows of it.
void completePayment(const std::string& order, const std::string& product, SimulatedSdk::Payment payment) {
    if (payment == SimulatedSdk::Payment::Canceled || payment == SimulatedSdk::Payment::Unanswered) return;
    const std::string purchase = "test-purchase-" + SimulatedAccounts::randomId();
    if (!StoreLedger().add({order, product, purchase}))
        return Log::error("the test store can't write the payment to its ledger");
    if (payment == SimulatedSdk::Payment::Unreported) return;
    for (int times = payment == SimulatedSdk::Payment::ReportedTwice ? 2 : 1; times > 0; --times)
        sendEvent("PayFinish", purchase + "::" + product);
}

void startPayment(const std::vector<Json>& arguments) {
    if (arguments.size() < 8) return Log::error("a payment was started with too few arguments");
    const std::string order = arguments[1].text(), product = arguments[2].text();
    if (!canShowDialog()) return completePayment(order, product, state.choices.payment);
    const std::string price = priceText(arguments[6].text(), std::atoi(arguments[4].text().c_str()));
    using Payment = SimulatedSdk::Payment;
    TestDialog::show("Buy " + arguments[5].text() + " for " + price + "?",
                     {{"Pay with test money", [=] { completePayment(order, product, Payment::Done); }},
                      {"Pay, but the news gets lost", [=] { completePayment(order, product, Payment::Unreported); }},
                      {"Cancel", nullptr}});
}

void playAdvert() {
    if (!state.choices.isAdvertLoaded)
        return sendEvent("RewardAdPlayFailed", translate("There is no video at the moment"));
    sendEvent("RewardAdPlayStart");
    const auto watchToEnd = [] {
        sendEvent("Reward");
        sendEvent("RewardAdPlayEnd");
        sendEvent("RewardAdClosed");
    };
    const auto closeEarly = [] { sendEvent("RewardAdClosed"); };
    if (canShowDialog())
        TestDialog::show("An advert would play now.",
                         {{"Watch it to the end", watchToEnd}, {"Close it early", closeEarly}});
    else
        state.choices.watchesAdvert ? watchToEnd() : closeEarly();
}

void showInvitation(const std::string& link) {
    if (canShowDialog())
        TestDialog::show("A phone would now ask who should get your invitation: " + link,
                         {{"Copy the link", [link] { Device::setClipboard(link); }}, {"Close", nullptr}});
}

void sendPrices(const std::vector<Json>& arguments) {
    Json prices = Json::object();
    if (!arguments.empty() && findPrice)
        for (const Json& id : arguments[0].items())
            if (const int cents = findPrice(id.text()); cents > 0) prices.set(id.text(), priceText("$", cents));
    sendEvent("AllProductPrice", toBase64(prices.dump()));
}

}  // namespace

void SimulatedSdk::start() {
    Json device = Json::object();
    device.set("RELEASE", "desktop");
    device.set("MODEL", "stand-in");
    device.set("inviteCode", "");
    device.set("channelCode", "vorn");
    sendToGame("SdkInit", device.dump());
}

void SimulatedSdk::call(std::string_view name, std::vector<Json> arguments) {
    Log::info("native call " + std::string(name));
    state.calls.emplace_back(name);
    const auto text = [&](size_t i) { return i < arguments.size() ? arguments[i].text() : std::string(); };
    if (name == "SDKLogin") return arguments.empty() ? logInLastPlayer() : logIn(text(0), text(1), text(2));
    if (name == "SDKLogOut") return logOut();
    if (name == "SDKSwitchAccount") return saveLogin(text(0));
    if (name == "SDKRegister") return signUp(text(0), text(1));
    if (name == "SDKPhoneVerificationCodeRequst") return sendCode(text(0));
    if (name == "SDKVerification") return sendEvent("SDK_VERIFY_STATUS_RSPD", state.choices.verificationStatus);
    if (name == "isLoadedAds") return sendEvent(state.choices.isAdvertLoaded ? "PlayAd" : "ShowLoadTips");
    if (name == "PlayAds") return playAdvert();
    if (name == "FindAllProductPrice") {
        // The game requests the prices before each login.
        state.isLoggedIn = false;
        return sendPrices(arguments);
    }
    if (name == "LoginSucceed") state.isLoggedIn = true;
    if (name == "Recharge") return startPayment(arguments);
    if (name == "InviteFriends") return showInvitation(text(0));
    if (name == "LoaclNotifier") {
        state.notifications[std::atoi(text(2).c_str())] = std::atoi(text(1).c_str());
        return;
    }
    if (name == "QuitGame") return sendToGame("QuitGame", "1");
    // All other calls need no reply.
}

SimulatedSdk::Choices& SimulatedSdk::choices() {
    return state.choices;
}
void SimulatedSdk::setLanguage(std::function<std::string()> language) {
    findLanguage = std::move(language);
}
void SimulatedSdk::setPrices(std::function<int(const std::string& product)> prices) {
    findPrice = std::move(prices);
}
const std::vector<std::string>& SimulatedSdk::calls() {
    return state.calls;
}
const std::map<int, int>& SimulatedSdk::notifications() {
    return state.notifications;
}
void SimulatedSdk::reset() {
    state = {};
}

}  // namespace engine
