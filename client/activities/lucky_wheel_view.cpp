/*
 * Shows a lucky wheel and plays its draws. A tap passes MayTurn() and sends a request; the result
 * arrives in GetLotteryResult(), which keeps the prizes in items until the animation ends in
 * Finish() and Reveal() shows them. While items isn't empty, RefreshUI() and SetData() leave the
 * screen as it is, and Finish() then redraws it from the model. The flag m_IsPlayAni blocks
 * further draws and exchanges of prizes during an animation. Between turns the wheel sways.
 */
#include "client/activities/lucky_wheel_view.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "client/account/ad_box_view.h"
#include "client/account/game_ad_manager.h"
#include "client/activities/activity_proxy.h"
#include "client/activities/lucky_wheel_dialogs.h"
#include "client/config/item_config.h"
#include "client/config/rank_config.h"
#include "client/config/text_id.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/core/music_manager.h"
#include "client/core/time_utils.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/open_box_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/scene/routine.h"

using ChallengeUI::UI_lotteryItem;
using ChallengeUI::UI_LuckyWheelView;
using Refresh = UI_LuckyWheelView::RefreshCon;

REGISTER_WINDOW(LuckyWheelView, Layer::Result);

static const TextId copperWheel = 100802, goldenWheel = 100803, tooFewTickets = 95026, ticketsForGems = 95027,
                    tooFewGems = 95028, gemsOrVideo = 95031, prizesForBoth = 95032;

static constexpr float fullTurn = 360;
static const char* const turningSound = "rotary1";

// Empty as long as the model has no wheel data. ShowTickets(), ShowRefresh() and ShowTime()
// dereference it unchecked, so test it before calling them.
static const std::optional<LotteryData>& wheelData() {
    return ActivityProxy::inst().data.lotteryData;
}

// If new prizes or tickets are on their way, asks the player to wait, and returns true. Otherwise the player could get
// other prizes than those on the screen, or buy tickets twice.
static bool mustWaitForWheel() {
    NetManager& net = NetManager::inst();
    return net.MustWaitFor(CG_Activity_LotteryData_Rqst::wCmd) ||
           net.MustWaitFor(CG_Activity_LotteryBuyItem_Rqst::wCmd);
}

// Like the function above, for exchanging the prizes. A turn must end first, even if its result is late: the wheel
// stands still until then, so the player wouldn't see why a tap on the price does nothing.
static bool mustWaitForTurn() {
    return NetManager::inst().MustWaitFor(CG_Activity_LotteryDraw_Rqst::wCmd) || mustWaitForWheel();
}

void LuckyWheelView::OnInit() {
    UI_LuckyWheelView& view = *mContentPane();
    CloseBy({view.m_closeBtn});
    view.m_oneBtn->onClick.set({this, &LuckyWheelView::GetOneLucky});
    view.m_tenBtn->onClick.set({this, &LuckyWheelView::GetTenLucky});
    view.m_addBi->onClick.set({this, &LuckyWheelView::ShowBuyItemView});
    view.m_refreshBtn->onClick.set({this, &LuckyWheelView::GemRefresh});
    view.m_adRefreshBtn->onClick.set({this, &LuckyWheelView::RefreshEvent});
    view.m_recordBtn->onClick.set([] { uiWindowManager::inst().ShowWindow<LuckyRecordView>(); });
    view.m_tipsBtn->onClick.set([this] {
        if (LuckyTipView* rules = uiWindowManager::inst().ShowWindow<LuckyTipView>()) rules->RefreshUI(m_type);
    });
}

void LuckyWheelView::AddListeners() {
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &LuckyWheelView::UpdateTime);
    m_listening.to(gameDataPorx::inst().changed, this, &LuckyWheelView::CurrencyChanged);
    m_listening.to(NetManager::inst().CatchUpHandler, this, &LuckyWheelView::CatchUp);
}

void LuckyWheelView::OnHide() {
    ActivityProxy::inst().isQuickBuyLottery = false;
    MusicManager::inst().StopSound(turningSound);
    // Closing the window in mid-turn still shows the prizes. The exchange empties items first, so
    // Finish() can't show them a second time.
    if (!items.empty()) Reveal(std::exchange(items, {}));
}

void LuckyWheelView::Reveal(const std::vector<OneDrawItem>& prizes) {
    std::vector<OneItem> gifts;
    for (const OneDrawItem& prize : prizes) gifts.push_back({prize.itemId, prize.count, prize.level});
    // A fight has hidden all windows, so show the prizes after it.
    if (uiWindowManager::inst().isHideAllWindow)
        OpenBoxProxy::inst().later.push_back({E_ItemShowType::ShowAll, gifts});
    else
        ShopSys::inst().ShowGotItems(gifts);
}

// ---- Content. It doesn't change while ring and wheel are turning.

void LuckyWheelView::RefreshUI(ELotteryType type) {
    PATCHABLE(LuckyWheelView::RefreshUI, type);
    // Must come before m_type changes: during a turn the call is dropped whole, so Finish()
    // redraws the wheel that was drawn on, with whatever the model holds by then.
    if (!items.empty() || !wheelData()) return;
    m_type = type;
    UI_LuckyWheelView& view = *mContentPane();
    const bool isGolden = type == ELotteryType::HighLevel;
    view.m_lotteryTypeCon.show(isGolden);
    view.m_itempan->m_wheel.show(isGolden);
    view.m_curType->setText(isGolden ? goldenWheel : copperWheel);
    view.m_tentxt->setVar("count", std::to_string(wheelData()->lotteryDraw))->applyVars();
    view.m_tentxt2->setText(Helper::GetMoneyStr(wheelData()->lotteryDrawCostItemCount));
    SetData();
    // While GemRefresh() is animating, items is empty and new prizes are drawn, but the sway must
    // not start: DefalulfAni() calls Stop(), which would cut off the running m_arrowEnd.
    if (!m_IsPlayAni) DefalulfAni();
}

void LuckyWheelView::SetData() {
    PATCHABLE(LuckyWheelView::SetData);
    if (!items.empty() || !wheelData()) return;
    ShowTickets();
    ShowRefresh();
    ShowTime();
    ShowPlayer();
    const ChallengeUI::UI_colorPan& wheel = *mContentPane()->m_itempan;
    UI_lotteryItem* const slotWidgets[] = {wheel.m_item1, wheel.m_item2, wheel.m_item3, wheel.m_item4,
                                           wheel.m_item5, wheel.m_item6, wheel.m_item7, wheel.m_item8};
    const std::vector<LotterySlot>& slots = wheelData()->slotList;
    // With fewer than eight slots the old prizes and the old m_ItemsObj stay, so the ids still
    // match the screen. Slots after the eighth are ignored.
    if (slots.size() < std::size(slotWidgets)) return;
    m_ItemsObj.clear();
    for (size_t i = 0; i < std::size(slotWidgets); ++i) {
        // The position in the list picks the widget, and slotId is the key. If the third slot has
        // id 7, a draw result of 7 leads to m_item3.
        m_ItemsObj[slots[i].slotId] = slotWidgets[i];
        ShowSlot(*slotWidgets[i], slots[i]);
    }
}

void LuckyWheelView::ShowSlot(UI_lotteryItem& slotWidget, const LotterySlot& slot) {
    PATCHABLE(LuckyWheelView::ShowSlot, slotWidget, slot);
    const Itemconfig* row = ItemconfigManager::Instance().GetConfig(slot.itemId);
    // True only if the item has a row, so the hero branch below can read row->quality without
    // another check.
    const bool isHero = row && row->type == E_ItemType::HERO;
    slotWidget.m_isOutCon.show(slot.isOut == 1);
    slotWidget.m_isheroCon.show(isHero);
    slotWidget.m_number->setText(Helper::GetMoneyStr(slot.count));
    slotWidget.m_icon->setUrl(isHero ? "" : UIHepler::GetItemSmallIcon(slot.itemId));
    if (!isHero) return;
    slotWidget.m_hero->m_heroquality->setSelectedIndex(row->quality - 1);
    slotWidget.m_hero->setIcon(UIHepler::GetItemBigIcon(slot.itemId));
    slotWidget.m_hero->m_icon->setGreyed(slot.isOut == 1);
}

void LuckyWheelView::ShowTickets() {
    PATCHABLE(LuckyWheelView::ShowTickets);
    mContentPane()->m_binum->setText(Helper::GetMoneyStr(wheelData()->lotteryItem));
    // Free draws count for the common wheel only. GetOneLucky() reads m_freeCtrl later, so this
    // display also decides whether a ticket is needed.
    const bool isFree = m_type == ELotteryType::CommonLevel && wheelData()->freeDraw > 0;
    mContentPane()->m_freeCtrl.show(isFree);
    mContentPane()->m_onetxt2->setText(isFree ? "0" : "1");
}

void LuckyWheelView::ShowRefresh() {
    PATCHABLE(LuckyWheelView::ShowRefresh);
    const gameData& player = gameDataPorx::inst()._data;
    const int videos =
        m_type == ELotteryType::HighLevel ? player.adLotteryRefreshHighCount : player.adLotteryRefreshCommonCount;
    mContentPane()->m_refreshcost->setText(Helper::GetMoneyStr(wheelData()->refreshCostGem));
    // A video takes precedence over gems, whatever refreshOpening says. RefreshEvent() goes on
    // only in the video state set here.
    mContentPane()->m_refreshCon.show(videos > 0                         ? Refresh::video
                                      : wheelData()->refreshOpening == 1 ? Refresh::gems
                                                                         : Refresh::none);
}

void LuckyWheelView::ShowTime() {
    PATCHABLE(LuckyWheelView::ShowTime);
    const std::string left = TimeUtils::SecondsToTimeString(wheelData()->nextRefreshTime);
    mContentPane()->m_refreshTime->setVar("time", left)->applyVars();
}

void LuckyWheelView::ShowPlayer() {
    PATCHABLE(LuckyWheelView::ShowPlayer);
    UI_LuckyWheelView& view = *mContentPane();
    const gameData& player = gameDataPorx::inst()._data;
    view.m_goldnum->setText(Helper::GetMoneyStr(player.coin));
    view.m_diamondnum->setText(Helper::GetMoneyStr(player.gems));
    view.m_baselevel->setText(std::to_string(player.level));
    const Baseconfig* level = BaseconfigManager::Instance().GetLevelConfig(player.level);
    // The maximum is at least 1, also for a level without a row or with exp 0, so the bar keeps a
    // valid range.
    view.m_basebar->setMax(level ? std::max(level->exp, 1) : 1);
    view.m_basebar->setValue(player.exp);
    view.m_basebar->m_ShowStart.show(false);
}

void LuckyWheelView::UpdateTime() {
    PATCHABLE(LuckyWheelView::UpdateTime);
    if (!wheelData()) return;
    // The seconds left are counted down in the model itself, so SetData() later goes on from the
    // same value. An extra call would make the clock run fast.
    --ActivityProxy::inst().data.lotteryData->nextRefreshTime;
    ShowTime();
}

// Ignores changes until the prizes of a draw are shown, as the new amounts would give them away.
void LuckyWheelView::CurrencyChanged() {
    PATCHABLE(LuckyWheelView::CurrencyChanged);
    if (items.empty()) ShowPlayer();
}

// ---- Turns

// Returns whether the player can turn the wheel. Until the last turn has ended, taps do nothing.
bool LuckyWheelView::MayTurn() const {
    PATCHABLE(LuckyWheelView::MayTurn);
    // The queued request covers the wait for the result, m_IsPlayAni the animation after it.
    const bool isTurning = m_IsPlayAni || NetManager::inst().isQueued(CG_Activity_LotteryDraw_Rqst::wCmd);
    // mustWaitForWheel() comes last because it shows a message: taps during a turn stay silent.
    return !isTurning && wheelData() && !mustWaitForWheel();
}

void LuckyWheelView::GetOneLucky() {
    PATCHABLE(LuckyWheelView::GetOneLucky);
    if (!MayTurn()) return;
    const bool canTurn = mContentPane()->m_freeCtrl.isOn() || wheelData()->lotteryItem > 0;
    // With no free draw, no ticket and no tickets for sale, the request is sent all the same and
    // the server's reply decides.
    if (!canTurn && wheelData()->lotteryItemBuyOpening > 0) return ShowBuyItemView();
    ActivityProxy::inst().GetLotteryDraw(m_type, 1);
}

void LuckyWheelView::GetTenLucky() {
    PATCHABLE(LuckyWheelView::GetTenLucky);
    if (!MayTurn()) return;
    // The number of prizes, lotteryDraw, and the price in tickets are separate values. If the draw
    // costs 9 tickets and the player has 4, OfferTickets() gets 5.
    const int missing = wheelData()->lotteryDrawCostItemCount - wheelData()->lotteryItem;
    if (missing > 0) return OfferTickets(missing);
    UIVfxDatas::Place(mContentPane()->m_tenrefreshVfx, "ui_zhuanpan_5", {});
    ActivityProxy::inst().GetLotteryDraw(m_type, wheelData()->lotteryDraw);
}

void LuckyWheelView::OfferTickets(int need) {
    PATCHABLE(LuckyWheelView::OfferTickets, need);
    constexpr int copperTicket = 14, goldenTicket = 15;
    const std::string ticket =
        UIHepler::GetItemSmallIcon(m_type == ELotteryType::HighLevel ? goldenTicket : copperTicket);
    const int cost = wheelData()->lotteryItemBuyCost * need;
    // Fixed when the box opens, so its text and its button agree even if the gems change. Five
    // tickets at 20 gems cost 100; with 80 gems the button leads to the shop.
    const bool canPay = gameDataPorx::inst()._data.gems >= cost;
    const auto buy = [self = engine::Ref<LuckyWheelView>(this), canPay, need] {
        if (!self) return;
        if (canPay)
            ActivityProxy::inst().QuickGetLotteryBuyItem(self->m_type, need);
        else
            self->SkipShopGems();
    };
    MsgBoxController::inst().ShowMsgBox({.title = tooFewTickets,
                                         .content = (canPay ? ticketsForGems : tooFewGems)(cost, ticket, need),
                                         .btnText = MsgBoxContent::ok,
                                         .okBtnClick = buy});
}

void LuckyWheelView::ShowBuyItemView() {
    PATCHABLE(LuckyWheelView::ShowBuyItemView);
    if (!wheelData() || wheelData()->lotteryItemBuyOpening < 1) return;
    if (LuckyBuyItemView* tickets = uiWindowManager::inst().ShowWindow<LuckyBuyItemView>()) tickets->RefreshUI(m_type);
}

void LuckyWheelView::SkipShopGems() {
    PATCHABLE(LuckyWheelView::SkipShopGems);
    Hide();
    ShopSys::inst().SeekGems(E_ShopOrderType::GEMS);
}

void LuckyWheelView::GetLotteryResult(const std::vector<int>& results, const std::vector<OneDrawItem>& lists) {
    PATCHABLE(LuckyWheelView::GetLotteryResult, results, lists);
    items = lists;
    m_IsPlayAni = true;
    // RefreshUI() is blocked while items holds prizes, so the tickets left are shown directly.
    ShowTickets();
    // A draw of several prizes turns to the first result only. With no result, an unknown slot id
    // or the skip switch on, Finish() shows the prizes without a turn.
    const auto prize = results.empty() ? m_ItemsObj.end() : m_ItemsObj.find(results[0]);
    if (prize == m_ItemsObj.end() || mContentPane()->m_skipCOn.isOn()) return Finish();
    Spin(*prize->second);
}

void LuckyWheelView::CatchUp() {
    PATCHABLE(LuckyWheelView::CatchUp);
    ActivityProxy::inst().RenewLotteryData(m_type);
}

// ---- Ring and wheel

void LuckyWheelView::Stop() {
    PATCHABLE(LuckyWheelView::Stop);
    const UI_LuckyWheelView& view = *mContentPane();
    // Stop the transitions before reading the angles, or they would go on changing them.
    // Afterwards 750 becomes 30 and -400 becomes -40, which looks the same.
    for (ui::Transition* animation : {view.m_born, view.m_arrowStart, view.m_arrowEnd}) animation->stop();
    // Large angles lose precision, so keep them below a full turn.
    for (ui::Widget* part : std::initializer_list<ui::Widget*>{view.m_arrow, view.m_itempan})
        part->setRotation(std::fmod(part->rotation(), fullTurn));
}

// Lets the wheel swing around its current angle while it waits.
void LuckyWheelView::DefalulfAni() {
    PATCHABLE(LuckyWheelView::DefalulfAni);
    Stop();
    constexpr float aside = 10;
    const float middle = mContentPane()->m_itempan->rotation();
    ui::Transition* sway = mContentPane()->m_born;
    // The sway starts and ends at the same angle, so it doesn't jump. From 30 degrees it passes
    // 30, 40, 20 and 30.
    sway->setValue("born1", {middle});
    sway->setValue("born2", {middle + aside});
    sway->setValue("born4", {middle - aside});
    sway->setValue("born5", {middle});
    sway->play({}, -1);
}

// Returns the direction of a widget, seen from the centre of the wheel, in degrees clockwise.
float LuckyWheelView::AngleOf(const ui::Widget& part) const {
    PATCHABLE(LuckyWheelView::AngleOf, part);
    const auto centerOf = [](const ui::Widget& one) {
        return one.localToRoot(engine::Vec2{one.width() / 2, one.height() / 2});
    };
    // Root coordinates make widgets with different parents comparable. As y grows downwards, a
    // widget right of the centre is at 0 degrees, one straight below it at 90 and one above at
    // -90.
    const engine::Vec2 direction = centerOf(part) - centerOf(*mContentPane()->m_itempan);
    return std::atan2(direction.y, direction.x) * fullTurn / 2 / std::numbers::pi_v<float>;
}

void LuckyWheelView::Spin(const UI_lotteryItem& prize) {
    PATCHABLE(LuckyWheelView::Spin, prize);
    Stop();
    const UI_LuckyWheelView& view = *mContentPane();
    // Ring and wheel turn in opposite directions by the same angle. So the ring meets the prize after half the angle
    // between them, and again after each half turn. Take the largest of these angles up to seven turns.
    constexpr float maxAngle = 7 * fullTurn;
    const float between = AngleOf(prize) - AngleOf(*view.m_arrow->m_arrowPos);
    // Example: prize at 90, ring mark at -30. Half of between is 60; 2520 - 60 = 2460 leaves 120
    // when divided by 180, so angle is 2400. The mark ends at -30 + 2400 = 2370 and the prize at
    // 90 - 2400 = -2310, which are both 210 without the full turns. Since between lies from -360
    // to 360, the dividend stays positive, and angle is above 2340 and at most 2520.
    const float angle = maxAngle - std::fmod(maxAngle - between / 2, fullTurn / 2);
    const float ring = view.m_arrow->rotation() + angle, wheel = view.m_itempan->rotation() - angle;
    view.m_arrowStart->setValue("arrow3", {ring});
    view.m_arrowStart->setValue("pan3", {wheel});
    // One more full turn each way keeps the ring on the prize, so SetRedueceAni() can play this
    // part or leave it out.
    view.m_arrowEnd->setValue("arrow2", {ring + fullTurn});
    view.m_arrowEnd->setValue("pan2", {wheel - fullTurn});
    MusicManager::inst().PlaySound(turningSound);
    view.m_arrowStart->play({this, &LuckyWheelView::SetRedueceAni});
}

// If there is only one prize, slows the wheel's arrow down before showing it. Shows several prizes immediately.
void LuckyWheelView::SetRedueceAni() {
    PATCHABLE(LuckyWheelView::SetRedueceAni);
    if (items.size() > 1) return Finish();
    mContentPane()->m_arrowEnd->play({this, &LuckyWheelView::Finish});
}

void LuckyWheelView::Finish() {
    PATCHABLE(LuckyWheelView::Finish);
    // The order matters: RefreshUI() returns early while items is filled, and starts the sway only
    // once m_IsPlayAni is false.
    const std::vector<OneDrawItem> prizes = std::exchange(items, {});
    m_IsPlayAni = false;
    RefreshUI(m_type);
    Reveal(prizes);
}

// ---- New prizes

void LuckyWheelView::GemRefresh() {
    PATCHABLE(LuckyWheelView::GemRefresh);
    if (!wheelData() || mustWaitForTurn() || m_IsPlayAni) return;
    if (gameDataPorx::inst()._data.gems < wheelData()->refreshCostGem) return SkipShopGems();
    // Set at once, because the request leaves half a second later. Until then no command is
    // pending, and this flag alone keeps a second tap from paying twice.
    m_IsPlayAni = true;
    Stop();
    const UI_LuckyWheelView& view = *mContentPane();
    UIVfxDatas::Place(view.m_refreshVfx, "ui_zhuanpan_2", {});
    view.m_arrowEnd->setValue("arrow2", {view.m_arrow->rotation() + fullTurn});
    view.m_arrowEnd->setValue("pan2", {view.m_itempan->rotation() - fullTurn});
    // The request leaves after 0.5 seconds and the turn starts after 1, so a reply within the half
    // second between them can be drawn before the wheel moves.
    constexpr double requestDelay = 0.5, turnDelay = 1;
    // The player has agreed to pay, so send the request even if they close the window meanwhile.
    engine::runAfter(requestDelay, [type = m_type] { ActivityProxy::inst().GetLotteryRefresh(type); });
    view.m_arrowEnd->play(
        [this] {
            mContentPane()->m_refreshVfx->setSceneObject(nullptr);
            // RefreshUI() doesn't start the sway during this animation, so it is started here.
            m_IsPlayAni = false;
            DefalulfAni();
        },
        1, turnDelay);
}

void LuckyWheelView::RefreshEvent() {
    PATCHABLE(LuckyWheelView::RefreshEvent);
    if (!wheelData() || mustWaitForTurn() || m_IsPlayAni) return;
    if (!mContentPane()->m_refreshCon.shows(Refresh::video)) return;
    // Chosen before the box opens, so the video belongs to the wheel showing then.
    // ActivitySys::AdEndRspd() turns the advert type back into the wheel type for the redraw.
    const EAdType video =
        m_type == ELotteryType::HighLevel ? EAdType::LotteryRefreshHigh : EAdType::LotteryRefreshCommon;
    AdBoxController::inst().ShowAdBox(
        gemsOrVideo, prizesForBoth, std::to_string(wheelData()->refreshCostGem),
        [self = engine::Ref<LuckyWheelView>(this)] {
            // GemRefresh() repeats the checks, as gems and pending requests may have changed while
            // the box was open.
            if (self) self->GemRefresh();
        },
        [video] { GameAdManager::inst().playAdReward(video, 0); });
}
