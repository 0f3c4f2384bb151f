/*
 * Draws the rune box and the window that asks for its price, from runeBoxData in BattleMainProxy
 * and the runes in the player data. The buttons don't change these data themselves: they send
 * requests through the proxy, and a change of the player data draws the box again. BattleMainSys
 * keeps in currType whether the price is for waking up or upgrading. runeBoxData may be empty, so
 * RefreshUI() checks it before LoadChest() and SetChestState(), which use it unchecked.
 */
#include "client/lobby/rune_box_views.h"

#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/chest_figure.h"
#include "client/shop/shop_sys.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"
#include "engine/scene/node.h"
#include "engine/toolkit/figure.h"

using BattleMainUI::UI_RuneBoxTipsUI;
using BattleMainUI::UI_RuneBoxUI;
using State = UI_RuneBoxUI::State;

REGISTER_WINDOW(RuneBoxView, Layer::Dialog);
REGISTER_WINDOW(RuneBoxTipsView, Layer::Dialog);

// Arrays of runes have this order everywhere: green, red, blue, yellow.
static std::array<int, 4> ownRunes() {
    const RuneData& runes = gameDataPorx::inst()._data.runeData;
    return {runes.spriteGreen, runes.spriteRed, runes.spriteBlue, runes.spriteYellow};
}
static std::array<int, 4> runeLimits() {
    const RuneData& runes = gameDataPorx::inst()._data.runeData;
    return {runes.spriteGreenLimit, runes.spriteRedLimit, runes.spriteBlueLimit, runes.spriteYellowLimit};
}
static std::array<int, 4> activationCost(const RuneBoxData& box) {
    return {box.activeNeedGreen, box.activeNeedRed, box.activeNeedBlue, box.activeNeedYellow};
}
static std::array<int, 4> upgradeCost(const RuneBoxData& box) {
    return {box.levelUpNeedGreen, box.levelUpNeedRed, box.levelUpNeedBlue, box.levelUpNeedYellow};
}
// Each colour must suffice by itself, and an exact amount is enough. Runes {50, 50, 50, 50} don't
// cover needs {50, 50, 50, 51}.
static bool isEnough(const std::array<int, 4>& runes, const std::array<int, 4>& needs) {
    for (size_t i = 0; i < needs.size(); ++i)
        if (runes[i] < needs[i]) return false;
    return true;
}

bool RuneBoxView::HasNews() {
    const auto& box = BattleMainProxy::inst().battleMainData.runeBoxData;
    if (!box || box->boxState == ERuneBoxState::Opened) return false;
    // Opening a box that is awake takes no check of runes. In the state that is left, the runes
    // must cover the price of waking it up.
    return box->boxState == ERuneBoxState::Awake || isEnough(ownRunes(), activationCost(*box));
}

// A template because the two layouts are separate classes that name their bars and texts alike.
// `full` is the limit of each colour or, with isPrice, what has to be paid.
template <class View>
static void showRunes(View& view, const std::array<int, 4>& full, bool isPrice) {
    ui::ProgressBar* const bars[] = {view.m_greenBar, view.m_redBar, view.m_blueBar, view.m_yellowBar};
    ui::TextField* const texts[] = {view.m_greenText, view.m_redText, view.m_blueText, view.m_yellowText};
    const std::array<int, 4> runes = ownRunes();
    for (size_t i = 0; i < runes.size(); ++i) {
        bars[i]->setMax(full[i]);
        bars[i]->setValue(runes[i]);
        // Only a price can be short of runes. With 800 runes for a price of 1200, the text is
        // 800/1,200 with the 800 in colour; below a mere limit it stays plain.
        const bool tooFew = isPrice && runes[i] < full[i];
        texts[i]->setText(
            engine::format(tooFew ? "[color=#ff8f80]{0:N0}[/color]/{1:N0}" : "{0:N0}/{1:N0}", runes[i], full[i]));
    }
}

void RuneBoxView::OnInit() {
    UI_RuneBoxUI& view = *mContentPane();
    CloseBy({view.m_closeBtn, view.m_closetipbg});
    view.m_ActiveBtn->onClick.set([] { BattleMainSys::inst().ShowRuneBoxTipeView(E_RuneBoxTipsType::Active); });
    view.m_upgradeBtn->onClick.set([] { BattleMainSys::inst().ShowRuneBoxTipeView(E_RuneBoxTipsType::Upgrade); });
    const auto open = [] { BattleMainProxy::inst().RuneBoxOpenRqst(); };
    view.m_openBtn->onClick.set(open);
    view.m_open2Btn->onClick.set(open);
    view.m_tipBtn->onClick.set([&view] { view.m_showPopTips.show(true); });
    view.m_popTipsMask->onClick.set([&view] { view.m_showPopTips.show(false); });
}

void RuneBoxView::AddListeners() {
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &RuneBoxView::UpdateTime);
    m_listening.to(gameDataPorx::inst().changed, this, &RuneBoxView::RefreshUI);
}

void RuneBoxView::OnShown() {
    // The request doesn't hold up the window: RefreshUI() draws what is known at once.
    BattleMainProxy::inst().RuneBoxDataRqst();
    RefreshUI();
}

void RuneBoxView::RefreshUI() {
    PATCHABLE(RuneBoxView::RefreshUI);
    UI_RuneBoxUI& view = *mContentPane();
    showRunes(view, runeLimits(), false);
    view.m_popTipsTxt->setVar("count", Helper::GetMoneyStr(runeLimits()[0]))->applyVars();
    UpdateTime();
    const auto& box = BattleMainProxy::inst().battleMainData.runeBoxData;
    // Runes and limits come from the player data and are drawn even while there is no box. All
    // that follows needs one.
    if (!box) return;
    const int left = box->levelUpCountLimit - box->levelUpCount;
    view.m_upgrade.show(left > 0);
    // The number of the box's state is used directly as the layout's state, so both enums must
    // keep the same order.
    view.m_state.show(static_cast<State>(box->boxState));
    // Must follow the line that sets m_state, which it reads back. In the off state, HasNews()
    // says whether the runes are enough to wake up the box.
    view.m_isActive.show(view.m_state.shows(State::off) && HasNews());
    view.m_upgradeTips->setVar("count", std::to_string(left))
        ->setVar("max", std::to_string(box->levelUpCountLimit))
        ->applyVars();
    LoadChest();
}

void RuneBoxView::UpdateTime() {
    PATCHABLE(RuneBoxView::UpdateTime);
    const auto& box = BattleMainProxy::inst().battleMainData.runeBoxData;
    if (box)
        mContentPane()->m_refreshTimeTxt->setVar("time", UIHepler::GetTimeStr(box->nextRefreshTime, 2))->applyVars();
}

void RuneBoxView::LoadChest() {
    PATCHABLE(RuneBoxView::LoadChest);
    const int chest = BattleMainProxy::inst().battleMainData.runeBoxData->chestId;
    // Places a model only when the chest is another one, as this runs at every refresh. The state
    // can change with the same chest, so SetChestState() runs each time.
    if (m_shownChest != chest) m_BoxObj = ChestFigure::Place(mContentPane()->m_chestModel, chest);
    m_shownChest = chest;
    SetChestState();
}

void RuneBoxView::SetChestState() {
    PATCHABLE(RuneBoxView::SetChestState);
    const RuneBoxData& box = *BattleMainProxy::inst().battleMainData.runeBoxData;
    const int chest = box.chestId;
    // Removes the handler from the last refresh, so that a click only works in the active state,
    // which sets it again below.
    mContentPane()->m_chestClick->onClick.clear();
    if (!m_BoxObj) return;
    const auto state = static_cast<State>(box.boxState);
    m_BoxObj->node()->getBehaviour<engine::Figure>()->setShader(state == State::off ? "DG/toon_gray" : "DG/toon");
    // Speed 0 holds the chest still unless it is active.
    m_BoxObj->setSpeed(state == State::active ? 1 : 0);
    constexpr int opening = 1;
    constexpr double lidIsUp = 0.6;
    // An opened box is held with its lid up. Otherwise idle starts only if it isn't playing yet,
    // or each refresh would restart it.
    if (state == State::opened)
        m_BoxObj->freezeAt(opening, lidIsUp);
    else if (!m_BoxObj->isPlaying("idle"))
        m_BoxObj->play("idle");  // closes the lid if this is a new box
    if (state != State::active) return;
    mContentPane()->m_chestClick->onClick.set([chest] { ShopSys::inst().ShowBoxInfoView(chest); });
}

void RuneBoxView::ChestLevelUpVfx(bool isBest) {
    PATCHABLE(RuneBoxView::ChestLevelUpVfx, isBest);
    UIVfxDatas::Place(mContentPane()->m_bestUpvfx, isBest ? "box_lvup_baoji" : "box_lvup", {});
}

// ---- Waking up and upgrading

void RuneBoxTipsView::OnInit() {
    CloseBy({mContentPane()->m_closeBtn, mContentPane()->m_closetipbg});
    mContentPane()->m_ActiveBtn->onClick.set({this, &RuneBoxTipsView::Pay});
}

void RuneBoxTipsView::RefreshUI() {
    PATCHABLE(RuneBoxTipsView::RefreshUI);
    const auto& box = BattleMainProxy::inst().battleMainData.runeBoxData;
    const bool isWakingUp = BattleMainSys::inst().currType == E_RuneBoxTipsType::Active;
    // Waking up needs a sleeping box; upgrading needs one that is awake and has upgrades left.
    // With 5 of 5 upgrades used, the window closes.
    const bool isPossible =
        box && (isWakingUp ? box->boxState == ERuneBoxState::Asleep
                           : box->boxState == ERuneBoxState::Awake && box->levelUpCount < box->levelUpCountLimit);
    if (!isPossible) return Hide();
    // Kept for Pay(), so that the player is asked for the same price that the window shows.
    m_needs = isWakingUp ? activationCost(*box) : upgradeCost(*box);
    UI_RuneBoxTipsUI& view = *mContentPane();
    view.m_state.show(isWakingUp ? UI_RuneBoxTipsUI::State::wake : UI_RuneBoxTipsUI::State::upgrade);
    view.m_tipsText->setVar("count", engine::format("{0:N0}", m_needs[0]))->applyVars();
    view.m_upgradeTips->setVar("count", std::to_string(box->levelUpCountLimit - box->levelUpCount))
        ->setVar("max", std::to_string(box->levelUpCountLimit))
        ->applyVars();
    showRunes(view, m_needs, true);
}

void RuneBoxTipsView::Pay() {
    PATCHABLE(RuneBoxTipsView::Pay);
    // The choice is copied now, because `pay` may run later from the message box, when currType
    // could be different.
    const auto pay = [isWakingUp = BattleMainSys::inst().currType == E_RuneBoxTipsType::Active] {
        if (isWakingUp)
            BattleMainProxy::inst().RuneBoxActiveRqst();
        else
            BattleMainProxy::inst().RuneBoxLevelUpRqst();
    };
    if (isEnough(ownRunes(), m_needs)) return pay();
    // Unpacks in the order of m_needs, green, red, blue, yellow, while the call below takes red,
    // yellow, blue, green. It gets the full price, not just the missing runes.
    const auto [green, red, blue, yellow] = m_needs;
    MsgBoxController::inst().ShowGemBuyRuneTips(red, yellow, blue, green, pay, [] {
        uiWindowManager::inst().HideWindow<RuneBoxTipsView>();
        uiWindowManager::inst().HideWindow<RuneBoxView>();
    });
}
