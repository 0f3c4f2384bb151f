/*
 * Runs the registration form. Each edit rates its field, then updates the state of the register
 * button, and a click on that button hands both texts to SDKManager. The consent is kept in no
 * member: m_selectCtrl holds it, and ShowConsent is the one place that changes it.
 */
#include "client/account/register_view.h"

#include <algorithm>
#include <cctype>

#include "client/account/account_input.h"
#include "client/account/account_sys.h"
#include "client/account/sdk_manager.h"
#include "client/net/gate_proxy.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(RegisterView, Layer::Register);

using RegisterContent = AccountUI::UI_RegisterView;

void RegisterView::AddListeners() {
    AccountUI::UI_RegisterView& view = *mContentPane();
    view.m_accountInput->onChanged.set({this, &RegisterView::CheckAccountInputSize});
    view.m_passwordInput->onChanged.set({this, &RegisterView::CheckPasswordInputSize});
    view.m_registerBtn->onClick.set({this, &RegisterView::OnRegisterBtnClick});
    view.m_selectBtn->onClick.set({this, &RegisterView::OnSelectBtnClick});
    CloseBy({view.m_returnBtn});
    view.m_userProtocolTxt->onClick.set([] { AccountSys::inst().ShowProtocolView(0); });
    view.m_privateProtocolTxt->onClick.set([] { UIHepler::OpenPage(GateProxy::inst().data.privateProtocol); });
    // Text that is already in the field when the handlers are attached has caused no change event
    // for them, so it is rated here.
    if (!view.m_accountInput->text().empty()) CheckAccountInputSize();
}

// Account names begin with a letter, followed by letters and digits.
static bool isAccountName(const std::string& text) {
    // The empty test must precede the access to text[0]. The character functions need unsigned
    // values, since a negative char is undefined for them, and c < 128 turns away the bytes of
    // non-ASCII characters in any locale. So "a1" passes, while "1a" and "a_1" fail.
    return !text.empty() && std::isalpha(static_cast<unsigned char>(text[0])) &&
           std::all_of(text.begin(), text.end(), [](unsigned char c) { return c < 128 && std::isalnum(c); });
}

// The hint about characters takes precedence over the one about length: "1a" and an empty field
// both show `letters`, however long the text has to be.
void RegisterView::CheckAccountInputSize() {
    PATCHABLE(RegisterView::CheckAccountInputSize);
    AccountUI::UI_RegisterView& view = *mContentPane();
    const bool fits = AccountInput::isLongEnough(view.m_accountInput);
    if (!isAccountName(view.m_accountInput->text()))
        view.m_accountLimitTiposCtrl.show(RegisterContent::AccountLimitTiposCtrl::letters);
    else
        view.m_accountLimitTiposCtrl.show(fits ? RegisterContent::AccountLimitTiposCtrl::fits
                                               : RegisterContent::AccountLimitTiposCtrl::short_);
    CheckRegisterBtnState();
}

void RegisterView::CheckPasswordInputSize() {
    PATCHABLE(RegisterView::CheckPasswordInputSize);
    AccountUI::UI_RegisterView& view = *mContentPane();
    view.m_passwordLimitTiposCtrl.show(AccountInput::isLongEnough(view.m_passwordInput)
                                           ? RegisterContent::PasswordLimitTiposCtrl::fits
                                           : RegisterContent::PasswordLimitTiposCtrl::short_);
    CheckRegisterBtnState();
}

void RegisterView::CheckRegisterBtnState() {
    PATCHABLE(RegisterView::CheckRegisterBtnState);
    AccountUI::UI_RegisterView& view = *mContentPane();
    const bool ready =
        AccountInput::isLongEnough(view.m_accountInput) && AccountInput::isLongEnough(view.m_passwordInput);
    view.m_registerBtnStateCtrl.show(ready);
}

void RegisterView::OnRegisterBtnClick() {
    PATCHABLE(RegisterView::OnRegisterBtnClick);
    SDKManager::inst().SDKRegister(mContentPane()->m_accountInput->text(), mContentPane()->m_passwordInput->text());
}

void RegisterView::OnSelectBtnClick() {
    PATCHABLE(RegisterView::OnSelectBtnClick);
    // The controller is the state, so the new choice is the opposite of what it shows now.
    ShowConsent(!mContentPane()->m_selectCtrl.isOn());
}

// Sets the consent whatever it was, so agreeing twice leaves the box ticked.
void RegisterView::AgreedProtocol() {
    PATCHABLE(RegisterView::AgreedProtocol);
    ShowConsent(true);
}

// Both controllers must change together, because the tip stands for an unticked box.
void RegisterView::ShowConsent(bool isSelectProtocol) {
    PATCHABLE(RegisterView::ShowConsent, isSelectProtocol);
    mContentPane()->m_selectCtrl.show(isSelectProtocol);
    mContentPane()->m_showTipsCtrl.show(!isSelectProtocol);
}
