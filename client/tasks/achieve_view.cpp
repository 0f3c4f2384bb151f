/*
 * Draws the achievements window from a filtered copy of the list in AchieveDataPorx. Opening it
 * shows what is already known and asks the server for fresh data; the proxy calls RefreshUI when
 * the reply arrives. RefreshUI takes the copy and has AchieveRender fill each row from it by
 * index. A click on a row's collect button goes to the proxy, and the row glows once when it is
 * drawn with the proxy's lastAchieveData for its chain.
 */
#include "client/tasks/achieve_view.h"

#include <algorithm>

#include "client/config/task_config.h"
#include "client/config/text_id.h"
#include "client/core/music_manager.h"
#include "client/lobby/battle_main_sys.h"
#include "client/lobby/main_view.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/tasks/achieve_data_porx.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"

using AchieveUI::UI_achieveItem;

REGISTER_WINDOW(AchieveView, Layer::Dialog);

static const TextId levelGiftsTitle = 30002, levelGiftsText = 30003, collect = 40001;

void BattleMainSys::ShowAchievementView() {
    PATCHABLE(BattleMainSys::ShowAchievementView);
    uiWindowManager::inst().ShowWindow<AchieveView>();
    // The window is shown first, so the proxy finds it and redraws it when the reply comes.
    AchieveDataPorx::inst().AchieveRqstEvent();
}

void AchieveView::OnInit() {
    CloseBy({mContentPane()->m_close_btn, mContentPane()->m_closetipbg});
}

void AchieveView::AddListeners() {
    m_listening.to(this, &AchieveView::RewardRspd);
}

// Plays just the sound. The proxy listens to the same reply and handles the data.
void AchieveView::RewardRspd(const GC_Achievement_Reward_Rspd& reply) {
    PATCHABLE(AchieveView::RewardRspd, reply);
    if (reply.errorCode == 0) MusicManager::inst().PlaySound("MissionClaim1");
}

void AchieveView::OnShown() {
    BattleMainSys::inst().RefreshActivity();
    UIVfxDatas::PlaceOnce(mContentPane()->m_vfx, "ui_flash_gold");
    RefreshUI();
}

void AchieveView::RefreshUI() {
    PATCHABLE(AchieveView::RefreshUI);
    const AchieveconfigManager& table = AchieveconfigManager::Instance();
    // A copy, because rows without a config entry are dropped from it, while the proxy has to keep
    // its whole list.
    m_shown = AchieveDataPorx::inst().GetAchieveData();
    // Must come before the list is shown: AchieveRender dereferences the result of GetConfig
    // without a null check, and its index counts the filtered rows.
    std::erase_if(m_shown, [&](const AchievementItem& one) { return !table.GetConfig(one.achievementId); });
    mContentPane()->m_achievelist->show(m_shown.size(), this, &AchieveView::AchieveRender);
    const int finished = AchieveDataPorx::inst().GetFinishAchieveCount();
    const auto all = table.GetAllConfig().size();
    mContentPane()->m_num_bar->setMax(static_cast<double>(all));
    mContentPane()->m_num_bar->setValue(finished);
    mContentPane()->m_barText->setText(engine::format("{0}/{1}", finished, all));
}

void AchieveView::AchieveRender(int index, UI_achieveItem& shelf) {
    PATCHABLE(AchieveView::AchieveRender, index, shelf);
    const AchievementItem one = m_shown.at(static_cast<size_t>(index));
    const AchieveConfig& row = *AchieveconfigManager::Instance().GetConfig(one.achievementId);
    shelf.m_itemtitle->setText(UIHepler::GetString(row.name));
    shelf.m_itemdesc->setText(UIHepler::GetString(row.describe));
    // The page is chosen by name, so the row's design needs a page named after each target, such
    // as "99" for levelGifts.
    shelf.m_target->setSelectedPage(std::to_string(row.target));
    // OfferLevelGifts reads this switch back, so it has to be set before that call.
    shelf.m_isBaseLevelCon.show(row.target == AchieveDataPorx::levelGifts);
    // Uses the enum's number as the page index, so the pages must keep the order of
    // EAchievementState.
    shelf.m_achieveState->setSelectedIndex(static_cast<int>(one.state));
    // An achievement with a single step has no progress worth showing.
    shelf.m_jinduhave.show(row.sum > 1);
    const std::string award = ShopProxy::inst().PriceText(E_CurrencyType::GEMS, row.award);
    shelf.m_diamondnum->setText(award);
    shelf.m_lq_btn->setTitle(std::string(collect) + " " + award);
    // Captures the id by value, because the click comes after this method's local copy is gone.
    shelf.m_lq_btn->onClick.set([id = one.achievementId] { AchieveDataPorx::inst().RewardEvent(id); });
    shelf.m_item_bar->setMax(row.sum);
    shelf.m_item_bar->setValue(one.currentCount);
    shelf.m_barText->setText(engine::format("{0:N0}/{1:N0}", one.currentCount, row.sum));
    // Comes after the title and description are set, because it may replace both with the texts of
    // the offer.
    OfferLevelGifts(shelf);
    // Compare the chains, not the achievements, because the row already shows the next achievement of its chain.
    std::optional<AchievementItem>& last = AchieveDataPorx::inst().lastAchieveData;
    const bool isCollected = last && last->target == one.target;
    // Clears the note so that the next redraw of this row doesn't glow again.
    if (isCollected) last.reset();
    ShowGlow(shelf, isCollected);
}

// The level package comes with achievements of its own. Until the player buys the package, their row advertises it.
void AchieveView::OfferLevelGifts(UI_achieveItem& shelf) {
    PATCHABLE(AchieveView::OfferLevelGifts, shelf);
    const std::optional<LevelPackageData>& offer = ShopProxy::inst().shopDatas.levelPackageData;
    // All three must hold: the row belongs to the levelGifts chain, the shop data contains the
    // package, and it isn't bought yet. The order matters too, since offer may be empty and is
    // dereferenced last.
    const bool isOffered = shelf.m_isBaseLevelCon.isOn() && offer && offer->isBuy < 1;
    shelf.m_lookDetailBtn->setVisible(isOffered);
    if (!isOffered) return;
    shelf.m_itemtitle->setText(levelGiftsTitle);
    shelf.m_itemdesc->setText(levelGiftsText);
    shelf.m_lookDetailBtn->onClick.set([this] {
        Hide();
        ShopSys::inst().ShopSkipToTop();
        MainView::Open(E_MainViewRelevanceView::SHOP);
    });
}

void AchieveView::ShowGlow(UI_achieveItem& shelf, bool isCollected) {
    PATCHABLE(AchieveView::ShowGlow, shelf, isCollected);
    constexpr double once = 1.4;
    // Removes the effect of an earlier drawing first, since a row that isn't just collected must
    // show none.
    shelf.m_vfx->setSceneObject(nullptr);
    if (isCollected) UIVfxDatas::PlaceFor(once, shelf.m_vfx, "ui_m_glow", {-465, 80, 1});
}
