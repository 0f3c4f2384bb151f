/*
 * Plays the part of a phone's login, payment and advert services for the game. call() takes a
 * request by name, and answers go back a frame later as messages to the node "SDKManager", most of
 * them events in JSON. The choices in the shared state decide how requests turn out, unless a
 * dialog can ask the player. Whether somebody is playing is part of that state too, and turns a
 * chat or phone login into a binding. Logins are kept in files and so outlast the process, while
 * the state doesn't.
 */
#include "engine/sdk/native_sdk.h"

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
#include "engine/sdk/native_accounts.h"
#include "engine/sdk/store_ledger.h"
#include "engine/sdk/test_dialog.h"

namespace engine {

namespace {

// Everything that reset() puts back to its defaults. The login files and the price function aren't
// part of it, so a login kept before a reset is still found afterwards.
struct State {
    NativeSdk::Choices choices;
    std::vector<std::string> calls;
    bool asked = false;    // the login choices have been shown: the next call is the player's choice
    bool playing = false;  // somebody is in the game: the next login binds another account to it
    std::string phone;     // a code was sent to it
};
// Shared by all functions below, and by dialog buttons that are pressed long after the call that
// showed them.
State state;

// ---- answers

void send(std::string method, std::string text) {
    // The wait lets the game's call return before its answer arrives. The node is looked up only
    // then, so it may be created in the meantime. The closure owns both texts, because it outlives
    // this function.
    afterFrames(1, [method = std::move(method), text = std::move(text)] {
        if (Node* receiver = Node::find("SDKManager"))
            receiver->sendMessage(method, text);
        else
            Log::error("nobody hears the native side's " + method);
    });
}

// An event without an argument has no "args" field at all, rather than an empty one.
void raise(const char* event) {
    Json message = Json::object();
    message.set("Event", event);
    send("CallVexor", message.dump());
}

void raise(const char* event, const std::string& argument) {
    Json message = Json::object();
    message.set("Event", event);
    message.set("args", argument);
    send("CallVexor", message.dump());
}

// What the player reads, in his device's language.
std::string spoken(const char* english) {
    // The English phrase in the first column is the key and must match the caller's text exactly,
    // including the reasons that NativeAccounts gives. Rewording one there without changing it
    // here leaves it untranslated.
    static constexpr const char* phrases[][3] = {
        {"The login service doesn't answer", "登录服务没有响应", "登入服務沒有回應"},
        {"An account needs a name and a password", "账号需要名称和密码", "帳號需要名稱和密碼"},
        {"This is no phone number", "这不是手机号码", "這不是手機號碼"},
        {"This isn't the code that was sent", "验证码不正确", "驗證碼不正確"},
        {"Somebody has this name already", "这个名称已被使用", "這個名稱已被使用"},
        {"Name and password don't fit", "名称或密码不正确", "名稱或密碼不正確"},
        {"The log-out failed", "退出登录失败", "登出失敗"},
        {"There is no advert at the moment", "暂时没有视频", "暫時沒有影片"},
        {"This device has no room to keep an account", "设备空间不足，无法保存账号", "裝置空間不足，無法保存帳號"},
    };
    const std::string language = Device::systemLanguage();
    const int column = language == "ChineseSimplified" ? 1 : language == "ChineseTraditional" ? 2 : 0;
    for (const auto& phrase : phrases)
        if (std::string_view(phrase[0]) == english) return phrase[column];
    // A phrase that isn't in the table is shown in English.
    return english;
}

// Where this is false, nobody could answer a dialog, so callers must go on without one, mostly by
// following state.choices.
bool canAsk() {
    return Device::hasDisplay() && !Clock::isByHand();
}

// ---- the login, kept in a file that only its owner can read

constexpr const char* loginFile = "/native_login";

// Empty when there is none. A torn one would be another player's.
std::string keptLogin(const char* file) {
    const std::string login = Files::read(Files::persistentFolder() + file).value_or("");
    // This is the form that randomId() gives. A file with only 20 digits, or with a line break at
    // its end, counts as none.
    const bool isWhole = login.size() == 32 && login.find_first_not_of("0123456789abcdef") == std::string::npos;
    return isWhole ? login : "";
}

// The logins that this device can prove, whoever plays: its guest's, and the chat account of its owner. They outlive a
// log-out.
constexpr const char *guestFile = "/native_guest", *accountFile = "/native_account";

// Empty when it can't be kept: whoever played with it would lose his game at the next start.
std::string newLogin(const char* file) {
    const std::string login = NativeAccounts::randomId();
    return Files::write(Files::persistentFolder() + file, login, true) ? login : "";
}
// Makes the login at first use and returns the same one from then on. A damaged file is replaced
// by a new login. The result is empty only if that can't be written.
std::string knownLogin(const char* file) {
    const std::string login = keptLogin(file);
    return login.empty() ? newLogin(file) : login;
}

void keepLogin(const std::string& login) {
    Files::write(Files::persistentFolder() + loginFile, login, true);
}

// The login is stored before the game hears of it, so that the next start can find it. An empty
// one means that newLogin() couldn't write its file.
void enter(const char* event, const std::string& login) {
    if (login.empty()) return raise("GUEST_LOGIN_ERROE", spoken("This device has no room to keep an account"));
    keepLogin(login);
    raise(event, login);
}

void enter(const char* event, const char* failure, const NativeAccounts::Answer& answer) {
    answer.login.empty() ? raise(failure, spoken(answer.why)) : enter(event, answer.login);
}

// Unlike enter(), this leaves the kept login alone: the account is added to the running game, and
// the next start still finds the login that was kept before.
void bindAccount() {
    const std::string login = knownLogin(accountFile);
    if (login.empty()) return raise("WECHAT_LOGIN_ERROE", spoken("This device has no room to keep an account"));
    raise("WECHAT_BIND_SUCCESS", login);
}

void usePhone(const std::string& number, const std::string& code) {
    const char* const failure = state.playing ? "BIND_PHONE_FAILED" : "PHONE_LONGIN_ERROR";
    // The number must be the one that sendCode() saw last. The check for an empty number is needed
    // because state.phone is empty until a code is sent, and two empty texts would match.
    if (number.empty() || number != state.phone || code != state.choices.phoneCode)
        return raise(failure, spoken("This isn't the code that was sent"));
    // A code works once. Another try with it is refused until sendCode() has run again.
    state.phone.clear();
    const NativeAccounts::Answer answer = NativeAccounts::byPhone(number);
    // During a game the number is only bound, so the kept login stays as it is. Otherwise enter()
    // stores the number's login.
    if (!state.playing) return enter("PHONE_LONGIN_SUCCESS", failure, answer);
    answer.login.empty() ? raise(failure, spoken(answer.why)) : raise("BIND_PHONE_SUCCESS", answer.login);
}

void enterAs(NativeSdk::Login login) {
    if (login == NativeSdk::Login::Account) return enter("WECHAT_LOGIN_SUCCESS", knownLogin(accountFile));
    // A new guest overwrites the guest file, so from then on he is the one that "This device's
    // guest" leads to.
    enter("GUEST_LOGIN_SUCCESS", login == NativeSdk::Login::NewGuest ? newLogin(guestFile) : knownLogin(guestFile));
}

void logInAsGuest() {
    if (state.choices.loginFails) return raise("GUEST_LOGIN_ERROE", spoken("The login service doesn't answer"));
    // Without a dialog, choices.login decides at once. With one, the answer comes only after a
    // button is pressed.
    if (!canAsk() || !state.choices.asksWhoPlays) return enterAs(state.choices.login);
    TestDialog::show("Who wants to play?", {{"This device's guest", [] { enterAs(NativeSdk::Login::Guest); }},
                                            {"A new guest", [] { enterAs(NativeSdk::Login::NewGuest); }},
                                            {"The chat account's owner", [] { enterAs(NativeSdk::Login::Account); }}});
}

// As whoever was in last.
void logIn() {
    if (state.playing) return bindAccount();
    // exchange() returns the old value, so only the first call after a start, a reset or a log-out
    // is silent. With no login kept, that call gives TOKEN_LOGIN_ERROR, and the second one goes on
    // to logInAsGuest(). A binding returns earlier and doesn't count as a call here.
    const bool silent = !std::exchange(state.asked, true);
    if (state.choices.loginFails)
        return raise(silent ? "TOKEN_LOGIN_ERROR" : "GUEST_LOGIN_ERROE", spoken("The login service doesn't answer"));
    const std::string login = keptLogin(loginFile);
    if (!login.empty()) return raise("TOKEN_LOGIN_SUCCESS", login);
    if (silent) return raise("TOKEN_LOGIN_ERROR", "nobody is logged in on this device");
    logInAsGuest();
}

// The phone's chat app knows who its owner is.
void logInByChat() {
    if (state.playing) return bindAccount();
    if (state.choices.loginFails) return raise("WECHAT_LOGIN_ERROE", spoken("The login service doesn't answer"));
    enterAs(NativeSdk::Login::Account);
}

// With what the player has typed into the game's own window.
void logIn(const std::string& way, const std::string& account, const std::string& proof) {
    if (way == "Guest") return logInAsGuest();
    if (way == "Chat") return logInByChat();
    // Any other way than "Guest", "Chat" and "Phone" is taken as a name with its password.
    const bool isPhone = way == "Phone";
    if (state.choices.loginFails)
        return raise(isPhone ? "PHONE_LONGIN_ERROR" : "ACCOUNT_LOGIN_ERROE",
                     spoken("The login service doesn't answer"));
    if (isPhone) return usePhone(account, proof);
    enter("ACCOUNT_LOGIN_SUCCESS", "ACCOUNT_LOGIN_ERROE", NativeAccounts::byName(account, proof));
}

void signUp(const std::string& account, const std::string& password) {
    if (state.choices.loginFails) return raise("ACCOUNT_REGISTER_ERROR", spoken("The login service doesn't answer"));
    if (account.empty() || password.empty())
        return raise("ACCOUNT_REGISTER_ERROR", spoken("An account needs a name and a password"));
    // Signing up also logs in: enter() keeps the new login, so the next start needs no password.
    enter("ACCOUNT_REGISTER_SUCCESS", "ACCOUNT_REGISTER_ERROR", NativeAccounts::signUp(account, password));
}

void sendCode(const std::string& phone) {
    if (phone.find_first_of("0123456789") == std::string::npos)
        return raise("PHONE_VERIFICATION_CODE_REQUEST_ERROR", spoken("This is no phone number"));
    // Only the latest number is remembered. Asking for a code for a second number makes the first
    // one's useless.
    state.phone = phone;
    raise("PHONE_VERIFICATION_CODE_REQUEST_SUCCESS");
    // No message is really sent, so the dialog shows the code. Without a display it has to be
    // known from choices.phoneCode.
    if (canAsk())
        TestDialog::show("A message for " + phone + ": your code is " + state.choices.phoneCode, {{"OK", nullptr}});
}

void logOut() {
    if (state.choices.logoutFails) return raise("SDK_LOGOUT_ERROR", spoken("The log-out failed"));
    Files::remove(Files::persistentFolder() + loginFile);
    // With `asked` cleared, the next logIn() is silent again and fails, since the kept login is
    // gone. With `playing` cleared, a login enters the game instead of binding to it.
    state.asked = state.playing = false;
    raise("SDK_LOGOUT_SUCCESS", "1");
}

// ---- payment and adverts

std::function<int(const std::string&)> priceOf;

// "$9.99"
std::string priceText(const std::string& sign, int cents) {
    // A single digit gets a zero before it: 905 cents leave "5" and give "9.05", while 999 leave
    // "99" and give "9.99".
    const std::string rest = std::to_string(cents % 100);
    return sign + std::to_string(cents / 100) + (rest.size() < 2 ? ".0" : ".") + rest;
}

// The money is taken once that is written down; only then does anybody hear of it.
void pay(const std::string& order, const std::string& product, NativeSdk::Payment payment) {
    // Both end without an entry in the ledger and without an event, so the game hears nothing.
    if (payment == NativeSdk::Payment::Refused || payment == NativeSdk::Payment::Hanging) return;
    const std::string purchase = "test-purchase-" + NativeAccounts::randomId();
    if (!StoreLedger().add({order, product, purchase})) return Log::error("the store can't write down a payment");
    // The payment is in the ledger by now, but no event tells the game.
    if (payment == NativeSdk::Payment::Unheard) return;
    // Both events of a doubled payment carry the same purchase, which is how they can be told from
    // two payments. The order isn't in the event, only in the ledger.
    for (int times = payment == NativeSdk::Payment::Doubled ? 2 : 1; times > 0; --times)
        raise("PayFinish", purchase + "::" + product);
}

void recharge(const std::vector<Json>& arguments) {
    // Used are 1, the order; 2, the product; 4, the price in cents; 5, the name to show; and 6,
    // the currency sign. A price that isn't a number reads as 0.
    if (arguments.size() < 8) return Log::error("a payment lacks arguments");
    const std::string order = arguments[1].text(), product = arguments[2].text();
    if (!canAsk()) return pay(order, product, state.choices.payment);
    const std::string price = priceText(arguments[6].text(), std::atoi(arguments[4].text().c_str()));
    using Payment = NativeSdk::Payment;
    // The buttons hold copies of the order and the product, because they are pressed after this
    // function has returned. Cancelling sends no event.
    TestDialog::show("Buy " + arguments[5].text() + " for " + price + "?",
                     {{"Pay with test money", [=] { pay(order, product, Payment::Done); }},
                      {"Pay, but the news gets lost", [=] { pay(order, product, Payment::Unheard); }},
                      {"Cancel", nullptr}});
}

void playAdvert() {
    if (!state.choices.advertLoaded) return raise("RewardAdPlayFailed", spoken("There is no advert at the moment"));
    raise("RewardAdPlayStart");
    // Both ways end with RewardAdClosed, but only watching to the end sends Reward before it.
    const auto watch = [] {
        raise("Reward");
        raise("RewardAdPlayEnd");
        raise("RewardAdClosed");
    };
    const auto leave = [] { raise("RewardAdClosed"); };
    if (canAsk())
        TestDialog::show("An advert would play now.", {{"Watch it to the end", watch}, {"Close it early", leave}});
    else
        state.choices.watchAdvert ? watch() : leave();
}

// No event goes back to the game, and without a dialog nothing happens at all.
void invite(const std::string& link) {
    if (canAsk())
        TestDialog::show("A phone would ask now whom to send your invitation: " + link,
                         {{"Copy the link", [link] { Device::setClipboard(link); }}, {"Close", nullptr}});
}

void tellPrices(const std::vector<Json>& arguments) {
    Json prices = Json::object();
    // Products with a price of 0 or less are left out. The event is sent even if no price is
    // known, and then carries an empty object.
    if (!arguments.empty() && priceOf)
        for (const Json& id : arguments[0].items())
            if (const int cents = priceOf(id.text()); cents > 0) prices.set(id.text(), priceText("$", cents));
    raise("AllProductPrice", toBase64(prices.dump()));
}

}  // namespace

// The message arrives a frame later, so the node "SDKManager" must exist by then; otherwise an
// error is logged instead.
void NativeSdk::start() {
    Json device = Json::object();
    device.set("RELEASE", "desktop");
    device.set("MODEL", "stand-in");
    device.set("inviteCode", "");
    device.set("channelCode", "vorn");
    send("SdkInit", device.dump());
}

void NativeSdk::call(std::string_view name, std::vector<Json> arguments) {
    Log::info("native call " + std::string(name));
    // Recorded before the name is looked at, so calls() also lists requests that do nothing here.
    state.calls.emplace_back(name);
    // A missing argument reads as empty text, which the functions below turn down or ignore as
    // they would an empty input.
    const auto text = [&](size_t i) { return i < arguments.size() ? arguments[i].text() : std::string(); };
    if (name == "SDKLogin") return arguments.empty() ? logIn() : logIn(text(0), text(1), text(2));
    if (name == "SDKLogOut") return logOut();
    // Sends no event. The login is returned by the next silent logIn(), provided it has the form
    // that keptLogin() accepts.
    if (name == "SDKSwitchAccount") return keepLogin(text(0));
    if (name == "SDKRegister") return signUp(text(0), text(1));
    if (name == "SDKPhoneVerificationCodeRequst") return sendCode(text(0));
    if (name == "SDKVerification") return raise("SDK_VERIFY_STATUS_RSPD", state.choices.verification);
    if (name == "isLoadedAds") return raise(state.choices.advertLoaded ? "PlayAd" : "ShowLoadTips");
    if (name == "PlayAds") return playAdvert();
    if (name == "FindAllProductPrice") {
        // The game asks before each login.
        state.playing = false;
        return tellPrices(arguments);
    }
    // From here on chat and phone logins bind to this game, until a log-out or the next request
    // for prices.
    if (name == "LoginSucceed") state.playing = true;
    if (name == "Recharge") return recharge(arguments);
    if (name == "InviteFriends") return invite(text(0));
    if (name == "QuitGame") return send("QuitGame", "1");
    // The others are told, not asked.
}

// This is the live state, so a change counts from the next request on, and also for a dialog that
// reads it later.
NativeSdk::Choices& NativeSdk::choices() {
    return state.choices;
}
// The function returns cents for a product. Until it is set, tellPrices() answers without prices.
void NativeSdk::setPrices(std::function<int(const std::string& product)> prices) {
    priceOf = std::move(prices);
}
const std::vector<std::string>& NativeSdk::calls() {
    return state.calls;
}
void NativeSdk::reset() {
    state = {};
}

}  // namespace engine
