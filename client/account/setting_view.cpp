/*
 * Drives the settings dialog, a single window whose m_State controller switches between the main
 * page, the languages, the rename form and the gift code form. The settings themselves live in
 * MusicManager, GameConfig, AccountProx and the player's data, and the page is redrawn from them.
 * Names and codes are sent through BattleMainSys while their form stays open; CloseAfter later
 * closes the window if the form still holds the text that was sent.
 */
#include "client/account/setting_view.h"

#include "client/account/account_prox.h"
#include "client/account/account_sys.h"
#include "client/config/language_config.h"
#include "client/config/text_config.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_config.h"
#include "client/core/music_manager.h"
#include "client/guide/guide_sys.h"
#include "client/lobby/battle_main_sys.h"
#include "client/net/gate_proxy.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_proxy.h"
#include "client/social/mail_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/utf.h"
#include "engine/device/device.h"
#include "ui_packages/SettingUI/UI_languageItem.h"

REGISTER_WINDOW(SettingView, Layer::Dialog);

using SettingContent = SettingUI::UI_SettingUI;
using Item = SettingUI::UI_settingItem;
using Row = SettingUI::UI_languageItem;

static constexpr Parameter priceOfName{30004}, hidesGiftCodes{12003};

static const TextId on = 11001, off = 11002, sound = 11004, music = 11005, languageTitle = 11007, richEffects = 11008,
                    linked = 11009, linkAccount = 11021, account = 11026, friendlierWords = 93001;
static const TextId logOutTitle = 11023, logOutUnlinked = 11024, logOut = 11025;

static int renamePrice() {
    return valueOf(priceOfName);
}

void SettingView::OnInit() {
    SettingUI::UI_SettingUI& view = *mContentPane();
    CloseBy({view.m_cover, view.m_closeBtn});
    // These three buttons only lead from a subpage back to the main page, whereas the cover and
    // the main close button close the whole window.
    view.m_languageCloseBtn->onClick.set({this, &SettingView::ShowSettingMianView});
    view.m_changenameCloseBtn->onClick.set({this, &SettingView::ShowSettingMianView});
    view.m_codeRewardCloseBtn->onClick.set({this, &SettingView::ShowSettingMianView});
    view.m_language->m_btn->onClick.set({this, &SettingView::ClickChangeLanguage});
    view.m_changeNameBtn->onClick.set({this, &SettingView::ClickChangeName});
    view.m_nameInput->onChanged.set({this, &SettingView::NameInoutChange});
    view.m_changeNameOkBtn->onClick.set({this, &SettingView::ClickChangeNameOkBtn});
    view.m_codeRewardBtn->onClick.set({this, &SettingView::ClickCodeReward});
    view.m_codeInput->onChanged.set({this, &SettingView::CodeInputChange});
    view.m_codeRewardOkBtn->onClick.set({this, &SettingView::ClickCodeRewardOkBtn});
    view.m_privacyPolicyBtn->onClick.set([] { UIHepler::OpenPage(GateProxy::inst().data.privateProtocol); });
    view.m_loginOutBtn->onClick.set({this, &SettingView::OnLoginOutClick});
    view.m_contactUsBtn->onClick.set([] { MailSys::inst().ShowFeedbackView(); });
    view.m_sound->m_btn->onClick.set({this, &SettingView::SwitchSound});
    view.m_music->m_btn->onClick.set({this, &SettingView::SwitchMusic});
    view.m_energy->m_btn->onClick.set({this, &SettingView::SwitchEnergy});
    // The version can't change while the game runs, so it is set once here and not in RefreshView.
    view.m_version->setVar("version", engine::Device::appVersion())->applyVars();
}

void SettingView::AddListeners() {
    m_listening.to(this, &SettingView::UserBindingRspd);
    // Gems can change while the rename form is open. This listener then updates the price state
    // and, through NameInoutChange, the OK button.
    m_listening.to(gameDataPorx::inst().changed, this, &SettingView::ShowNameAndPrice);
}

void SettingView::OnShown() {
    RefreshView();
    UIVfxDatas::PlaceOnce(mContentPane()->m_vfx, "ui_flash_gold");
}

void SettingView::OnHide() {
    // Closing this window may let the tutorial go on, so it is asked for its step here, as it is
    // when the rename form opens.
    GuideSys::inst().OfferStep();
}

void SettingView::RefreshView() {
    PATCHABLE(SettingView::RefreshView);
    SettingUI::UI_SettingUI& view = *mContentPane();
    ShowSettingMianView();
    view.m_idText->setVar("id", AccountProx::inst().getUId())->applyVars();
    ShowNameAndPrice();
    // The parameter works in reverse: 0 shows the entry for gift codes, and any other value hides
    // it.
    view.m_codeRewardBtnInfo->setVisible(valueOf(hidesGiftCodes) == 0);
    SetItems();
}

void SettingView::ShowNameAndPrice() {
    PATCHABLE(SettingView::ShowNameAndPrice);
    SettingUI::UI_SettingUI& view = *mContentPane();
    const gameData& player = gameDataPorx::inst()._data;
    view.m_name->setText(player.nickName);
    // A free rename wins over the price. Otherwise having exactly the price is enough: at a price
    // of 100, a player with 100 gems gets `paid` and one with 99 gets `poor`.
    view.m_isFree.show(player.canFreeName             ? SettingContent::IsFree::free
                       : player.gems >= renamePrice() ? SettingContent::IsFree::paid
                                                      : SettingContent::IsFree::poor);
    if (!player.canFreeName)
        view.m_changeNameOkBtn->setTitle(ShopProxy::inst().PriceText(E_CurrencyType::GEMS, renamePrice()));
    // Must follow the update of m_isFree, which NameInoutChange reads to decide whether the player
    // can afford the name.
    NameInoutChange();
}

void SettingView::ShowSettingMianView() {
    PATCHABLE(SettingView::ShowSettingMianView);
    mContentPane()->m_State.show(SettingContent::State::main);
    if (GuideSys::inst().isAt(GuideStep::nameChosen)) Hide();  // the tutorial opened it only to choose a name
}

// Runs when the window opens and again after an account was linked, so each row has to be set for
// both outcomes and must not rely on what it showed before.
void SettingView::SetItems() {
    PATCHABLE(SettingView::SetItems);
    SettingUI::UI_SettingUI& view = *mContentPane();
    // Pairs each switch with its title and present state. Later clicks go through the Switch
    // methods, which redraw just their own row.
    const struct {
        SettingUI::UI_settingItem* item;
        TextId title;
        bool on;
    } switches[] = {{view.m_sound, sound, MusicManager::inst().SoundOpen()},
                    {view.m_music, music, MusicManager::inst().BgmOpen()},
                    {view.m_energy, richEffects, GameConfig::m_PowerOpen}};
    for (const auto& one : switches) {
        one.item->m_btnSizeCtr.show(Item::BtnSizeCtr::narrow);
        one.item->m_itemTitleText->setText(one.title);
        SetOn_Off(one.item, one.on);
    }

    const bool bound = AccountProx::inst().account.isBind;
    view.m_googlePlay->m_btnSizeCtr.show(Item::BtnSizeCtr::wide);
    view.m_googlePlay->m_itemTitleText->setText(account);
    view.m_googlePlay->m_ButtonColor.show(bound ? Item::ButtonColor::off : Item::ButtonColor::offer);
    view.m_googlePlay->m_BtnTitle->setText(bound ? linked : linkAccount);
    view.m_bindRwardCtrl.show(bound ? SettingContent::BindRwardCtrl::bound : SettingContent::BindRwardCtrl::free);
    // A linked account has nothing left to do here, so its click handler must be removed;
    // otherwise the one from an earlier call would still open the binding window.
    if (bound)
        view.m_googlePlay->m_btn->onClick.clear();
    else
        view.m_googlePlay->m_btn->onClick.set({this, &SettingView::ClickConnectGooglePlay});

    // The lookup can yield null for an unknown id, in which case the button stays without a title.
    const languageconfig* language = languageconfigManager::Instance().GetConfig(GameConfig::LanguageId);
    view.m_language->m_btnSizeCtr.show(Item::BtnSizeCtr::wide);
    view.m_language->m_itemTitleText->setText(languageTitle);
    view.m_language->m_ButtonColor.show(Item::ButtonColor::on);
    view.m_language->m_BtnTitle->setText(language ? language->language : "");
}

void SettingView::SetOn_Off(SettingUI::UI_settingItem* item, bool On) {
    PATCHABLE(SettingView::SetOn_Off, item, On);
    item->m_ButtonColor.show(On ? Item::ButtonColor::on : Item::ButtonColor::off);
    item->m_BtnTitle->setText(On ? on : off);
}

void SettingView::SwitchSound() {
    PATCHABLE(SettingView::SwitchSound);
    MusicManager& music = MusicManager::inst();
    music.SetSoundOpen(!music.SoundOpen());
    // The state is read back from MusicManager, so the button shows what is really set.
    // SwitchMusic does likewise.
    SetOn_Off(mContentPane()->m_sound, music.SoundOpen());
}

void SettingView::SwitchMusic() {
    PATCHABLE(SettingView::SwitchMusic);
    MusicManager& music = MusicManager::inst();
    music.SetBgmOpen(!music.BgmOpen());
    // Called for both directions, and after SetBgmOpen so that it runs under the new setting.
    music.BGMPlay("EpicMenuFinal", 0.3f);
    SetOn_Off(mContentPane()->m_music, music.BgmOpen());
}

void SettingView::SwitchEnergy() {
    PATCHABLE(SettingView::SwitchEnergy);
    GameConfig::m_PowerOpen = !GameConfig::m_PowerOpen;
    SetOn_Off(mContentPane()->m_energy, GameConfig::m_PowerOpen);
}

void SettingView::ClickConnectGooglePlay() {
    PATCHABLE(SettingView::ClickConnectGooglePlay);
    AccountSys::inst().ShowBindView();
}

void SettingView::ClickChangeLanguage() {
    PATCHABLE(SettingView::ClickChangeLanguage);
    mContentPane()->m_State.show(SettingContent::State::languages);
    const size_t count = languageconfigManager::Instance().GetAllConfig().size();
    // One row for each configured language. LanguegeItemRenderer uses the row's index in the same
    // GetAllConfig list, so the count and the lookup have to come from the same source.
    mContentPane()->m_luanguageList->show(count, this, &SettingView::LanguegeItemRenderer);
}

void SettingView::LanguegeItemRenderer(int index, Row& row) {
    PATCHABLE(SettingView::LanguegeItemRenderer, index, row);
    const languageconfig* language = languageconfigManager::Instance().GetAllConfig().at(static_cast<size_t>(index));
    row.m_title->setText(language->language);
    row.m_select.show(language->id == GameConfig::LanguageId);
    // The handler captures the id by value, so it depends on neither the row's index nor the local
    // pointer when it is clicked.
    row.onClick.set([id = language->id] { SystemLanguageConfigManager::Instance().ChangeLanguage(id); });
}

// Always starts with an empty field. NameInoutChange then brings the states in line with it:
// length 0 is below the minimum, so the OK button isn't ready. The tutorial is asked last, when
// the form is already open.
void SettingView::ClickChangeName() {
    PATCHABLE(SettingView::ClickChangeName);
    mContentPane()->m_State.show(SettingContent::State::rename);
    mContentPane()->m_nameInput->setText("");
    NameInoutChange();
    GuideSys::inst().OfferStep();
}

void SettingView::OpenChangeNameUI() {
    PATCHABLE(SettingView::OpenChangeNameUI);
    ClickChangeName();
}

// Closes the window only if the player is still at the text that was sent. After sending "Anna",
// the window stays open if the field now reads "Annabel" or another page is shown. The page has to
// be compared as well, because a field keeps its text when its page is left.
void SettingView::CloseAfter(const std::string& sentText) {
    PATCHABLE(SettingView::CloseAfter, sentText);
    const SettingUI::UI_SettingUI& view = *mContentPane();
    const bool isSameName = view.m_State.shows(SettingContent::State::rename) && view.m_nameInput->text() == sentText;
    const bool isSameCode = view.m_State.shows(SettingContent::State::code) && view.m_codeInput->text() == sentText;
    if (isSameName || isSameCode) Hide();
}

// Rates the typed name. The length decides the hint, while the OK button also needs a free rename
// or enough gems. It is called on typing, on opening the form and whenever the player's data
// changes.
void SettingView::NameInoutChange() {
    PATCHABLE(SettingView::NameInoutChange);
    constexpr int shortest = 2, longest = 12;
    SettingUI::UI_SettingUI& view = *mContentPane();
    const std::string name = view.m_nameInput->text();
    // Counted in UTF-16 units, not bytes: a Chinese character counts as 1 and an emoji outside the
    // basic plane as 2, so six such emoji already reach the limit of 12.
    const int length = engine::utf16Length(name);
    const bool fits = length >= shortest && length <= longest;
    const bool affordable =
        view.m_isFree.shows(SettingContent::IsFree::free) || gameDataPorx::inst()._data.gems >= renamePrice();
    view.m_changeNageState.show(fits);
    view.m_changenamebtnstate.show(fits && affordable);
    const std::string masked = ForbiddenConfigManager::Instance().GetGuildSensitiveContent(name);
    // The field is overwritten only for a name of valid length, and only if the filter returned a
    // text; an empty result leaves the input as typed.
    if (fits && !masked.empty()) view.m_nameInput->setText(masked);
}

void SettingView::ClickChangeNameOkBtn() {
    PATCHABLE(SettingView::ClickChangeNameOkBtn);
    const std::string name = mContentPane()->m_nameInput->text();
    // A name with '*' is refused with the same tip as one with a forbidden word, even if the
    // player typed the character on purpose.
    if (ForbiddenConfigManager::Instance().GetSensitiveContent(name) || name.find('*') != std::string::npos)
        return FloatTipsController::inst().ShowTips(friendlierWords);
    // Confirming the present name sends nothing, so no request is spent on a rename without
    // effect.
    if (name != gameDataPorx::inst()._data.nickName) BattleMainSys::inst().UserChangeName(name);
}

void SettingView::ClickCodeReward() {
    PATCHABLE(SettingView::ClickCodeReward);
    mContentPane()->m_State.show(SettingContent::State::code);
    mContentPane()->m_codeInput->setText("");
    // Called directly so that the hint matches the field that was just emptied.
    CodeInputChange();
}

void SettingView::CodeInputChange() {
    PATCHABLE(SettingView::CodeInputChange);
    mContentPane()->m_codeInputtipCon.show(mContentPane()->m_codeInput->text().empty()
                                               ? SettingContent::CodeInputtipCon::empty
                                               : SettingContent::CodeInputtipCon::typed);
}

void SettingView::ClickCodeRewardOkBtn() {
    PATCHABLE(SettingView::ClickCodeRewardOkBtn);
    const std::string code = mContentPane()->m_codeInput->text();
    // Only an empty code is held back here; any other text is sent as typed.
    if (!code.empty()) BattleMainSys::inst().CodeRewardRqst(code);
}

void SettingView::OnLoginOutClick() {
    PATCHABLE(SettingView::OnLoginOutClick);
    const AccountModel& account = AccountProx::inst().account;
    // Only a guest whose account isn't linked gets the question below. A linked guest and a player
    // with another kind of login are logged out at once.
    if (account.isBind || !account.isGuest) return SDKManager::inst().SDKLogOut();
    MsgBoxController::inst().ShowMsgBox({.title = logOutTitle,
                                         .content = logOutUnlinked,
                                         .btnText = logOut,
                                         .okBtnClick = [] { SDKManager::inst().SDKLogOut(); },
                                         .cancelBtnText = MsgBoxContent::cancel});
}

void SettingView::UserBindingRspd(const GC_User_Binding_Rspd& reply) {
    PATCHABLE(SettingView::UserBindingRspd, reply);
    // After a failed attempt the row keeps its link button, so the player can try again. After a
    // success SetItems reads isBind from AccountProx, not from the reply, so the new state must be
    // stored there for the row to change.
    if (reply.errorCode == 0) SetItems();
}
