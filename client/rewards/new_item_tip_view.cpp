#include "client/rewards/new_item_tip_view.h"

#include "client/activities/lucky_wheel_view.h"
#include "client/battle/board/game_play_controller.h"
#include "client/config/item_config.h"
#include "client/config/text_id.h"
#include "client/core/game_config.h"
#include "client/lobby/battle_main_sys.h"
#include "client/lobby/battle_main_view.h"
#include "client/player/game_data_porx.h"
#include "client/ranking/rank_info_view.h"
#include "client/rewards/open_box_proxy.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(NewItemTipView, Layer::Top);

static const TextId newFace = 96013, newFrame = 96014;

void NewItemTipView::Announce(int itemId) {
    uiWindowManager& windows = uiWindowManager::inst();
    // The chest or the lucky wheel shows the item, and marks it as new.
    if (windows.IsAlreadyShowed("OpenBoxView") || windows.IsAlreadyShowed<LuckyWheelView>() ||
        OpenBoxProxy::inst().Waits(itemId)) {
        OpenBoxProxy::inst().newItems.insert(itemId);
        return;
    }
    const bool isInFight = GamePlayController::isInBattle || windows.IsAlreadyShowed("GameOverView");
    if (!isInFight && !windows.IsAlreadyShowed<BattleMainView>()) return;
    // Don't interrupt a fight, the celebration of a new rank, or another item. The lobby presents this one afterwards.
    const RankInfoView* road = windows.Showing<RankInfoView>();
    if (isInFight || (road && road->TellsNewRank()) || windows.IsAlreadyShowed<NewItemTipView>())
        return OpenBoxProxy::inst().notes.push_back(itemId);
    if (NewItemTipView* tip = windows.ShowWindow<NewItemTipView>()) tip->SetItemInfo(itemId);
}

bool NewItemTipView::AnnounceNext() {
    std::deque<int>& notes = OpenBoxProxy::inst().notes;
    if (notes.empty()) return false;
    const int itemId = notes.front();
    notes.pop_front();
    Announce(itemId);
    return true;
}

void NewItemTipView::OnInit() {
    CloseBy({mContentPane()->m_cover, mContentPane()->m_okBtn});
    constexpr float aroundTheCard = 3;
    UIVfxDatas::PlaceOnce(mContentPane()->m_cardPoint, "ui_flash_gold", aroundTheCard);
}

// Presents the next new item immediately, so that it doesn't interrupt the player later.
void NewItemTipView::OnHide() {
    BattleMainSys::inst().CelebrateNext();
}

void NewItemTipView::SetItemInfo(int itemid) {
    PATCHABLE(NewItemTipView::SetItemInfo, itemid);
    const Itemconfig* row = ItemconfigManager::Instance().GetConfig(itemid);
    if (!row) return Hide();
    mContentPane()->m_itemname->setText(UIHepler::GetString(row->name));
    mContentPane()->m_icon->setUrl(UIHepler::GetItemBigIcon(itemid));
    // Show a frame around the player's own avatar.
    const HeadPortraitConfig* head = HeadPortraitConfigManager::Instance().GetConfig(itemid);
    const bool isFrame = head && head->is_frame == 1;
    mContentPane()->m_face->setUrl(isFrame ? UIHepler::GetItemBigIcon(gameDataPorx::inst()._data.avatarIcon) : "");
    // An avatar has the name of its hero, whom the player may not know yet. So say that it is an avatar.
    const std::string kind = !head ? "" : std::string(isFrame ? newFrame : newFace) + "\n";
    mContentPane()->m_where_use->setText(kind + UIHepler::GetString(row->dec));
}
