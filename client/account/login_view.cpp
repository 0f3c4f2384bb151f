/*
 * Drives the login window, where the player picks a login and SDKManager::Login carries it out.
 * The guest, WeChat, Apple and phone choices pass through LoginWithConsent, which holds a choice
 * back until the terms are ticked; OnSelectBtnClick then resumes it. The input handlers only
 * switch the states of hints and buttons. A tick each second keeps the send button current and
 * reveals the choices when AccountSys demands one.
 */
#include "client/account/login_view.h"

#include <utility>

#include "client/account/account_input.h"
#include "client/account/account_prox.h"
#include "client/account/account_sys.h"
#include "client/config/text_id.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/net/gate_proxy.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/loading_sys.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/account.h"

REGISTER_WINDOW(LoginView, Layer::Login);

using LoginContent = AccountUI::UI_LoginView;

static const TextId acceptTermsFirst = 500007;

void LoginView::OnInit() {
    AccountUI::UI_LoginView& view = *mContentPane();
    view.m_accountInput->onChanged.set({this, &LoginView::CheckAccountInputSize});
    view.m_passwordInput->onChanged.set({this, &LoginView::CheckPasswordInputSize});
    view.m_loginBtn->onClick.set({this, &LoginView::OnLoginBtnClick});
    view.m_registerBtn->onClick.set([] { AccountSys::inst().ShowRegisterView(); });
    view.m_guestBtn->onClick.set({this, &LoginView::OnGuestBtnClick});
    // The iOS buttons share the handlers of their counterparts, so a type of login takes the same
    // path whichever button starts it.
    view.m_iosGuestLoginBtn->onClick.set({this, &LoginView::OnGuestBtnClick});
    view.m_wechatBtn->onClick.set({this, &LoginView::OnWechatBtnClick});
    view.m_iosWeChatLoginBtn->onClick.set({this, &LoginView::OnWechatBtnClick});
    view.m_iosAppleLoginBtn->onClick.set({this, &LoginView::OnAppleLoginBtnClick});
    view.m_accountLoginTitle->onClick.set({this, &LoginView::OnAccountLoginTitleClick});
    view.m_phoneLoginTitle->onClick.set({this, &LoginView::OnPhoneLoginTitleClick});
    view.m_phoneLogin->onClick.set({this, &LoginView::OnPhoneLoginClick});
    view.m_returnBtn->onClick.set({this, &LoginView::OnReturnBtnClick});
    view.m_phoneInput->onChanged.set({this, &LoginView::OnPhoneInput});
    view.m_verificationCodeInput->onChanged.set({this, &LoginView::OnVerificationCodeInput});
    view.m_sendVerificationCodeBtn->onClick.set({this, &LoginView::OnSendVerificationCodeBtnClick});
    view.m_phoneLoginBtn->onClick.set({this, &LoginView::OnPhoneLoginBtnClick});
    view.m_selectBtn->onClick.set({this, &LoginView::OnSelectBtnClick});
    view.m_userProtocolTxt->onClick.set([] { AccountSys::inst().ShowProtocolView(0); });
    view.m_privateProtocolTxt->onClick.set([] { UIHepler::OpenPage(GateProxy::inst().data.privateProtocol); });
    view.m_rightAgeBtn->onClick.set([] { AccountSys::inst().ShowRightAgeView(); });
}

void LoginView::AddListeners() {
    m_listening.to(GameEventType::VantrelSDKEvent::TOKEN_LOGIN_ERROR, this, &LoginView::ShowContent);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &LoginView::UpdateTime);
}

void LoginView::OnShown() {
    LoadingSys::inst().HideLoadingInfo();
    LoadingSys::inst().SetRightAgeBtnCtrl(false);
    AccountInput::showNoticeOrPing();
}

// Turns on the controller that reveals the logins. HasChoices reads the same controller, so there
// is no separate flag to keep in step. `reason` is not shown to the player.
void LoginView::ShowContent(const std::string& reason) {
    PATCHABLE(LoginView::ShowContent, reason);
    mContentPane()->m_showContent.show(true);
}

bool LoginView::HasChoices() const {
    PATCHABLE(LoginView::HasChoices);
    return mContentPane()->m_showContent.isOn();
}

// Rates the account field alone, then the button, whose state depends on both fields.
// CheckPasswordInputSize does the same from the other side.
void LoginView::CheckAccountInputSize() {
    PATCHABLE(LoginView::CheckAccountInputSize);
    AccountUI::UI_LoginView& view = *mContentPane();
    view.m_accountLimitTiposCtrl.show(AccountInput::isLongEnough(view.m_accountInput)
                                          ? LoginContent::AccountLimitTiposCtrl::fits
                                          : LoginContent::AccountLimitTiposCtrl::short_);
    CheckLoginBtnState();
}

void LoginView::CheckPasswordInputSize() {
    PATCHABLE(LoginView::CheckPasswordInputSize);
    AccountUI::UI_LoginView& view = *mContentPane();
    view.m_passwordLimitTiposCtrl.show(AccountInput::isLongEnough(view.m_passwordInput)
                                           ? LoginContent::PasswordLimitTiposCtrl::fits
                                           : LoginContent::PasswordLimitTiposCtrl::short_);
    CheckLoginBtnState();
}

void LoginView::CheckLoginBtnState() {
    PATCHABLE(LoginView::CheckLoginBtnState);
    AccountUI::UI_LoginView& view = *mContentPane();
    const bool ready =
        AccountInput::isLongEnough(view.m_accountInput) && AccountInput::isLongEnough(view.m_passwordInput);
    view.m_loginstateCtrl.show(ready);
}

void LoginView::OnLoginBtnClick() {
    PATCHABLE(LoginView::OnLoginBtnClick);
    SDKManager::inst().Login(ELoginType::Account, mContentPane()->m_accountInput->text(),
                             mContentPane()->m_passwordInput->text(), false);
}

// The gate for logins that need the terms. Without consent it only remembers the type and shows
// the tip; a later choice replaces an earlier one, so Guest followed by Wechat leaves Wechat
// waiting. With consent, Phone merely opens its form, and the SDK is called later by
// OnPhoneLoginBtnClick. The other types go to the SDK at once with empty texts.
void LoginView::LoginWithConsent(ELoginType type) {
    PATCHABLE(LoginView::LoginWithConsent, type);
    if (!isSelectProtocol) {
        m_wanted = type;
        return mContentPane()->m_showTipsCtrl.show(true);
    }
    StoredAccount::agreedPolicy.set(true);  // so that the terms aren't asked for again after the login
    if (type == ELoginType::Phone) {
        // Listening starts only after the consent check, so a choice that was held back doesn't
        // take over the back key. OnReturnBtnClick ends it.
        m_formListens.to(GameEventType::EVENT_CLICK_ESCAPE, this, &LoginView::OnReturnBtnClick);
        return mContentPane()->m_showPhoneLogin.show(true);
    }
    SDKManager::inst().Login(type, "", "", false);
}

void LoginView::OnGuestBtnClick() {
    PATCHABLE(LoginView::OnGuestBtnClick);
    LoginWithConsent(ELoginType::Guest);
}
void LoginView::OnWechatBtnClick() {
    PATCHABLE(LoginView::OnWechatBtnClick);
    LoginWithConsent(ELoginType::Wechat);
}
void LoginView::OnAppleLoginBtnClick() {
    PATCHABLE(LoginView::OnAppleLoginBtnClick);
    LoginWithConsent(ELoginType::Apple);
}

void LoginView::OnAccountLoginTitleClick() {
    PATCHABLE(LoginView::OnAccountLoginTitleClick);
    mContentPane()->m_loginType.show(LoginContent::LoginType::account);
}
void LoginView::OnPhoneLoginTitleClick() {
    PATCHABLE(LoginView::OnPhoneLoginTitleClick);
    mContentPane()->m_loginType.show(LoginContent::LoginType::phone);
}

void LoginView::OnPhoneLoginClick() {
    PATCHABLE(LoginView::OnPhoneLoginClick);
    // The tip doesn't end the method: LoginWithConsent must still run to remember Phone, so that
    // the form opens as soon as the terms are ticked.
    if (!isSelectProtocol) FloatTipsController::inst().ShowTips(acceptTermsFirst);
    LoginWithConsent(ELoginType::Phone);
}

// Serves both the return button and the back key. It undoes the Phone branch of LoginWithConsent
// but leaves the consent as it is.
void LoginView::OnReturnBtnClick() {
    PATCHABLE(LoginView::OnReturnBtnClick);
    m_formListens.stop();
    mContentPane()->m_showPhoneLogin.show(false);
}

void LoginView::OnPhoneInput() {
    PATCHABLE(LoginView::OnPhoneInput);
    AccountUI::UI_LoginView& view = *mContentPane();
    AccountInput::showSendButton(view.m_phoneInput, view.m_sendVerificationBtnStateCtrl,
                                 view.m_sendVerificationCodeBtnTxt);
}

// Runs on the one-second event. OnPhoneInput is repeated here because the send button can change
// as time passes, not only when the player types.
void LoginView::UpdateTime() {
    PATCHABLE(LoginView::UpdateTime);
    OnPhoneInput();
    // HasChoices is asked first, so once the logins are visible the tick neither queries
    // AccountSys nor shows them again.
    if (!HasChoices() && AccountSys::inst().MustChoose()) ShowContent("");
}

void LoginView::OnVerificationCodeInput() {
    PATCHABLE(LoginView::OnVerificationCodeInput);
    // One character is enough to switch the state; the code is neither measured nor checked here.
    const bool typed = !mContentPane()->m_verificationCodeInput->text().empty();
    mContentPane()->m_phoneLoginStateCtrl.show(typed);
}

void LoginView::OnSendVerificationCodeBtnClick() {
    PATCHABLE(LoginView::OnSendVerificationCodeBtnClick);
    SDKManager::inst().PhoneVerificationCodeRequst(mContentPane()->m_phoneInput->text(),
                                                   EPhone_Verification_Code_Type::login);
}

void LoginView::OnPhoneLoginBtnClick() {
    PATCHABLE(LoginView::OnPhoneLoginBtnClick);
    SDKManager::inst().Login(ELoginType::Phone, mContentPane()->m_phoneInput->text(),
                             mContentPane()->m_verificationCodeInput->text(), false);
}

// Flips the consent; the tip is visible exactly while the box is unticked. A waiting login is
// taken out of m_wanted on every click, so it can run once at most, and it runs only if the click
// ticked the box. For example, Guest chosen without consent is stored, and the next tick sends it
// to the SDK. The flip must come first, or LoginWithConsent would just store the login again.
void LoginView::OnSelectBtnClick() {
    PATCHABLE(LoginView::OnSelectBtnClick);
    isSelectProtocol = !isSelectProtocol;
    mContentPane()->m_selectCtrl.show(isSelectProtocol);
    mContentPane()->m_showTipsCtrl.show(!isSelectProtocol);
    // The player chose a login before accepting the terms. Continue with it now.
    if (const auto wanted = std::exchange(m_wanted, {}); wanted && isSelectProtocol) LoginWithConsent(*wanted);
}

// Sets the consent instead of flipping it: a plain click on a ticked box would withdraw it. Going
// through OnSelectBtnClick also resumes a waiting login.
void LoginView::AgreedProtocol() {
    PATCHABLE(LoginView::AgreedProtocol);
    if (!isSelectProtocol) OnSelectBtnClick();
}
