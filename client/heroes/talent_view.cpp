/*
 * Draws one talent tree as a grid with the details of the selected talent, and passes upgrades and
 * resets on to TalentProxy. TagChange stores the chosen tree in the proxy and calls RefreshView,
 * which draws the cells through SetTalentData and ends in OnTatlenClick and SetDetailInfo. The
 * proxy's event enters the same path at RefreshView, so the selected cell survives an update. The
 * buttons don't change the talents here; the window waits for the server's answer.
 */
#include "client/heroes/talent_view.h"

#include <algorithm>

#include "client/config/skill_config.h"
#include "client/core/music_manager.h"
#include "client/guide/guide_sys.h"
#include "client/heroes/talent_proxy.h"
#include "client/shop/shop_proxy.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"

using TalentUI::UI_TalentItem;
using TalentUI::UI_TalentView;

REGISTER_WINDOW(TalentView, Layer::Page);

static const TextId resetQuestion = 92005, resetIsFree = 92006;

void TalentView::OnInit() {
    isBase = true;
    UI_TalentView& view = *mContentPane();
    view.m_backBtn->onClick.set({this, &TalentView::Back});
    view.m_upgradeBtn->onClick.set({this, &TalentView::OnUpgradeClick});
    view.m_ResetBtn->onClick.set({this, &TalentView::OnResetClick});
    view.m_currTag->onChanged.set({this, &TalentView::TagChange});
    ui::Loader* const tabs[] = {view.m_tag_1_bg, view.m_tag_2_bg, view.m_tag_3_bg};
    // Each handler keeps its own page number, as tab++ hands out 0, 1 and 2 while the loop runs.
    for (int tab = 0; ui::Loader * button : tabs)
        button->onClick.set([&view, page = tab++] { view.m_currTag->setSelectedIndex(page); });
    // The cells are fixed children that are later only shown or hidden, so one handler each, bound
    // to the cell's position, is enough for all trees.
    for (int cell = 0; cell < view.m_list->numChildren(); ++cell)
        view.m_list->childAt(cell)->onClick.set([this, cell] { OnTatlenClick(cell); });
    view.onSwipe.set({this, &TalentView::OnSwipeGesture});
}

void TalentView::AddListeners() {
    CloseOnEscape();
    m_listening.to(TalentProxy::inst().changed, this, &TalentView::RefreshView);
    m_listening.to(this, &TalentView::Learnt);
}

void TalentView::OnShown() {
    mContentPane()->m_currTag->setSelectedIndex(static_cast<int>(TalentProxy::inst().currTalentType));
    // Called directly, so that the tree is drawn even if the tab was already the right one and its
    // controller had no change to report.
    TagChange();
}

void TalentView::RefreshView() {
    PATCHABLE(TalentView::RefreshView);
    mContentPane()
        ->m_talentNum->setVar("Num", engine::format("{0:N0}", TalentProxy::inst().data.TalentPoint))
        ->applyVars();
    mContentPane()->m_ResetBtn->setVisible(!TalentProxy::inst().data.TalentDict.empty());
    SetTalentData();
}

// Opens another tree and selects its first talent, which stands at the bottom left.
void TalentView::TagChange() {
    PATCHABLE(TalentView::TagChange);
    TalentProxy::inst().currTalentType = static_cast<E_TalentType>(mContentPane()->m_currTag->selectedIndex());
    // Position 31 in the table: (3 - 1) * 3 + 1 - 1 = 6. If the tree has no talent there,
    // SetTalentData selects the first one in the table.
    constexpr int lowestLeft = 6;
    currentSelectIndex = lowestLeft;
    RefreshView();
}

// Returns the cell of a talent in the grid, from 0. A position of 31 in the table means the third row, first column.
static int cellIndex(const TalentConfig& row) {
    // The tens give the row and the ones the column, both from 1. The column must be 1 to 3, or
    // the talent lands in another row: 14 would give cell 3, the same as 21.
    return (row.position / 10 - 1) * 3 + row.position % 10 - 1;
}

// Returns why the talent's next level can't be learnt now.
static UI_TalentView::Why learningObstacle(const TalentConfig& row) {
    using Why = UI_TalentView::Why;
    const TalentProxy& talents = TalentProxy::inst();
    // The first obstacle found is the one shown, so a talent at its top level says so even when
    // points are missing too. A condition of 0 means that no other talent is needed; otherwise one
    // level of that talent is enough. Having exactly condition2 points suffices.
    if (talents.LevelOf(row.ID) >= row.maxlevel) return Why::top;
    if (row.condition != 0 && talents.LevelOf(row.condition) == 0) return Why::below;
    return talents.data.TalentPoint < row.condition2 ? Why::points : Why::none;
}

void TalentView::SetTalentData() {
    PATCHABLE(TalentView::SetTalentData);
    ui::List& list = *mContentPane()->m_list;
    // ShowTalent only turns cells on, so those used by the previous tree have to be hidden first.
    for (ui::Widget* cell : list.children()) cell->setVisible(false);
    // The old pointer may belong to another tree.
    m_selected = nullptr;
    int learnt = 0;
    for (const TalentConfig* row :
         TalentConfigManager::Instance().GetConfigListByType(TalentProxy::inst().currTalentType)) {
        ShowTalent(*row);
        // Counts levels rather than talents: two talents at levels 3 and 1 give 4.
        learnt += TalentProxy::inst().LevelOf(row->ID);
        // The first row serves as a fallback until the one in the selected cell turns up, so
        // m_selected stays null only for a tree without talents.
        if (cellIndex(*row) == currentSelectIndex || !m_selected) m_selected = row;
    }
    mContentPane()->m_currTalentNum->setText(engine::format("{0:N0}", learnt));
    // Goes through the click handler, so that the light, the index and the details agree even when
    // the fallback has moved the selection.
    if (m_selected) OnTatlenClick(cellIndex(*m_selected));
}

void TalentView::ShowTalent(const TalentConfig& row) {
    PATCHABLE(TalentView::ShowTalent, row);
    auto* cell = mContentPane()->m_list->row<UI_TalentItem>(cellIndex(row));
    // A talent whose position has no cell in the grid is left out.
    if (!cell) return;
    const int level = TalentProxy::inst().LevelOf(row.ID);
    cell->setVisible(true);
    // Every cell starts unlit; OnTatlenClick lights the selected one once all are drawn.
    cell->m_light.show(false);
    cell->m_activate.show(level > 0);
    cell->m_open.show(learningObstacle(row) == UI_TalentView::Why::none);
    cell->m_Icon->setUrl(UIHepler::GetTalentIcon(row.ID));
    cell->m_level->setText(engine::format("{0}/{1}", level, row.maxlevel));
    const TalentConfig* below = TalentConfigManager::Instance().GetConfig(row.condition);
    cell->m_parent.show(below);
    constexpr float rowHeight = 210, cellHeight = 175;
    // Rows are numbered from the top, so the talent below has the larger number. From row 3 up to
    // row 1 the line is 2 * 210 - 175 = 245 high, and between neighbouring rows 35, which is just
    // the gap between the cells.
    if (below)
        cell->m_parentline->setHeight(static_cast<float>(below->position / 10 - row.position / 10) * rowHeight -
                                      cellHeight);
}

void TalentView::OnTatlenClick(int cell) {
    PATCHABLE(TalentView::OnTatlenClick, cell);
    ui::List& list = *mContentPane()->m_list;
    const auto setLight = [&](int index, bool on) {
        if (auto* shown = list.row<UI_TalentItem>(index)) shown->m_light.show(on);
    };
    // The old cell goes dark before the index changes, and the new one is lit last, so clicking
    // the selected cell again leaves it lit.
    setLight(currentSelectIndex, false);
    setLight(cell, true);
    currentSelectIndex = cell;
    for (const TalentConfig* row :
         TalentConfigManager::Instance().GetConfigListByType(TalentProxy::inst().currTalentType))
        if (cellIndex(*row) == cell) m_selected = row;
    SetDetailInfo();
}

// Returns the talent's effect now and on the next level, such as "2% → 4". The description that follows adds the last
// "%".
static std::string effectText(const TalentConfig& row, int level) {
    const TalentConfigManager& table = TalentConfigManager::Instance();
    const int now = table.GetTalentEffectValue(row.ID, level);
    const bool isShare = row.describe.find("{0}%") != std::string::npos;
    // The top level has no next value to look up, so the text is only the present number.
    return level >= row.maxlevel ? std::to_string(now)
                                 : engine::format(isShare ? "{0}% → {1}" : "{0} → {1}", now,
                                                  table.GetTalentEffectValue(row.ID, level + 1));
}

void TalentView::SetDetailInfo() {
    PATCHABLE(TalentView::SetDetailInfo);
    if (!m_selected) return;
    using Why = UI_TalentView::Why;
    UI_TalentView& view = *mContentPane();
    const TalentConfig& row = *m_selected;
    const TalentProxy& talents = TalentProxy::inst();
    const int level = talents.LevelOf(row.ID);
    view.m_talentName->setText(UIHepler::GetString(row.name));
    view.m_talentProNum->setText(engine::format("{0}/{1}", level, row.maxlevel));
    view.m_des->setText(engine::format(UIHepler::GetString(row.describe), effectText(row, level)));
    view.m_n36->setVar("num", std::to_string(row.condition2))->applyVars();
    // Uses the same test as the cells' open mark, so the two agree. OnUpgradeClick relies on the
    // state that is set here.
    const Why why = learningObstacle(row);
    view.m_why.show(why);
    view.m_upgrade.show(why == Why::none);
}

void TalentView::OnUpgradeClick() {
    PATCHABLE(TalentView::OnUpgradeClick);
    // m_upgrade is on only if SetDetailInfo found no obstacle, so a click on a talent that can't
    // be learnt now sends nothing.
    if (m_selected && mContentPane()->m_upgrade.isOn()) TalentProxy::inst().TalentLevelUp(m_selected->ID);
}

// The request goes out only from the OK button. Its handler reaches the proxy without capturing
// the window, so it doesn't depend on the window still being open.
void TalentView::OnResetClick() {
    PATCHABLE(TalentView::OnResetClick);
    const TalentModel& talents = TalentProxy::inst().data;
    const std::string price = talents.FreeReset ? std::string(resetIsFree)
                                                : ShopProxy::inst().PriceText(E_CurrencyType::GEMS, talents.ResetPrice);
    MsgBoxController::inst().ShowMsgBox({.content = std::string(resetQuestion) + "<br/>" + price,
                                         .btnText = MsgBoxContent::ok,
                                         .okBtnClick = [] { TalentProxy::inst().TalentReset(); },
                                         .cancelBtnText = MsgBoxContent::cancel,
                                         .allCancel = true});
}

// TalentProxy gets the same reply and updates the talents. This method only adds the sound, so it
// doesn't matter which of the two runs first.
void TalentView::Learnt(const GC_Talent_LevelUp_Rspd& reply) {
    PATCHABLE(TalentView::Learnt, reply);
    if (reply.errorCode == 0) MusicManager::inst().PlaySound("Upgrade1");
}

void TalentView::OnSwipeGesture(engine::Vec2 way) {
    PATCHABLE(TalentView::OnSwipeGesture, way);
    if (MainView* frame = uiWindowManager::inst().Showing<MainView>()) frame->SwipeView(way);
}

void TalentView::Back() {
    PATCHABLE(TalentView::Back);
    CrossMovie(MovieType::RIGHTOUT);
}

void TalentView::CrossMovie(MovieType type) {
    PATCHABLE(TalentView::CrossMovie, type);
    Slide(*this, type, [] { GuideSys::inst().OfferStep(); });
}
