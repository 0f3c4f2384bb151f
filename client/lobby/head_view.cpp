/*
 * Shows the avatars and frames that the player owns, on two tabs, and sends a new choice once it
 * is confirmed. RefreshView() sorts the owned heads into m_avatars and m_frames, and the list is
 * then drawn from the one that Tab() picks. A tap on a cell changes just the selection there, and
 * the preview at the top combines the selections of both. OnOkBtnClick() finally compares them
 * with what the player wears.
 */
#include "client/lobby/head_view.h"

#include <algorithm>

#include "client/config/item_config.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/item_proxy.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"

using BattleMainUI::UI_headItem;
using BattleMainUI::UI_HeadView;

REGISTER_WINDOW(HeadView, Layer::Dialog);

static const TextId alreadyInUse = 15002;
static constexpr Parameter standardAvatar{40001}, standardFrame{132};

void HeadView::OnInit() {
    UI_HeadView& view = *mContentPane();
    CloseBy({view.m_closeBtn, view.m_closetipbg});
    view.m_okBtn->onClick.set({this, &HeadView::OnOkBtnClick});
    view.m_selectedCtrl->onChanged.set({this, &HeadView::RefreshView});
}

void HeadView::OnShown() {
    // The count goes to 0 before the badge is refreshed, because the badge is drawn from it.
    BattleMainProxy::inst().headRedPointCount = 0;
    BattleMainSys::inst().RefreshHeadRedPoint();
    RefreshView();
}

HeadView::Kind* HeadView::Tab() {
    PATCHABLE(HeadView::Tab);
    return mContentPane()->m_selectedCtrl.shows(UI_HeadView::SelectedCtrl::avatars) ? &m_avatars : &m_frames;
}

void HeadView::RefreshView() {
    PATCHABLE(HeadView::RefreshView);
    const gameData& player = gameDataPorx::inst()._data;
    m_avatars = {{}, 0, player.avatarIcon};
    m_frames = {{}, 0, player.avatarFrameIcon};
    for (const HeadPortraitConfig* row : ItemProxy::inst().GetHeadList()) {
        if (row->is_frame != 0 && row->is_frame != 1) continue;
        Kind& kind = row->is_frame == 1 ? m_frames : m_avatars;
        // The size before push_back() is the index that this row is about to get: if the list
        // holds two heads and the third is worn, selected becomes 2. If the worn one isn't in the
        // list, selected stays 0.
        if (row->ID == kind.worn) kind.selected = static_cast<int>(kind.owned.size());
        kind.owned.push_back(row);
    }
    OnLabelSelectedCtrlChange();
}

void HeadView::OnLabelSelectedCtrlChange() {
    PATCHABLE(HeadView::OnLabelSelectedCtrlChange);
    ui::List& list = *mContentPane()->m_list;
    list.show(Tab()->owned.size(), this, &HeadView::RendererItem, [this, &list](int index) {
        Tab()->selected = index;
        // Redraws the cells, so that the mark moves from the old choice to the new one.
        list.refreshVirtualList();
        SetTopData();
    });
    list.scrollToView(Tab()->selected);
    SetTopData();
}

// Returns the selected avatar or frame. Players who own none have the standard one.
const HeadPortraitConfig* HeadView::GetHeadConfigByIndex(const Kind& kind) const {
    PATCHABLE(HeadView::GetHeadConfigByIndex, kind);
    // With an empty list, selected is 0 and not below the size, which leads to the standard one.
    if (kind.selected < static_cast<int>(kind.owned.size())) return kind.owned[static_cast<size_t>(kind.selected)];
    // The kind is recognised by its address, so callers must pass m_avatars or m_frames itself; a
    // copy of m_frames would get the standard avatar.
    const Parameter standard = &kind == &m_frames ? standardFrame : standardAvatar;
    return HeadPortraitConfigManager::Instance().GetConfig(valueOf(standard));
}

void HeadView::RendererItem(int index, UI_headItem& cell) {
    PATCHABLE(HeadView::RendererItem, index, cell);
    Kind& kind = *Tab();
    const HeadPortraitConfig& head = *kind.owned.at(static_cast<size_t>(index));
    // These are two separate marks: the first follows the player's taps, the second stays on the
    // head in use.
    cell.m_selectedCtrl.show(index == kind.selected);
    cell.m_stateCtrl.show(head.ID == kind.worn);
    cell.m_headNameTxt->setText(UIHepler::GetString(head.name));
    cell.m_headIcon->setUrl(UIHepler::GetItemSmallIcon(head.ID));
}

void HeadView::SetTopData() {
    PATCHABLE(HeadView::SetTopData);
    UI_HeadView& view = *mContentPane();
    const HeadPortraitConfig *avatar = GetHeadConfigByIndex(m_avatars), *frame = GetHeadConfigByIndex(m_frames);
    const HeadPortraitConfig* shown = Tab() == &m_frames ? frame : avatar;
    // A standard head may lack a config row; the preview then keeps what it showed before.
    if (!avatar || !frame || !shown) return;
    UIHepler::SetAvatarAndFrame(view.m_avatarBtn, avatar->ID, frame->ID);
    view.m_headNameTxt->setText(UIHepler::GetString(shown->name));
    view.m_decNameTxt->setText(UIHepler::GetString(shown->dec));
    const OneItem* item = ItemProxy::inst().GetItemData(shown->ID);
    // A head without item data or without an expiry time gives 0, which hides the remaining time.
    const int left = item ? item->expireTime : 0;
    view.m_showRemainTime.show(left > 0);
    view.m_time->setVar("time", UIHepler::GetTimeStr(left, 2))->applyVars();
}

void HeadView::OnOkBtnClick() {
    PATCHABLE(HeadView::OnOkBtnClick);
    // Returns the id of a new choice, or 0 if the player has chosen what they use already.
    const auto changed = [this](const Kind& kind) {
        const HeadPortraitConfig* chosen = GetHeadConfigByIndex(kind);
        return chosen && chosen->ID != kind.worn ? chosen->ID : 0;
    };
    // Both kinds are compared whichever tab is open, and ChangeHead() gets 0 for the one that
    // stays as it is.
    const int avatar = changed(m_avatars), frame = changed(m_frames);
    if (avatar == 0 && frame == 0) return FloatTipsController::inst().ShowTips(alreadyInUse);
    BattleMainSys::inst().ChangeHead(avatar, frame);
}
