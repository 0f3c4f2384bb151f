/*
 * Fills a window with the rewards of one rank. SetInfo looks the rank up in the config, shows its
 * gold and icon, and hands its chest ids to SetChestInfo, which spreads them over the cells that
 * the list already has. Nothing is kept between calls, so SetInfo can be called again for another
 * rank. A rank without a config row hides the window instead.
 */
#include "client/ranking/rank_award_view.h"

#include "client/config/item_config.h"
#include "client/config/rank_config.h"
#include "client/rewards/chest_contents.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"
#include "ui_packages/BattleMainUI/UI_RankAwardItem.h"

REGISTER_WINDOW(RankAwardView, Layer::Detail);

void RankAwardView::OnInit() {
    CloseBy({mContentPane()->m_closebtn, mContentPane()->m_cover});
}

void RankAwardView::OnShown() {
    UIVfxDatas::PlaceOnce(mContentPane()->m_vfx, "ui_flash_gold");
}

void RankAwardView::SetInfo(int rank) {
    PATCHABLE(RankAwardView::SetInfo, rank);
    const Rankconfig* row = RankconfigManager::Instance().GetConfig(rank);
    if (!row) return Hide();
    mContentPane()->m_title->setVar("level", std::to_string(rank))->applyVars();
    mContentPane()->m_goldNum->setText(engine::format("{0:N0}", row->gold));
    mContentPane()->m_RankIcon->setUrl(UIHepler::GetRnakIcon(rank));
    SetChestInfo(row->preview_chest);
}

void RankAwardView::SetChestInfo(const std::vector<int>& chestIds) {
    PATCHABLE(RankAwardView::SetChestInfo, chestIds);
    ui::List& list = *mContentPane()->m_list;
    for (int i = 0; i < list.numChildren(); ++i) {
        auto* chest = list.row<BattleMainUI::UI_RankAwardItem>(i);
        // The number of cells stays as it is: with 3 cells and 2 ids, the third cell is hidden,
        // and ids beyond the last cell are not shown.
        const chestConfig* row = i < static_cast<int>(chestIds.size())
                                     ? ChestconfigManager::Instance().GetConfig(chestIds[static_cast<size_t>(i)])
                                     : nullptr;
        chest->setVisible(row);
        if (!row) continue;
        chest->m_chestIcon->setUrl(UIHepler::GetItemSmallIcon(row->ID));
        chest->m_cardCount->setText(engine::format("x{0:N0}", cardsInChest(*row)));
    }
}
