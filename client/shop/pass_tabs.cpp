// Shop tabs that open a window of their own: the lucky wheels, the piggy bank, the season pass, the subscription and
// the month card.
#include "client/activities/activity_proxy.h"
#include "client/config/item_config.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/helper.h"
#include "client/core/time_utils.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/player/game_data_porx.h"
#include "client/shop/piggy_contents.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/shop/shop_tabs.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "common/messages/payment.h"
#include "engine/base/format.h"

void LuckyXYUI::RefreshGCom() {
    PATCHABLE(LuckyXYUI::RefreshGCom);
    const int free = ActivityProxy::inst().challengeActivityData.lotteryFreeCount;
    // The text passed here never changes, and IsNew() compares it with an empty one at first, so
    // the animation plays once for each tab object and not at every refresh.
    if (IsNew("wheels")) com().m_born->play();
    com().m_freeLotteryCommonCtrl.show(free > 0);
    if (free > 0) com().m_n18->m_count->setText(std::to_string(free));
    com().m_normalLottery->onClick.set([] { ActivityProxy::inst().GetLotteryData(ELotteryType::CommonLevel); });
    com().m_advancedLottery->onClick.set([] { ActivityProxy::inst().GetLotteryData(ELotteryType::HighLevel); });
}

void PigBoxShopUI::RefreshGCom() {
    PATCHABLE(PigBoxShopUI::RefreshGCom);
    const std::optional<PiggyChestData>& bank = ShopProxy::inst().shopDatas.piggyChestData;
    if (!bank) return;
    PiggyContents::Show(com(), *bank);
    // The bank counts as full as soon as progress equals progressMax, the same limit that
    // PiggyContents::Show() uses for 100 percent.
    com().m_buy.show(bank->progress < bank->progressMax);
    com().m_price->setText(engine::format("<img src='{0}' width='44' height='44'/> {1:N0}",
                                          ShopProxy::inst().GetCurrencyUrl(bank->currencyType, 0),
                                          bank->currencyValue));
}

static const TextId passOpensAtRank = 10001;

void mazePassUI::RefreshGCom() {
    PATCHABLE(mazePassUI::RefreshGCom);
    constexpr float leftEdgeX = -465;
    // The tab is redrawn whenever its data changes. This check keeps the effect that is already
    // there instead of placing another one each time.
    if (!com().m_vfx->hasSceneObject()) UIVfxDatas::Place(com().m_vfx, "ui_billboard_01", {leftEdgeX, 0, 0});
    const std::optional<ShopPassport>& pass = ShopProxy::inst().shopDatas.mazePassData;
    if (!pass) return;
    com().m_infoTxt->setVar("Season", std::to_string(pass->seasonId));
    // Season and time are variables of the same text, so applyVars() is called once, after both
    // are set.
    com().m_infoTxt->setVar("time", UIHepler::GetTimeStr(pass->seasonRemainTime, 2))->applyVars();
    com().m_goldCount->setText(engine::format("{0:N0}", pass->rewardPreviewCoinCount));
    com().m_gemCount->setText(engine::format("{0:N0}", pass->rewardPreviewGemCount));
    const std::vector<int>& heads = pass->rewardPreviewHeadList;
    com().m_hasHead.show(!heads.empty());
    // Only the first head is previewed. The test also keeps heads[0] from being read in an empty
    // list.
    com().m_headIcon->setUrl(heads.empty() ? "" : UIHepler::GetItemSmallIcon(heads[0]));
    com().m_isBought.show(pass->isActive == 1);
    // Reaching the rank is enough: with an unlockRank of 5, a rankMax of 4 is locked and a rankMax
    // of 5 is not.
    const bool isLocked = gameDataPorx::inst()._data.rankMax < pass->unlockRank;
    com().m_n19->setGreyed(isLocked);
    com().m_price->setGreyed(isLocked);
    // While the pass is locked, the price field names the rank that opens it. The click handler
    // below is set in both cases, so a greyed tab still opens the pass window.
    com().m_price->setText(isLocked ? passOpensAtRank(pass->unlockRank)
                                    : ShopProxy::inst().GetProductPriceStr(pass->shopId, pass->currencyValue));
    com().onClick.set([] { ShopSys::inst().ShowMazePassInfoView(E_OrderFrom::SeasonPass_ShopUI); });
}

// Keeps the time current between two refreshes. It reads the season from the lobby's data, whereas
// RefreshGCom() takes it from the shop's offer. Without a season, or once its time is up, the last
// text stays.
void mazePassUI::UpdateRemainTime() {
    PATCHABLE(mazePassUI::UpdateRemainTime);
    const auto& season = BattleMainProxy::inst().battleMainData.mazeData.passport;
    if (season && season->seasonRemainTime > 0)
        com().m_infoTxt->setVar("time", UIHepler::GetTimeStr(season->seasonRemainTime, 2))->applyVars();
}

// ---- Subscription and month card

static const TextId soldOut = 100209, benefitDays = 101001, moreDays = 101002, chestHours = 10007, daysLeft = 14001;
static constexpr Parameter hoursPerChest{11001}, moreGold{11002}, passDays{11008}, rewardFactor{11012};

// Fills in the tab of a pass, which is the subscription or the month card. Returns whether the player has this pass.
template <class Tab, class Offer>
static bool showBenefits(Tab& tab, const std::optional<Offer>& offer, const std::optional<VipPassData>& pass) {
    constexpr int freeChestId = 10101;
    const Itemconfig* chest = ItemconfigManager::Instance().GetConfig(freeChestId);
    tab.m_des1->setVar("time", chestHours(valueOf(hoursPerChest)))
        ->setVar("chest", chest ? UIHepler::GetString(chest->name) : "")
        ->applyVars();
    tab.m_des3->setVar("num", std::to_string(valueOf(moreGold)))->applyVars();
    tab.m_des4->setVar("num", std::to_string(valueOf(rewardFactor)))->applyVars();
    // Without an offer, the lookup uses id 0. If no row is found, the amount shown is 0.
    const ShopConfig* row = ShopConfigManager::Instance().GetConfig(offer ? offer->shopId : 0);
    tab.m_des5->setVar("num", Helper::GetMoneyStr(row ? row->item_sum : 0))->applyVars();
    // This can only be true if the pass has a value. The callers rely on that: they read
    // pass->endTime without a check of their own once this function has returned true.
    const bool isActive = offer && pass && pass->opening && pass->endTime > TimeUtils::ServerTime();
    tab.m_isActivate.show(isActive);
    // For an active pass, m_n18 is left alone, because the caller runs the countdown in that
    // field. For other players the same field holds the number of days, set below.
    if (isActive) return true;
    // Both passes give the same benefits. A player who has the other pass only gets more days.
    const bool hasOtherPass = ActivityProxy::inst().IsActivatePrivilege();
    tab.m_n18->setText((hasOtherPass ? moreDays : benefitDays)(valueOf(passDays)));
    // A price needs both the offer and the player's pass data. If either is missing, the tab says
    // that the pass is sold out.
    tab.m_price->setText(offer && pass ? ShopProxy::inst().GetProductPriceStr(offer->shopId, offer->currencyValue)
                                       : std::string(soldOut));
    return false;
}

// Shows the time left in whole days. On the last day, returns false, so that the caller shows hours and minutes. When
// the time is up, reloads the activities, so that the tab offers a renewal.
static bool showDays(ui::TextField* text, int time) {
    constexpr int day = 86400;
    // The division rounds down: 200000 seconds show as 2 days. With 50000 seconds the text isn't
    // touched here, and the base class then writes 13 hours and 53 minutes.
    if (time >= day) text->setText(daysLeft(time / day));
    // At zero this function also returns false, so the caller goes on to the base class, which
    // removes the countdown and reloads the shop as well.
    if (time < 1) ActivityProxy::inst().ActivityDataRqst();
    return time >= day;
}

void vipPassUI::RefreshGCom() {
    PATCHABLE(vipPassUI::RefreshGCom);
    const std::optional<VipPassData>& pass = ActivityProxy::inst().data.vipPassData;
    // Reading pass->endTime is valid only because showBenefits() returned true. The countdown then
    // reports to SetCountDownText() below.
    if (showBenefits(com(), ShopProxy::inst().shopDatas.vipData, pass)) CountTo(com().m_n18, pass->endTime);
    com().onClick.set([] { ShopSys::inst().ShowVipInfoView(E_OrderFrom::Subscription_ShopUI); });
}

// The countdown started by CountTo() gets here through the virtual call, which is how this tab
// shows days where other tabs show hours.
void vipPassUI::SetCountDownText(ui::TextField* text, int time) {
    PATCHABLE(vipPassUI::SetCountDownText, text, time);
    if (!showDays(text, time)) ShopItemBase::SetCountDownText(text, time);
}

void MonthCardUI::RefreshGCom() {
    PATCHABLE(MonthCardUI::RefreshGCom);
    const std::optional<VipPassData>& pass = ActivityProxy::inst().data.monthCardData;
    // Works like the subscription tab, but with the month card's own offer and pass data, so each
    // of the two passes runs its own countdown.
    if (showBenefits(com(), ShopProxy::inst().shopDatas.monthCardData, pass)) CountTo(com().m_n18, pass->endTime);
    com().onClick.set([] { ShopSys::inst().ShowMonthCardView(E_OrderFrom::Subscription_ShopUI); });
}

void MonthCardUI::SetCountDownText(ui::TextField* text, int time) {
    PATCHABLE(MonthCardUI::SetCountDownText, text, time);
    if (!showDays(text, time)) ShopItemBase::SetCountDownText(text, time);
}
