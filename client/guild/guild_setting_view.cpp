/*
 * Edits the guild's description, badge and rules for joining, and sends them together in one
 * request. OnShown() fills the form from GuildProxy, and Save() reads it back. The chosen badge is
 * kept in GuildSys::SelectBadge, which the form to create a guild uses too.
 */
#include "client/guild/guild_setting_view.h"

#include "client/config/text_id.h"
#include "client/guild/guild_create_view.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(GuildSettingView, Layer::Result);

static const TextId forbiddenWordInRules = 93001;

void GuildSettingView::OnInit() {
    Guild::UI_Guild_SettingUI& view = *mContentPane();
    CloseBy({view.m_close});
    view.m_desc_input->onChanged.set({this, &GuildSettingView::DescInputOnChanged});
    view.m_selectIcon->onClick.set([] { uiWindowManager::inst().ShowWindow<GuildBadgeView>(); });
    view.m_sureBtn->onClick.set({this, &GuildSettingView::Save});
}

void GuildSettingView::OnShown() {
    Guild::UI_Guild_SettingUI& view = *mContentPane();
    const GuildData& guild = GuildProxy::inst().mData;
    UIVfxDatas::PlaceOnce(view.m_vfx, "ui_flash_gold");
    view.m_title->setText(guild.guildName);
    view.m_desc_input->setText(guild.guildDesc);
    m_rules.Show(view, guild.enterSetting, guild.enterCup);
    // Replace a badge left from an earlier choice before drawing it, or Save() would send that
    // one.
    GuildSys::inst().SelectBadge = guild.guildBadge;
    SetNewBadge();
}

void GuildSettingView::OnHide() {
    // The badge window is opened from this form and has no use once the form is gone.
    uiWindowManager::inst().HideWindow<GuildBadgeView>();
}

void GuildSettingView::SetNewBadge() {
    PATCHABLE(GuildSettingView::SetNewBadge);
    GuildWindowHelpers::ShowBadge(mContentPane()->m_badgeicon, GuildSys::inst().SelectBadge);
}

void GuildSettingView::DescInputOnChanged() {
    PATCHABLE(GuildSettingView::DescInputOnChanged);
    GuildWindowHelpers::MaskWords(mContentPane()->m_desc_input);
}

void GuildSettingView::Save() {
    PATCHABLE(GuildSettingView::Save);
    const std::string about = mContentPane()->m_desc_input->text();
    // A rejected text stops here with a tip: nothing is sent, and the form stays open with what
    // the player typed.
    if (!GuildWindowHelpers::isFriendly(about)) return FloatTipsController::inst().ShowTips(forbiddenWordInRules);
    GuildProxy::inst().SettingRqst(GuildSys::inst().SelectBadge, about, m_rules.type(), m_rules.cups());
}
