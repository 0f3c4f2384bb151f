/*
 * Draws the two windows of the gold mine from data that lives elsewhere: the mine itself in
 * GuildProxy's baseData, gold and runes in gameDataPorx, and the price in the GoldCarconfig table.
 * Apart from a saved button title the windows keep no state of their own, so opening them or a
 * change of the data leads to a full redraw. The level-up button of GuildGoldView opens
 * GuildGoldLevelUpView, whose confirm button checks the runes first and the gold second. Both
 * windows leave the last step to levelUpMine(), which sends LevelUpGoldEvent() or first offers to
 * buy gold.
 */
#include "client/guild/guild_gold_view.h"

#include <algorithm>
#include <functional>

#include "client/account/game_ad_manager.h"
#include "client/config/rank_config.h"
#include "client/config/text_id.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/core/music_manager.h"
#include "client/guide/guide_sys.h"
#include "client/guild/guild_proxy.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/player/game_data_porx.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/reward_detail_controller.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/account.h"
#include "common/messages/shop.h"
#include "engine/base/format.h"

REGISTER_WINDOW(GuildGoldView, Layer::Result);
REGISTER_WINDOW(GuildGoldLevelUpView, Layer::Level);

static const TextId topLevel = 60009;

// Returns what the next level of the mine costs. Everything is 0 if the table has no row for it.
static GoldCarconfig nextLevelCost() {
    constexpr int firstRow = 1000;
    // Rows are keyed by 1000 plus the current level, so a mine at level 4 reads its price for
    // level 5 from row 1004.
    const GoldCarconfig* row = GoldCarconfigManager::Instance().GetConfig(firstRow + GuildProxy::inst().baseData.level);
    return row ? *row : GoldCarconfig();
}

static std::string runeCountText(int count, int needed) {
    return engine::format(count < needed ? "[color=#c4442b]{0}[/color]" : "{0}", count);
}

// Shows the player's runes of each colour and how many the next level needs. Both windows of the mine have these
// widgets.
template <class View, class SetCount>
static void showRunesForLevel(const View& view, int needed, SetCount setCount) {
    const RuneData& own = gameDataPorx::inst()._data.runeData;
    const struct {
        ui::ProgressBar* bar;
        ui::TextField* text;
        int count;
    } runes[] = {{view.m_yellowBar, view.m_yellowText, own.spriteYellow},
                 {view.m_redBar, view.m_redText, own.spriteRed},
                 {view.m_greenBar, view.m_greenText, own.spriteGreen},
                 {view.m_blueBar, view.m_blueText, own.spriteBlue}};
    for (const auto& [bar, text, count] : runes) {
        // The needed amount is 0 if the table has no row for the next level. The maximum is then
        // 1, so that the bar still has a range.
        bar->setMax(std::max(needed, 1));
        bar->setValue(count);
        // The caller passes its own SetRuneCount(), since one window shows just the count and the
        // other adds the needed amount. The returned bool is not used here.
        setCount(text, needed, count);
    }
}

// Levels up the mine. Players with too little gold can buy the missing amount with gems first.
static void levelUpMine(int gold) {
    // Captures nothing, so the dialog can still run it after the window that asked has closed.
    const auto levelUp = [] { GuildProxy::inst().LevelUpGoldEvent(0); };
    if (gameDataPorx::inst()._data.coin >= gold) return levelUp();
    // Passes the full price rather than the shortfall: with 300 of 500 gold, the dialog gets 500.
    MsgBoxController::inst().ShowGemBuyCoinTips(EGemBuyCoin::BaseGoldLevelUp, gold, levelUp);
}

// ---- The mine

void GuildGoldView::OnInit() {
    Guild::UI_Guild_GoldUI& view = *mContentPane();
    // Saved before the first redraw, because SetUpgradData() replaces the title at the top level
    // and needs the old one to put back.
    m_levelUpTitle = view.m_goldlevel_btn->title();
    CloseBy({view.m_retipbg, view.m_close});
    view.m_getRewardBtn->onClick.set([] { GuildProxy::inst().GetGoldEvent(); });
    view.m_getAdRewardBtn->onClick.set([] { GameAdManager::inst().playAdReward(EAdType::GoldCar, 0); });
    view.m_yetnum->onClick.set([this] {
        RewardDetailController::inst().ShowRewardDetail(2, 0, GuildProxy::inst().baseData.outputDetail,
                                                        mContentPane()->m_yetnum);
    });
    view.m_goldlevel_btn->onClick.set([this] {
        // SetUpgradData() greys the button at the top level, and this test is what stops the
        // level-up window from opening then.
        if (!mContentPane()->m_goldlevel_btn->greyed()) uiWindowManager::inst().ShowWindow<GuildGoldLevelUpView>();
    });
}

void GuildGoldView::AddListeners() {
    m_listening.to(gameDataPorx::inst().changed, this, &GuildGoldView::RefreshUI);
}

void GuildGoldView::OnShown() {
    GuildProxy::inst().BaseEvent();
    BattleMainProxy::inst().RuneBoxDataRqst();
    SetGoldCarData();
}

void GuildGoldView::OnHide() {
    GuideSys::inst().OfferStep();
}

void GuildGoldView::RefreshUI() {
    PATCHABLE(GuildGoldView::RefreshUI);
    SetGoldCarData();
}

void GuildGoldView::SetGoldCarData() {
    PATCHABLE(GuildGoldView::SetGoldCarData);
    Guild::UI_Guild_GoldUI& view = *mContentPane();
    const BaseGold& mine = GuildProxy::inst().baseData;
    // The mine is at its top once the next level would bring no more: 1200 now and 1200 or 0 next
    // both count.
    const bool isTop = mine.output >= mine.outputNext;
    view.m_level->setVar("number", std::to_string(mine.level))->applyVars();
    view.m_yetnum->setVar("number", engine::format("{0:N0}", mine.output))->applyVars();
    view.m_nownum->setVar("number", isTop ? "" : engine::format("{0:N0}", mine.outputNext))->applyVars();
    view.m_goldBar->setMax(std::max(mine.outputLimit, 1));
    view.m_goldBar->setValue(mine.currentGold);
    SetUpgradData();
    ShowAdvert();
}

void GuildGoldView::SetUpgradData() {
    PATCHABLE(GuildGoldView::SetUpgradData);
    Guild::UI_Guild_GoldUI& view = *mContentPane();
    const BaseGold& mine = GuildProxy::inst().baseData;
    const GoldCarconfig cost = nextLevelCost();
    const gameData& player = gameDataPorx::inst()._data;
    // Must stay the same test as in SetGoldCarData(), or the output text and the button would
    // disagree about the top level.
    const bool isTop = mine.output >= mine.outputNext;
    view.m_isTop.show(isTop);
    view.m_runesTitle->setVar("needed", Helper::GetMoneyStr(cost.cost_stone))->applyVars();
    view.m_goldlevel_btn->setGreyed(isTop);
    view.m_goldlevel_btn->setTitle(isTop ? std::string(topLevel) : m_levelUpTitle);
    view.m_goldlevel_btn->m_goldnum->setText(Helper::GetMoneyStr(cost.cost_gold));
    view.m_goldlevel_btn->m_goldenoughCon.show(player.coin <= cost.cost_gold);
    showRunesForLevel(view, cost.cost_stone, std::bind_front(&GuildGoldView::SetRuneCount, this));
}

bool GuildGoldView::SetRuneCount(ui::TextField* text, int needCount, int count) {
    PATCHABLE(GuildGoldView::SetRuneCount, text, needCount, count);
    text->setText(runeCountText(count, needCount));
    return count >= needCount;
}

// If the mine is empty, the player can watch an advert to get gold.
void GuildGoldView::ShowAdvert() {
    PATCHABLE(GuildGoldView::ShowAdvert);
    const BaseGold& mine = GuildProxy::inst().baseData;
    // With a limit of 0 the mine can't hold gold, so 0 of 0 doesn't count as empty. 0 of 100 does,
    // and brings the advert if adGoldCarCount is at least 1.
    const bool isEmpty = mine.currentGold == 0 && mine.outputLimit > 0;
    mContentPane()->m_ShowAdBtn.show(isEmpty && gameDataPorx::inst()._data.adGoldCarCount >= 1);
}

void GuildGoldView::LevelUp() {
    PATCHABLE(GuildGoldView::LevelUp);
    UIVfxDatas::Place(mContentPane()->m_vfx, "ui_jinkuang_lvup", {});
    MusicManager::inst().PlaySound("GoldmineLevelUp");
}

void GuildGoldView::OnClickLevelUp(int gold) {
    PATCHABLE(GuildGoldView::OnClickLevelUp, gold);
    levelUpMine(gold);
}

// ---- Level-up

void GuildGoldLevelUpView::OnInit() {
    Guild::UI_Guild_GoldLevelUpUI& view = *mContentPane();
    CloseBy({view.m_closeBtn, view.m_closetipbg});
    view.m_ActiveBtn->onClick.set({this, &GuildGoldLevelUpView::OnActiveClick});
    // The place in this list is the page of the bar's m_color, from yellow as 0 to blue as 3, so
    // the order must match the layout's pages.
    for (int colour = 0; auto* bar : {view.m_yellowBar, view.m_redBar, view.m_greenBar, view.m_blueBar})
        bar->m_color->setSelectedIndex(colour++);
}

void GuildGoldLevelUpView::AddListeners() {
    m_listening.to(gameDataPorx::inst().changed, this, &GuildGoldLevelUpView::SetUpgradData);
    // Raised for all new data of the mine, such as its next level.
    m_listening.to(GameEventType::EVENT_MYSTERYGETREWARD, this, &GuildGoldLevelUpView::SetUpgradData);
}

void GuildGoldLevelUpView::OnShown() {
    SetUpgradData();
}

void GuildGoldLevelUpView::SetUpgradData() {
    PATCHABLE(GuildGoldLevelUpView::SetUpgradData);
    Guild::UI_Guild_GoldLevelUpUI& view = *mContentPane();
    const GoldCarconfig cost = nextLevelCost();
    view.m_goldTxt->setText(Helper::GetMoneyStr(cost.cost_gold));
    view.m_fstxt->setText(Helper::GetMoneyStr(cost.cost_stone));
    showRunesForLevel(view, cost.cost_stone, std::bind_front(&GuildGoldLevelUpView::SetRuneCount, this));
}

bool GuildGoldLevelUpView::SetRuneCount(ui::TextField* text, int needCount, int count) {
    PATCHABLE(GuildGoldLevelUpView::SetRuneCount, text, needCount, count);
    // The colour ends before the slash, so with 3 of 5 runes only the 3 is red.
    text->setText(runeCountText(count, needCount) + "/" + Helper::GetMoneyStr(needCount));
    return count >= needCount;
}

// Missing runes are bought first. After that, OnClickLevelUp() offers missing gold.
void GuildGoldLevelUpView::OnActiveClick() {
    PATCHABLE(GuildGoldLevelUpView::OnActiveClick);
    const GoldCarconfig cost = nextLevelCost();
    const RuneData& own = gameDataPorx::inst()._data.runeData;
    const int needed = cost.cost_stone, gold = cost.cost_gold;
    // One amount applies to all four colours, so the scarcest decides: with 10 needed, counts of
    // 20, 20, 20 and 9 lead to the dialog.
    if (std::min({own.spriteYellow, own.spriteRed, own.spriteGreen, own.spriteBlue}) >= needed)
        return OnClickLevelUp(gold);
    // The dialog can answer after this window is gone, so the callbacks keep a Ref and test it
    // instead of using a bare this.
    const engine::Ref<GuildGoldLevelUpView> self(this);
    const auto continueWithGold = [self, gold] {
        if (self) self->OnClickLevelUp(gold);
    };
    const auto close = [self] {
        if (self) self->Hide();
    };
    // Passes the needed amount for each colour, not what is missing. The price in continueWithGold
    // is the one from the time of the tap.
    MsgBoxController::inst().ShowGemBuyRuneTips(needed, needed, needed, needed, continueWithGold, close);
}

// Reached directly when the runes suffice, otherwise through the rune dialog's callback. The gold
// is checked only now, so the check sees what the player has at this moment.
void GuildGoldLevelUpView::OnClickLevelUp(int gold) {
    PATCHABLE(GuildGoldLevelUpView::OnClickLevelUp, gold);
    levelUpMine(gold);
}
