/*
 * Connects the three windows about binding an account to the SDK login and to AccountSys.
 * BindAccountView and BindView start a login through SDKManager and do not handle its result
 * themselves. BindeTipsView compares the current player with the account in
 * AccountProx::CloudAccount, which must be filled before the window opens. Its confirm button
 * binds nothing: it calls AccountSys::CoverAccount(), which leaves the current account for the
 * other one.
 */
#include "client/account/bind_views.h"

#include "client/account/account_input.h"
#include "client/account/account_prox.h"
#include "client/account/account_sys.h"
#include "client/config/rank_config.h"
#include "client/config/text_id.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/player/game_data_porx.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/account.h"

REGISTER_WINDOW(BindAccountView, Layer::Dialog);
REGISTER_WINDOW(BindView, Layer::Top);
REGISTER_WINDOW(BindeTipsView, Layer::Dialog);

static const TextId gameAccount = 11006, noGuild = 50007;

// The page for the platform login that this app offers.
static constexpr int platformPage = 5;

void BindAccountView::OnInit() {
    BattleMainUI::UI_BindAccount& view = *mContentPane();
    UIVfxDatas::PlaceOnce(view.m_bindVfx, "ui_flash_white_big");
    view.m_BindType->setSelectedIndex(platformPage);
    view.m_n11->setVar("type", std::string(gameAccount))->applyVars();
    CloseBy({view.m_closeBtn, view.m_closetipbg});
    view.m_BindBtn->onClick.set({this, &BindAccountView::Bind});
}

void BindAccountView::Bind() {
    PATCHABLE(BindAccountView::Bind);
    // The second and third arguments carry the phone number and its code, as in
    // BindView::OnLoginBtnClick(). A platform login has neither, so they stay empty.
    SDKManager::inst().Login(ELoginType::Google, "", "", false);
}

void BindView::OnInit() {
    AccountUI::UI_BindView& view = *mContentPane();
    view.m_phoneInput->onChanged.set({this, &BindView::OnPhoneInput});
    view.m_verificationCodeInput->onChanged.set({this, &BindView::OnVerificationCodeInput});
    view.m_sendVerificationCodeBtn->onClick.set({this, &BindView::OnSendVerificationCodeBtnClick});
    view.m_phoneLoginBtn->onClick.set({this, &BindView::OnLoginBtnClick});
    view.m_wechatBtn->onClick.set({this, &BindView::OnWechatBtnClick});
    CloseBy({view.m_returnBtn, view.m_cover});
    // Brings the send button into its proper state before the first key press, as onChanged
    // reports nothing until the player types.
    OnPhoneInput();
}

void BindView::AddListeners() {
    // The send button and its text can also change while the player types nothing, so the same
    // handler runs on the timer event as well as on input.
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &BindView::OnPhoneInput);
}

void BindView::OnPhoneInput() {
    PATCHABLE(BindView::OnPhoneInput);
    AccountUI::UI_BindView& view = *mContentPane();
    // The rules for the button live in AccountInput. This method just passes it the number field,
    // the state control and the button text, and it may be called at any time and repeatedly,
    // because it keeps no state of its own.
    AccountInput::showSendButton(view.m_phoneInput, view.m_sendVerificationBtnStateCtrl,
                                 view.m_sendVerificationCodeBtnTxt);
}

void BindView::OnVerificationCodeInput() {
    PATCHABLE(BindView::OnVerificationCodeInput);
    // A single character is enough to switch the login button's state, and clearing the field
    // switches it back. The code itself isn't checked here.
    const bool typed = !mContentPane()->m_verificationCodeInput->text().empty();
    mContentPane()->m_loginstateCtrl.show(typed);
}

void BindView::OnSendVerificationCodeBtnClick() {
    PATCHABLE(BindView::OnSendVerificationCodeBtnClick);
    // The type marks the code as one for binding a phone. The number is read from the field at the
    // click, so it is sent as typed.
    SDKManager::inst().PhoneVerificationCodeRequst(mContentPane()->m_phoneInput->text(),
                                                   EPhone_Verification_Code_Type::bindPhone);
}

void BindView::OnLoginBtnClick() {
    PATCHABLE(BindView::OnLoginBtnClick);
    // Number and code are both read now, not when the code was requested. If the player edits the
    // number in between, the edited one is sent.
    SDKManager::inst().Login(ELoginType::Phone, mContentPane()->m_phoneInput->text(),
                             mContentPane()->m_verificationCodeInput->text(), true);
}

void BindView::OnWechatBtnClick() {
    PATCHABLE(BindView::OnWechatBtnClick);
    SDKManager::inst().Login(ELoginType::Wechat, "", "", true);
}

void BindeTipsView::OnInit() {
    BattleMainUI::UI_BindeTips& view = *mContentPane();
    view.m_double_okBtn->onClick.set({this, &BindeTipsView::Bind});
    CloseBy({view.m_double_cancelBtn, view.m_closetipbg, view.m_closeBtn2});
}

void BindeTipsView::OnShown() {
    // Without another account there is nothing to compare, and the next line would dereference an
    // empty value. The window therefore closes itself before it fills any field.
    if (!AccountProx::inst().CloudAccount) return Hide();
    const CloudAccountInfo& other = *AccountProx::inst().CloudAccount;
    BattleMainUI::UI_BindeTips& view = *mContentPane();
    UIVfxDatas::PlaceOnce(view.m_bindVfx, "ui_flash_white_big");
    view.m_BindType->setSelectedIndex(platformPage);
    // Two names appear in this window: this one belongs to the account found on the platform
    // login, the next one to the player who is logged in now.
    view.m_n41->setVar("name", other.nickName)->applyVars();
    view.m_tips->setVar("name", gameDataPorx::inst()._data.nickName)->applyVars();

    const Baseconfig* level = BaseconfigManager::Instance().GetLevelConfig(other.level);
    // The bar runs up to the experience in the table row of the other account's level. With 500 in
    // the row and 300 earned, it shows 300 of 500. If the table has no row for that level, 1
    // serves as the maximum, which avoids reading through a null pointer.
    view.m_basebar->setMax(level ? level->exp : 1);
    view.m_basebar->setValue(other.alreadyBindUserExp);
    // The badge, not the guild name, decides whether there is a guild. With an empty badge, the
    // name is ignored and the text for having no guild appears on the other page.
    const bool hasGuild = !other.alreadyBindUserGuildBadge.empty();
    view.m_HasGuild.show(hasGuild);
    if (hasGuild) {
        view.m_guildName->setText(other.alreadyBindUserGuildName);
        view.m_guild_badgeicon->setUrl(UIHepler::GetGuildBadgePath(other.alreadyBindUserGuildBadge));
    } else {
        view.m_guildName_none->setText(noGuild);
    }
    UIHepler::SetAvatarAndFrame(view.m_avatarBtn, other.alreadyBindUserHead, other.alreadyBindUserAvatarFrame);
    view.m_baselevel->setText(std::to_string(other.level));
    view.m_userNameText->setText(other.nickName);
    view.m_goldnum->setText(Helper::GetMoneyStr(other.coinNum));
    view.m_diamondnum->setText(Helper::GetMoneyStr(other.gemNum));
    view.m_rankSoureText->setText(Helper::GetMoneyStr(other.cup));
}

void BindeTipsView::Bind() {
    PATCHABLE(BindeTipsView::Bind);
    AccountSys::inst().CoverAccount();
}
