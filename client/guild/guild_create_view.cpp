/*
 * Lets the player fill in the form for a new guild and pick its badge. The two windows share the
 * choice through GuildSys::SelectBadge: the badge window starts from it, writes it back on
 * confirmation and then asks an open create or settings form to redraw. The name's width is
 * limited while the player types, and Create checks the whole form before GuildProxy sends it.
 */
#include "client/guild/guild_create_view.h"

#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/helper.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_setting_view.h"
#include "client/guild/guild_sys.h"
#include "client/player/game_data_porx.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/utf.h"

REGISTER_WINDOW(GuildCreateView, Layer::Result);
REGISTER_WINDOW(GuildBadgeView, Layer::Rename);

static constexpr Parameter guildPrice{40003};
static const TextId needsGuildName = 91006, needsGold = 91007, forbiddenWordTip = 93001;

void GuildCreateView::OnInit() {
    Guild::UI_Guild_CreateUI& view = *mContentPane();
    CloseBy({view.m_searchType});
    view.m_name_input->onChanged.set({this, &GuildCreateView::NameInputOnChanged});
    view.m_desc_input->onChanged.set({this, &GuildCreateView::DescInputOnChanged});
    view.m_selectIcon->onClick.set([] { uiWindowManager::inst().ShowWindow<GuildBadgeView>(); });
    view.m_create_btn->onClick.set({this, &GuildCreateView::Create});
    m_rules.Show(view, static_cast<EGuildEnter>(view.m_jointypeCon->selectedIndex()), 0);
}

void GuildCreateView::OnShown() {
    Guild::UI_Guild_CreateUI& view = *mContentPane();
    view.m_create_btn->setTitle(Helper::GetMoneyStr(valueOf(guildPrice)));
    SetNewBadge();
}

void GuildCreateView::OnHide() {
    // The badge window has its own layer and would otherwise stay on screen after the form is
    // gone.
    uiWindowManager::inst().HideWindow<GuildBadgeView>();
}

void GuildCreateView::SetNewBadge() {
    PATCHABLE(GuildCreateView::SetNewBadge);
    GuildWindowHelpers::ShowBadge(mContentPane()->m_badgeicon, GuildSys::inst().SelectBadge);
}

// Measures a name by display width, not by length. UTF-16 units up to 0xFF count 1, Chinese
// characters from 0x4E00 to 0x9FA5 count 2, and other units count 0. Five Latin letters and two
// Chinese characters give 5 + 2 * 2 = 9.
int GuildCreateView::CalculatePlaces(const std::string& mString) {
    PATCHABLE(GuildCreateView::CalculatePlaces, mString);
    int width = 0;
    for (const char16_t unit : engine::toUtf16(mString))
        width += unit <= 0xFF ? 1 : unit >= 0x4E00 && unit <= 0x9FA5 ? 2 : 0;
    return width;
}

void GuildCreateView::NameInputOnChanged() {
    PATCHABLE(GuildCreateView::NameInputOnChanged);
    constexpr int maxWidth = 16;
    ui::InputField* field = mContentPane()->m_name_input;
    // Eight Chinese characters have width 16 and are accepted; a ninth makes 18, so the field goes
    // back to the last accepted text.
    if (CalculatePlaces(field->text()) > maxWidth) return field->setText(m_LastInput);
    m_LastInput = field->text();
    GuildWindowHelpers::MaskWords(field);
}

void GuildCreateView::DescInputOnChanged() {
    PATCHABLE(GuildCreateView::DescInputOnChanged);
    GuildWindowHelpers::MaskWords(mContentPane()->m_desc_input);
}

void GuildCreateView::Create() {
    PATCHABLE(GuildCreateView::Create);
    const std::string name = mContentPane()->m_name_input->text(), about = mContentPane()->m_desc_input->text();
    FloatTipsController& tips = FloatTipsController::inst();
    // The checks stop at the first failure, so the player sees one tip at a time and nothing is
    // sent.
    if (!GuildWindowHelpers::isFriendly(name) || !GuildWindowHelpers::isFriendly(about))
        return tips.ShowTips(forbiddenWordTip);
    if (name.empty()) return tips.ShowTips(needsGuildName);
    // Having exactly the price is enough. This compares with the coins the client knows of.
    if (gameDataPorx::inst()._data.coin < valueOf(guildPrice)) return tips.ShowTips(needsGold);
    GuildProxy::inst().CreateRqst(name, about, m_rules.type(), m_rules.cups(), GuildSys::inst().SelectBadge);
}

// ---- Badges

static constexpr int firstBadge = 1001, badgeCount = 105;

void GuildBadgeView::OnInit() {
    Guild::UI_Guild_BadgeUI& view = *mContentPane();
    CloseBy({view.m_close, view.m_retipbg});
    view.m_sureBtn->onClick.set({this, &GuildBadgeView::SureBadge});
}

// Selects the badge that the open form shows.
void GuildBadgeView::OnShown() {
    // Works on a copy, so closing the window without confirming leaves the form's badge as it was.
    m_CurPattern = GuildSys::inst().SelectBadge;
    ui::List& list = *mContentPane()->m_down_List;
    list.show(badgeCount, this, &GuildBadgeView::downRender, [this](int index) { Choose(index); });
    // Badge ids are consecutive, so the row is the id minus the first one: badge 1050 is in row
    // 49.
    list.scrollToView(std::atoi(m_CurPattern.c_str()) - firstBadge);
}

void GuildBadgeView::downRender(int index, Guild::UI_guildIconItem& cell) {
    PATCHABLE(GuildBadgeView::downRender, index, cell);
    const std::string badge = std::to_string(firstBadge + index);
    GuildWindowHelpers::ShowBadge(cell.m_guildicon, badge);
    cell.m_chosen.show(badge == m_CurPattern);
}

void GuildBadgeView::Choose(int index) {
    PATCHABLE(GuildBadgeView::Choose, index);
    m_CurPattern = std::to_string(firstBadge + index);
    // Draws the cells again, because downRender sets the chosen mark by comparing each badge with
    // m_CurPattern.
    mContentPane()->m_down_List->refreshVirtualList();
}

void GuildBadgeView::SureBadge() {
    PATCHABLE(GuildBadgeView::SureBadge);
    // Must come before the calls below, since SetNewBadge reads the badge from GuildSys.
    GuildSys::inst().SelectBadge = m_CurPattern;
    if (auto* form = uiWindowManager::inst().Showing<GuildCreateView>()) form->SetNewBadge();
    if (auto* form = uiWindowManager::inst().Showing<GuildSettingView>()) form->SetNewBadge();
    Hide();
}
