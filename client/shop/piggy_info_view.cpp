/*
 * Fills the piggy bank window each time it is shown, using the same PiggyContents::Show() as the
 * shop tab, and adds two effects when the bank is full.
 */
#include "client/shop/piggy_info_view.h"

#include "client/shop/piggy_contents.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(PiggyInfoView, Layer::Dialog);

void PiggyInfoView::OnInit() {
    CloseBy({mContentPane()->m_cover, mContentPane()->m_boxClose});
}

void PiggyInfoView::OnShown() {
    const std::optional<PiggyChestData>& bank = ShopProxy::inst().shopDatas.piggyChestData;
    // Without a piggy bank there is nothing to draw, so the window closes again.
    if (!bank) return Hide();
    const bool isFull = bank->progress >= bank->progressMax;
    PiggyContents::Show(*mContentPane(), *bank);
    mContentPane()->m_isOpening.show(!isFull);
    if (!isFull) return;
    UIVfxDatas::PlaceOnce(mContentPane()->m_vfx, "ui_flash_gold", 2.2f);
    UIVfxDatas::PlaceOnce(mContentPane()->m_pigVfx, "ui_pig_star");
}
