/*
 * Leads the player from the consent and login windows into the game and back out again. CsvUpdate
 * permits logins and, if autoSDKLog is set, starts a silent one; loginRspd then closes the login
 * windows. AccountProx listens to many of the same events and keeps the account's data, while the
 * code here reads that data and looks after windows, messages and timeouts. The ways out meet in
 * LogOut, which makes the models and controllers forget the player. Callers set autoSDKLog before
 * it, as the flag decides whether the next login happens without asking.
 */
#include "client/account/account_sys.h"

#include "client/account/account_prox.h"
#include "client/account/bind_views.h"
#include "client/account/consent_views.h"
#include "client/account/login_view.h"
#include "client/account/register_view.h"
#include "client/account/sdk_manager.h"
#include "client/battle/board/game_play_controller.h"
#include "client/config/text_id.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_config.h"
#include "client/core/game_event_type.h"
#include "client/core/game_timer.h"
#include "client/core/logger.h"
#include "client/core/music_manager.h"
#include "client/lobby/battle_main_sys.h"
#include "client/net/gate_proxy.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/resources/ui_package_manager.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/loading_sys.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/msg_box_view.h"
#include "client/ui/ui_window_manager.h"
#include "client/ui/wait_views.h"
#include "common/messages/account.h"
#include "common/messages/player.h"
#include "common/messages/server.h"
#include "engine/base/clock.h"
#include "engine/base/loop.h"
#include "engine/device/device.h"

using LoginEvent = GameEventType::VantrelSDKEvent;

static const TextId noNetwork = 94001, noAnswer = 94002, updateNeeded = 94003, noteTitle = 94004, updateLabel = 94005,
                    pleaseWait = 94006, couldNotSignIn = 500001, playsElsewhere = 500008;
static const TextId breakTitle = 500002, enoughPlayed = 500003, confirmAge = 500004, closedAtNight = 500005,
                    quitLabel = 500006;

// These events share one handler, because each brings its own text to show.
static constexpr GameEvent<std::string> sdkErrors[] = {
    LoginEvent::SDK_LOGOUT_ERROR,
    LoginEvent::PHONE_LONGIN_ERROR,
    LoginEvent::PHONE_VERIFICATION_CODE_REQUEST_ERROR,
    LoginEvent::ACCOUNT_REGISTER_ERROR,
    LoginEvent::ACCOUNT_LOGIN_ERROE,
    LoginEvent::WECHAT_LOGIN_ERROE,  // also sent when a binding fails
    LoginEvent::GUEST_LOGIN_ERROE,
    LoginEvent::BIND_PHONE_FAILED,
};

void AccountSys::init() {
    PATCHABLE(AccountSys::init);
    isShowShowRightAgeView = StoredAccount::sawRightAge.get();
}

void AccountSys::OnEnter() {
    PATCHABLE(AccountSys::OnEnter);
    // AccountProx handles the same login reply and stores the account; this handler takes care of
    // the windows.
    m_listening.to(this, &AccountSys::loginRspd);
    m_listening.to(this, &AccountSys::ServerError);
    m_listening.to(this, &AccountSys::UserLogoutRspd);
    m_listening.to(this, &AccountSys::UserDataRspd);
    m_listening.to(GameEventType::EVENT_CSV_UPDATE, this, &AccountSys::CsvUpdate);
    m_listening.to(GameEventType::EVENT_LANGUAGE_CHANGED, this, &AccountSys::LanguageChanged);
    m_listening.to(LoginEvent::ACCOUNT_REGISTER_SUCCESS, this, &AccountSys::SDKRegisterSuccess);
    m_listening.to(LoginEvent::SDK_VERIFY_STATUS_RSPD, this, &AccountSys::SDKVerifyStatusRspd);
    m_listening.to(LoginEvent::BIND_PHONE_SUCCESS, this, &AccountSys::SDKBindSuccess);
    m_listening.to(LoginEvent::WECHAT_BIND_SUCCESS, this, &AccountSys::SDKBindSuccess);
    m_listening.to(LoginEvent::SDK_LOGOUT_SUCCESS, this, &AccountSys::SDKLogOut);
    for (const GameEvent<std::string>& event : sdkErrors) m_listening.to(event, this, &AccountSys::SDKShowFloatError);
    m_listening.to(LoginEvent::AddictedPrevention, this, &AccountSys::AddictedPrevention);
    m_listening.to(LoginEvent::AddictedPrevention_Ban_Time, this, &AccountSys::AddictedPreventionBanTime);
    m_listening.to(NetManager::inst().NetworkErrorHandler, this, &AccountSys::NetworkErrorTips);
    m_listening.to(NetManager::inst().LongTimeMsgHandler, this, &AccountSys::ShowWaitView);
    m_listening.to(NetManager::inst().MustWaitHandler, this, &AccountSys::AskToWait);
    // Reacts to replies of whatever type, in order to remove network messages and to notice a lost
    // login.
    m_listening.to(NetManager::inst().MessageHandler, this, &AccountSys::CheckErrorTips);
    m_listening.to(LoadingSys::inst().PictureClick, this, &AccountSys::LoadingPictureClick);
    m_listening.to(LoadingSys::inst().RightAgeClick, this, &AccountSys::ShowRightAgeView);
}

// Counts from the last completed logout, or from the start of the program. If a logout finished at
// 600 seconds and the clock shows 1000, the result is 400.
int AccountSys::SecondsOnline() const {
    PATCHABLE(AccountSys::SecondsOnline);
    return static_cast<int>(engine::Clock::sinceStart()) - onlineTime;
}

void AccountSys::startLogin() {
    PATCHABLE(AccountSys::startLogin);
    AccountProx::inst().TryGetLocalAccount();
    uiWindowManager::inst().ShowWindow<LoginView>();
}

void AccountSys::ShowAgreePrivacyPolicy() {
    PATCHABLE(AccountSys::ShowAgreePrivacyPolicy);
    // The consent is read from the device first. Before that, account.agreePrivate still has its
    // default, and the player would be asked again.
    AccountProx::inst().TryGetLocalAccount();
    if (AccountProx::inst().account.agreePrivate)
        startLogin();
    else
        uiWindowManager::inst().ShowWindow<PrivacyPolicyView>();
}

void AccountSys::CsvUpdate() {
    PATCHABLE(AccountSys::CsvUpdate);
    // An outdated client gets no further than this box: canLogin stays as it is and no login is
    // started.
    if (GateProxy::inst().isUpdateVersion)
        return MsgBoxController::inst().ShowMsgBox(
            {.title = noteTitle,
             .content = updateNeeded,
             .btnText = updateLabel,
             .okBtnClick = [] { engine::Device::openInBrowser(GateProxy::inst().updateUrl); },
             .okClose = true,
             .allCancel = true});
    // From here on, a tap on the loading picture can start a login, and MustChoose can become
    // true.
    canLogin = true;
    if (autoSDKLog) {
        Logger::info("尝试静默登录");
        // The flag counts for one attempt, so a later update of the tables doesn't start another
        // silent login.
        autoSDKLog = false;
        LogInSilently();
    } else if (LoginView* view = uiWindowManager::inst().Showing<LoginView>()) {
        // There is no automatic login, so the player has to choose how to log in.
        view->ShowContent("");
    }
}

void AccountSys::LogInSilently() {
    PATCHABLE(AccountSys::LogInSilently);
    // Starts the timeout that MustChoose checks, so it belongs to each silent attempt.
    m_askedAt = engine::Clock::sinceStart();
    SDKManager::inst().Login(ELoginType::Token, "", "", false);
}

// Tells whether the silent login has taken too long. If it was asked at 12 seconds, this becomes
// true after 17. While a login request is queued, it stays false, because then the SDK has
// answered and the server's reply is still to come.
bool AccountSys::MustChoose() const {
    PATCHABLE(AccountSys::MustChoose);
    constexpr double loginTimeout = 5;  // seconds for the native SDK to answer
    return canLogin && !NetManager::inst().isQueued(CG_User_Login_Rqst::wCmd) &&
           engine::Clock::sinceStart() > m_askedAt + loginTimeout;
}

void AccountSys::loginRspd(const GC_User_Login_Rspd& reply) {
    PATCHABLE(AccountSys::loginRspd, reply);
    // A failed login brings back the choices if the window is open, so the player can try another
    // way. canLogin stays set for that.
    if (!AccountProx::IsLogin(reply)) {
        if (LoginView* view = uiWindowManager::inst().Showing<LoginView>()) view->ShowContent("");
        return FloatTipsController::inst().ShowTips(couldNotSignIn);
    }
    // Stops taps on the loading picture from starting a second login.
    canLogin = false;
    const LoginView* choices = uiWindowManager::inst().Showing<LoginView>();
    // Has to be read before HideLoginView closes the window to which the pointer refers.
    const bool hasChosen = choices && choices->HasChoices();
    HideLoginView();
    GameConfig::CurrencySign = reply.currencySymbol;
    m_userID = reply.userId;
    uiWindowManager::inst().ForceClose("LoginServerView");
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_PLAYER_LOGIN);
    if (!GameConfig::m_PolicyLogin) return;
    PolicyLoginView* consent = uiWindowManager::inst().ShowWindow<PolicyLoginView>();
    // Only players who saw the choices have something to go back to; after a silent login there
    // was no such step. The window may also be missing, hence the check for null.
    if (consent && hasChosen) consent->LeadBack();
}

// Reports each login to the native SDK once.
void AccountSys::UserDataRspd(const GC_User_Data_Rspd& reply) {
    PATCHABLE(AccountSys::UserDataRspd, reply);
    // User data can arrive again during the same session. The flag lets the first successful reply
    // through and is cleared at once, so a failed reply doesn't use it up.
    if (reply.errorCode != 0 || !gameDataPorx::inst().firstGetUserData) return;
    gameDataPorx::inst().firstGetUserData = false;
    const AccountModel& account = AccountProx::inst().account;
    const ServerInfo& gate = GateProxy::inst().data;
    SDKManager& sdk = SDKManager::inst();
    sdk.LoginSucceed(account.userID, reply.nickName, reply.rank, gate.gameServerId, gate.gameServerName, 1, reply.gem,
                     std::to_string(account.regTime));
    // Equal times mean that this login created the account. Both come from the login reply, so
    // AccountProx must have handled that one before.
    if (account.regTime == account.loginTime) sdk.QuellEventAchievement(E_QuellEventType::CREAT_ROLE, 0, 0, "");
    sdk.QuellEventAchievement(E_QuellEventType::LOGIN, 0, 0, "");
}

void AccountSys::LoadingPictureClick() {
    PATCHABLE(AccountSys::LoadingPictureClick);
    // While the choices are shown, a tap next to them does nothing.
    const LoginView* view = uiWindowManager::inst().Showing<LoginView>();
    if (canLogin && !(view && view->HasChoices())) LogInSilently();
}

void AccountSys::LanguageChanged() {
    PATCHABLE(AccountSys::LanguageChanged);
    UIPackageManager::inst().LoadUIExXML();
    // Brings the same player back in the new language without asking. It is set before LogOut
    // because listeners of LoggedOut may already begin the next login.
    autoSDKLog = true;
    LogOut();
}

void AccountSys::ServerError(const GC_Server_Error_Rspd& reply) {
    PATCHABLE(AccountSys::ServerError, reply);
    // Don't log it as an error: errors are reported to the server, which already knows this one.
    if (reply.errorCode == 0) engine::Log::info(reply.errorInfo);
    // The game sends a heartbeat every few seconds, so don't repeat the text for each.
    if (!NetManager::inst().AnsweredRequest<CG_Heartbeat_Rqst>()) FloatTipsController::inst().ShowTips(noAnswer);
}

// Only closes the window. The login request for the new account is sent by AccountProx, which
// listens to the same event.
void AccountSys::SDKRegisterSuccess(const std::string& data) {
    PATCHABLE(AccountSys::SDKRegisterSuccess, data);
    HideRegisterView();
}

// The SDK has accepted the login, but the server hasn't bound it yet: AccountProx sends that
// request on the same event. If it is refused, UserBindingRspd deals with it.
void AccountSys::SDKBindSuccess(const std::string& data) {
    PATCHABLE(AccountSys::SDKBindSuccess, data);
    HideBindView();
}

void AccountSys::SDKShowFloatError(const std::string& errorMsg) {
    PATCHABLE(AccountSys::SDKShowFloatError, errorMsg);
    Logger::info("SDKShowFloatError" + errorMsg);
    FloatTipsController::inst().ShowTips(errorMsg);
}

void AccountSys::NetworkErrorTips() {
    PATCHABLE(AccountSys::NetworkErrorTips);
    // The wait is over, so its window goes even if the box below isn't shown.
    uiWindowManager::inst().HideWindow<NetLongTimeView>();
    // Don't replace a box that only code may close. Otherwise, a minor could go on playing by losing the connection.
    if (uiWindowManager::inst().IsAlreadyShowed<MsgBoxView>() && MsgBoxController::inst().box.okClose) return;
    MsgBoxController::inst().ShowMsgBox(
        {.title = noteTitle, .content = engine::Device::hasNetwork() ? noAnswer : noNetwork, .allCancel = true});
    // Lets CheckErrorTips remove this box as soon as a reply arrives, without touching boxes on
    // other subjects.
    MsgBoxController::inst().isNetWorkErrTips = true;
}

void AccountSys::ShowWaitView() {
    PATCHABLE(AccountSys::ShowWaitView);
    uiWindowManager::inst().ShowWindow<NetLongTimeView>();
}

void AccountSys::AskToWait() {
    PATCHABLE(AccountSys::AskToWait);
    FloatTipsController::inst().ShowTips(pleaseWait);
}

// A reply proves that the connection works again, so the box about the network and the waiting
// window are closed before the reply's own error is examined.
void AccountSys::CheckErrorTips(const HttpMsgRspdBase& reply) {
    PATCHABLE(AccountSys::CheckErrorTips, reply);
    if (MsgBoxController::inst().isNetWorkErrTips) uiWindowManager::inst().HideWindow<MsgBoxView>();
    uiWindowManager::inst().HideWindow<NetLongTimeView>();
    CheckLogin(reply);
}

// Logs the player out if the server no longer accepts their login.
void AccountSys::CheckLogin(const HttpMsgRspdBase& reply) {
    PATCHABLE(AccountSys::CheckLogin, reply);
    const auto error = reply.error<EServerError>();
    const bool elsewhere = error == EServerError::LoggedInElsewhere;
    // Acts only on a player who is logged in. LogOut resets that state through
    // AccountProx::Forget, so when several waiting requests are refused in a row, only the first
    // refusal logs out.
    if (!AccountProx::inst().haveplayerAccount() || (!elsewhere && error != EServerError::NotLoggedIn)) return;
    // Two devices with automatic logins would log each other out for ever. So the player has to choose.
    autoSDKLog = !elsewhere;
    LogOut();
    // Shown after LogOut, which hides the windows and would take an earlier message away.
    if (elsewhere) FloatTipsController::inst().ShowTips(playsElsewhere);
}

void AccountSys::SDKLogOut(const std::string& content) {
    PATCHABLE(AccountSys::SDKLogOut, content);
    // While a logout waits for its reply, further ones are ignored. Otherwise the logout would be
    // reported twice and the timeout would start again.
    if (m_logOut.isRunning()) return;
    // With "1" as its content, the event asks for an automatic login afterwards; with other
    // contents, the player has to choose.
    autoSDKLog = content == "1";
    SDKManager::inst().QuellEventAchievement(E_QuellEventType::LOG_OUT, SecondsOnline(), 0, "");
    // Sent while the token is still in the request header, which LogOut removes. That is why
    // LogOut has to wait for the reply or the timeout.
    AccountProx::inst().UserLogOut();
    // Log out on this device even if the server doesn't reply.
    constexpr double replyTimeout = 5;
    m_logOut = engine::runAfter(replyTimeout, [this] { FinishLogOut(); });
}

// Ends the wait early. The error code isn't examined, because this device logs out in either case.
void AccountSys::UserLogoutRspd(const GC_User_Logout_Rspd& reply) {
    PATCHABLE(AccountSys::UserLogoutRspd, reply);
    FinishLogOut();
}

void AccountSys::FinishLogOut() {
    PATCHABLE(AccountSys::FinishLogOut);
    // Whichever comes first, reply or timeout, cancels the timer, so the other doesn't log out the
    // next player.
    m_logOut.stop();
    // Makes SecondsOnline start again at 0 for the next session.
    onlineTime = static_cast<int>(engine::Clock::sinceStart());
    LogOut();
}

void AccountSys::LogOut() {
    PATCHABLE(AccountSys::LogOut);
    // Needed here too, since CheckLogin and others call this method directly, perhaps while a
    // logout still waits for its reply.
    m_logOut.stop();
    constexpr int paymentRetryTimer = 20001;
    GameTimerManager::inst().RemoveTimer(paymentRetryTimer);
    BattleMainSys::inst().CloseGameOver(false, false);
    MusicManager::inst().BGMPlay("EpicMenuFinal", 0.3f);  // otherwise, the music of a fight would go on
    // The windows go before the packages from which they were built are unloaded. Afterwards the
    // packages are loaded again, those of the hot update first, for the login windows to come.
    uiWindowManager::inst().HideAllWindow(true);
    UIPackageManager::inst().UnloadAllUIPackage();
    uiWindowManager::inst().RemoveAllUI();
    UIPackageManager::inst().AddHotUpdatePackage();
    UIPackageManager::inst().AddPackages();
    // AccountProx is among the models that lose their state here. Whoever needs something from it
    // later, such as CoverAccount, has to copy it before.
    for (IModleProx* model : SystemRegistry::inst().models()) model->Forget();
    for (IGameSystem* controller : SystemRegistry::inst().controllers()) controller->Forget();
    // Requests still waiting belong to the player who has left and must not go out under the next
    // login.
    NetManager::inst().ResetQueue();
    canLogin = false;
    // Comes last, so listeners find the state already reset and can begin a new login.
    EventCtrl::inst().TriggerEvent(LoggedOut);
}

void AccountSys::ChooseAgain() {
    PATCHABLE(AccountSys::ChooseAgain);
    // Without this, the next CsvUpdate could log the same player in again instead of showing the
    // choices.
    autoSDKLog = false;
    LogOut();
}

void AccountSys::CoverAccount() {
    PATCHABLE(AccountSys::CoverAccount);
    // A copy, not a reference, because LogOut resets AccountProx and its CloudAccount with it.
    const std::optional<CloudAccountInfo> other = AccountProx::inst().CloudAccount;
    autoSDKLog = true;  // the player has already chosen this account
    LogOut();
    // After LogOut, so that the new id and token aren't forgotten at once. They are stored for the
    // login that follows.
    if (other) AccountProx::inst().CoverAccount(*other);
}

void AccountSys::AddictedPrevention() {
    PATCHABLE(AccountSys::AddictedPrevention);
    const AccountProx& account = AccountProx::inst();
    // Doesn't interrupt a fight. IsAddicted needs the flag that AccountProx sets on the same
    // event, and it is false for confirmed adults.
    if (GamePlayController::isInBattle || !account.IsAddicted()) return;
    MsgBoxContent box{
        .title = breakTitle, .content = enoughPlayed, .okClose = true, .flag = E_MsgFlag::AddictedPreventionTips};
    // Only a player whose age hasn't been checked can do something about the break, so only that
    // player gets a button for it.
    if (account.account.verifyStatus == 0) {
        box.btnText = confirmAge;
        box.okBtnClick = [] { SDKManager::inst().Verification(); };
    }
    MsgBoxController::inst().ShowMsgBox(std::move(box));
}

// Unlike AddictedPrevention, this doesn't depend on the time played: during closed hours, everyone
// but a confirmed adult gets the box.
void AccountSys::AddictedPreventionBanTime() {
    PATCHABLE(AccountSys::AddictedPreventionBanTime);
    const int status = AccountProx::inst().account.verifyStatus;
    if (GamePlayController::isInBattle || status == 2) return;
    MsgBoxContent box{.title = breakTitle, .okClose = true, .flag = E_MsgFlag::AddictedPreventionTips};
    // A player already known to be a minor can only quit. One with the status 0 can also confirm
    // their age, because the result may lift the ban.
    if (status != 0) {
        box.content = enoughPlayed;
        box.btnText = quitLabel;
        box.okBtnClick = [] { engine::Loop::quit(); };
    } else {
        box.content = closedAtNight;
        box.btnText = confirmAge;
        box.okBtnClick = [] { SDKManager::inst().Verification(); };
        box.cancelBtnText = quitLabel;
        box.cancelClick = [] { engine::Loop::quit(); };
    }
    MsgBoxController::inst().ShowMsgBox(std::move(box));
}

// Reads the status that AccountProx stores on the same event, so the new value counts only once
// that handler has run. The argument itself isn't used.
void AccountSys::SDKVerifyStatusRspd(const std::string& status) {
    PATCHABLE(AccountSys::SDKVerifyStatusRspd, status);
    if (AccountProx::inst().account.verifyStatus == 2)
        MsgBoxController::inst().CloseMsgBox(E_MsgFlag::AddictedPreventionTips);
}

void AccountSys::ShowRegisterView() {
    PATCHABLE(AccountSys::ShowRegisterView);
    uiWindowManager::inst().ShowWindow<RegisterView>();
}

void AccountSys::ShowRightAgeView() {
    PATCHABLE(AccountSys::ShowRightAgeView);
    uiWindowManager::inst().ShowWindow<RightAgeView>();
}

void AccountSys::ShowBindView() {
    PATCHABLE(AccountSys::ShowBindView);
    uiWindowManager::inst().ShowWindow<BindView>();
}

void AccountSys::ShowProtocolView(int type) {
    PATCHABLE(AccountSys::ShowProtocolView, type);
    // The type is passed on after opening, provided that there is a window to receive it.
    if (ProtocolView* view = uiWindowManager::inst().ShowWindow<ProtocolView>()) view->SetProtocolType(type);
}

void AccountSys::HideLoginView() {
    PATCHABLE(AccountSys::HideLoginView);
    uiWindowManager::inst().ForceClose<LoginView>();
}
void AccountSys::HideRegisterView() {
    PATCHABLE(AccountSys::HideRegisterView);
    uiWindowManager::inst().ForceClose<RegisterView>();
}
void AccountSys::HideBindView() {
    PATCHABLE(AccountSys::HideBindView);
    uiWindowManager::inst().HideWindow<BindView>();
}

void AccountSys::AgreeProtocol() {
    PATCHABLE(AccountSys::AgreeProtocol);
    uiWindowManager& windows = uiWindowManager::inst();
    // Checked separately from the other two, so the consent window is told in addition to one of
    // them.
    if (PolicyLoginView* view = windows.Showing<PolicyLoginView>()) view->ArgeePolicy();
    // The registration window takes precedence. If it and the login window are both open, only the
    // registration is marked as agreed.
    if (RegisterView* view = windows.Showing<RegisterView>())
        view->AgreedProtocol();
    else if (LoginView* entry = windows.Showing<LoginView>())
        entry->AgreedProtocol();
}
