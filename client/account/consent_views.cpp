/*
 * Implements the consent windows around the login and the notice about the age rating.
 * PrivacyPolicyView comes before the login and starts it through AccountSys once the player
 * agrees, while PolicyLoginView follows the login and holds the player until the box is ticked.
 * ProtocolView displays the agreement, and its OK button reports back through AccountSys, which
 * ticks that box. Given consents are kept in StoredAccount, so that later starts can take them
 * into account.
 */
#include "client/account/consent_views.h"

#include <algorithm>

#include "client/account/account_prox.h"
#include "client/account/account_sys.h"
#include "client/account/sdk_manager.h"
#include "client/config/text_id.h"
#include "client/core/game_config.h"
#include "client/core/game_event_type.h"
#include "client/core/logger.h"
#include "client/net/gate_proxy.h"
#include "client/resources/resources_manager.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/loading_sys.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/loop.h"
#include "engine/toolkit/scroll_pane.h"

REGISTER_WINDOW(PrivacyPolicyView, Layer::Login);
REGISTER_WINDOW(PolicyLoginView, Layer::Consent);
REGISTER_WINDOW(ProtocolView, Layer::Agreement);
REGISTER_WINDOW(RightAgeView, Layer::RightAge);

using Policy = AccountUI::UI_PolicyLoginView::AgreePolicyCtrl;

static const TextId acceptFirst = 17001;

void PrivacyPolicyView::AddListeners() {
    mContentPane()->m_agreeBtn->onClick.set({this, &PrivacyPolicyView::OnAgreeBtnClick});
    mContentPane()->m_notAgreeBtn->onClick.set({this, &PrivacyPolicyView::OnNotAgreeBtnClick});
    mContentPane()->m_n15->onClick.set({this, &PrivacyPolicyView::OnAgreeLocationClick});
    mContentPane()->m_n3->onLink.set({this, &PrivacyPolicyView::OnClickLink});
}

void PrivacyPolicyView::OnShown() {
    LoadingSys::inst().HideLoadingInfo();
    // Fills the address from the gate server into the text. A click on the link hands its target
    // to OnClickLink().
    mContentPane()->m_n3->setVar("page", GateProxy::inst().data.privateProtocol)->applyVars();
}

void PrivacyPolicyView::OnAgreeBtnClick() {
    PATCHABLE(PrivacyPolicyView::OnAgreeBtnClick);
    // The SDK is told of the consent before startLogin(), so that the login it takes part in
    // starts with consent given. The stored flag keeps ShowAgreePrivacyPolicy() from asking again
    // on this device.
    SDKManager::inst().AgreePrivacyPolicy();
    Hide();
    StoredAccount::agreedPrivacy.set(true);
    AccountSys::inst().startLogin();
}

void PrivacyPolicyView::OnNotAgreeBtnClick() {
    PATCHABLE(PrivacyPolicyView::OnNotAgreeBtnClick);
    Logger::info("the player declined the privacy policy");
    engine::Loop::quit();
}

void PrivacyPolicyView::OnAgreeLocationClick() {
    PATCHABLE(PrivacyPolicyView::OnAgreeLocationClick);
    const ui::Switch<> location = mContentPane()->m_agreeLocation;
    // Just flips the mark. OnAgreeBtnClick() doesn't look at it, so the player can agree to the
    // policy with or without it.
    location.show(!location.isOn());
}

void PrivacyPolicyView::OnClickLink(const std::string& target) {
    PATCHABLE(PrivacyPolicyView::OnClickLink, target);
    UIHepler::OpenPage(target);
}

void PolicyLoginView::OnInit() {
    mContentPane()->m_loginBtn->onClick.set({this, &PolicyLoginView::OnLoginBtnClick});
    mContentPane()->m_userProtocolTxt->onClick.set({this, &PolicyLoginView::ShowProtocol});
    mContentPane()->m_privateProtocolTxt->onClick.set({this, &PolicyLoginView::ShowProtocol});
    // Clicks on the box and calls of ArgeePolicy() both change this controller. Its change event
    // is the one place from which isSelectProtocol is updated, so connect it before OnShown()
    // ticks the box.
    mContentPane()->m_agreePolicyCtrl->onChanged.set({this, &PolicyLoginView::OnAgreePolicyCtrlChanged});
}

void PolicyLoginView::OnShown() {
    // Tick the box for players who have accepted the terms before.
    const bool hasAccepted = StoredAccount::agreedPolicy.get();
    mContentPane()->m_welcomeCtrl.show(hasAccepted);
    if (hasAccepted) ArgeePolicy();
}

void PolicyLoginView::ArgeePolicy() {
    PATCHABLE(PolicyLoginView::ArgeePolicy);
    mContentPane()->m_agreePolicyCtrl.show(Policy::agreed);
}

void PolicyLoginView::LeadBack() {
    PATCHABLE(PolicyLoginView::LeadBack);
    // Connected on request rather than in OnInit(), because a player who was logged in
    // automatically has made no choice to return to.
    m_listening.to(GameEventType::EVENT_CLICK_ESCAPE, this, &PolicyLoginView::Return);
}

void PolicyLoginView::Return() {
    PATCHABLE(PolicyLoginView::Return);
    AccountSys::inst().ChooseAgain();
}

void PolicyLoginView::OnAgreePolicyCtrlChanged() {
    PATCHABLE(PolicyLoginView::OnAgreePolicyCtrlChanged);
    isSelectProtocol = mContentPane()->m_agreePolicyCtrl.shows(Policy::agreed);
}

void PolicyLoginView::OnLoginBtnClick() {
    PATCHABLE(PolicyLoginView::OnLoginBtnClick);
    // Without the tick, the player gets a hint and the window stays open. Nothing is stored in
    // that case, so the next login doesn't count the terms as accepted.
    if (!isSelectProtocol) return FloatTipsController::inst().ShowTips(acceptFirst);
    GameConfig::m_PolicyLogin = false;
    StoredAccount::agreedPolicy.set(true);
    Hide();
}

void PolicyLoginView::ShowProtocol() {
    PATCHABLE(PolicyLoginView::ShowProtocol);
    AccountSys::inst().ShowProtocolView(0);
}

void ProtocolView::AddListeners() {
    CloseBy({mContentPane()->m_returnBtn});
    mContentPane()->m_okBtn->onClick.set({this, &ProtocolView::OnOkBtnClick});
}

// Returns the part of the agreement that the player can read. It is written in English, simplified and traditional
// Chinese, separated by two empty lines.
static std::string translatedAgreement(const std::string& text) {
    constexpr std::string_view separator = "\n\n\n";
    const size_t simplified = text.find(separator), traditional = text.rfind(separator);
    // Take "E", "S" and "T" joined by the separator: simplified is 1 and traditional is 5.
    // Language 10003 reads from 5 + 3 = 8 and gets "T", 10001 reads from 4 for 5 - 4 = 1 character
    // and gets "S", and other languages get the first character, "E". A text without a separator
    // is returned whole.
    if (simplified == std::string::npos) return text;
    if (GameConfig::LanguageId == 10003) return text.substr(traditional + separator.size());
    const size_t chinese = simplified + separator.size();
    // With a single separator, both searches find the same place and the length wraps around to a
    // huge number. substr() then stops at the end of the text, so 10001 gets everything after the
    // separator, just as 10003 does.
    return GameConfig::LanguageId == 10001 ? text.substr(chinese, traditional - chinese) : text.substr(0, simplified);
}

void ProtocolView::SetProtocolType(int type) {
    PATCHABLE(ProtocolView::SetProtocolType, type);
    // If the file can't be loaded, the window opens with an empty text instead of failing.
    const std::string text = ResourcesManager::inst().LoadText("Config/UserProtocol").value_or("");
    mContentPane()->m_contentTxt->m_n4->setText(translatedAgreement(text));
}

void ProtocolView::OnOkBtnClick() {
    PATCHABLE(ProtocolView::OnOkBtnClick);
    AccountSys::inst().AgreeProtocol();
    Hide();
}

void RightAgeView::OnInit() {
    CloseBy({mContentPane()->m_cover, mContentPane()->m_returnBtn});
}

void RightAgeView::OnShown() {
    // The first flag lasts for this run, the second is stored on the device. Both are set as soon
    // as the notice appears, not when the player closes it.
    AccountSys::inst().isShowShowRightAgeView = true;
    StoredAccount::sawRightAge.set(true);
}
