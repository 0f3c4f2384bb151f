/*
 * Presents received items, either one by one from an animated chest or together as a list. For a
 * chest, ShowItem() starts a clip, whose message triggers CHEST_OPEN. CardShow() then turns the
 * card, startMoveCallBack() waits or calls MoveToList(), and Landed() returns to ShowItem() until
 * no item is left. ShowAllItesm() can cut this loop short: it switches to the list page, which
 * ShowItem(), CardShow() and startMoveCallBack() check before they go on. m_next counts the items
 * taken from the chest, and currItemIndex the cards in the list. TakeHome() sends the cards off
 * and closes the window.
 */
#include "client/rewards/open_box_view.h"

#include <algorithm>

#include "client/activities/activity_proxy.h"
#include "client/activities/lucky_wheel_view.h"
#include "client/config/item_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/core/music_manager.h"
#include "client/guide/guide_sys.h"
#include "client/lobby/battle_main_view.h"
#include "client/lobby/main_view.h"
#include "client/rewards/chest_figure.h"
#include "client/rewards/open_box_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"
#include "engine/scene/node.h"
#include "engine/toolkit/figure.h"
#include "engine/toolkit/scroll_pane.h"

using engine::Vec2;
using ShopUI::UI_openBoxItem;
using ShopUI::UI_OpenBoxUI;
using Face = UI_openBoxItem::ShowInfo;
using Page = UI_OpenBoxUI::Opened;
using Glow = UI_OpenBoxUI::ShowVfx;

REGISTER_WINDOW(OpenBoxView, Layer::Top);

namespace {
// Receives a message from the chest's animation when the lid is open.
class ChestOpenEventListener : public engine::Behaviour {
  protected:
    void onMessage(std::string_view method, std::string_view text) override {
        if (method == "OnOpenChest") OnOpenChest();
    }

  private:
    // The event leads to CardShow(), so the card appears when the clip says that the lid is open,
    // however fast the clip plays.
    void OnOpenChest() {
        MusicManager::inst().PlaySound("ChestUnlock");
        EventCtrl::inst().TriggerEvent(GameEventType::CHEST_OPEN);
    }
};
}  // namespace

// A factor for the speed of animations. They still run to their end and call their callbacks, so
// the loop keeps its order: a flight of 0.2 seconds takes about 0.0003.
static constexpr double instantSpeed = 600;

// Returns 1 to 3 for heroes, and 0 for other items.
static int rarity(const OneItem& item) {
    const Itemconfig* row = ItemconfigManager::Instance().GetConfig(item.itemId);
    return row && row->type == E_ItemType::HERO ? row->quality : 0;
}

// Returns whether the item is a main prize that the lucky wheel has just given.
static bool isBigPrize(const OneItem& item) {
    // The prizes of the last draw count only while the wheel is showing. Otherwise an equal item
    // from a chest could pass for a main prize.
    if (!uiWindowManager::inst().IsAlreadyShowed<LuckyWheelView>()) return false;
    return std::ranges::any_of(ActivityProxy::inst().data.drawItems, [&](const OneDrawItem& prize) {
        return prize.bigPrize > 0 && prize.itemId == item.itemId && prize.count == item.count;
    });
}

void OpenBoxView::OnInit() {
    UI_OpenBoxUI& view = *mContentPane();
    view.m_okBtn->onClick.set({this, &OpenBoxView::TakeHome});
    view.m_skipBtn->onClick.set({this, &OpenBoxView::ShowAllItesm});
    view.m_mask->onClick.set({this, &OpenBoxView::Tapped});
    // The two hooks are points within the m_ShowItem transition: first the card is half turned,
    // later it is ready to leave for the list.
    view.m_ShowItem->setHook("rotateHalf", {this, &OpenBoxView::rotateHalfCallBack});
    view.m_ShowItem->setHook("StartMove", {this, &OpenBoxView::startMoveCallBack});
}

void OpenBoxView::AddListeners() {
    m_listening.to(GameEventType::CHEST_OPEN, this, &OpenBoxView::CardShow);
    m_listening.to(GameEventType::EVENT_CLICK_ESCAPE, this, &OpenBoxView::Back);
}

void OpenBoxView::OnShown() {
    const std::optional<OpenBoxModel>& request = OpenBoxProxy::inst().data;
    // The view works on its own copy, so m_next and currItemIndex stay valid if SetItems()
    // replaces the request meanwhile.
    itemList = request ? request->itemList : std::vector<OneItem>();
    mContentPane()->m_icon->setVisible(false);
    if (request && request->type == E_ItemShowType::OpenChest)
        ShowOpenChest();
    else
        ShowAllItems();
}

// ---- The chest

void OpenBoxView::ShowOpenChest() {
    PATCHABLE(OpenBoxView::ShowOpenChest);
    mContentPane()->m_ItemCountText->setText(std::to_string(itemList.size()));
    // Reading the request without a check relies on OnShown(), which comes here only if there is
    // one.
    LoadBoxModel(OpenBoxProxy::inst().data->chestId);
    mContentPane()->m_shine->play({}, -1);
    MusicManager::inst().PlaySound("ChestUnlock");
}

void OpenBoxView::LoadBoxModel(int chestId) {
    PATCHABLE(OpenBoxView::LoadBoxModel, chestId);
    m_chest = ChestFigure::Place(mContentPane()->m_boxModel, chestId);
    engine::Node* chest = m_chest->node();
    chest->addBehaviour<ChestOpenEventListener>();
    // Place() has fitted the chest to its graph. Remember that scale before setting it to 0, as it
    // is the size to which the chest grows. The first item comes when the growth has ended.
    const engine::Vec3 size = chest->localScale();
    chest->setLocalScale({0, 0, 1});
    engine::Tween::scaleTo(chest, size, 0.35)->ease(engine::Ease::OutBack)->onComplete({this, &OpenBoxView::ShowItem});
}

// Takes the next item from the chest. It runs once after the chest has grown, and then after each
// card that has landed. With no item left, or an empty list from the start, it goes to the list
// page.
void OpenBoxView::ShowItem() {
    PATCHABLE(OpenBoxView::ShowItem);
    if (mContentPane()->m_opened.shows(Page::list)) return;
    m_waits = m_goesOn = false;
    if (m_next >= itemList.size()) return ShowDisplayReward();
    // m_next moves on at once, so it is also the number of items taken. With 3 items, the counter
    // shows 2 while the first card is presented.
    currentItem = itemList[m_next++];
    mContentPane()->m_ItemCountText->setText(std::to_string(itemList.size() - m_next));
    mContentPane()->m_ShowItemCtr.show(false);
    SetItemType(currentItem);
    OpenChestModelAni(currentItem);
}

// Shows the name, number and frame of an item. Its picture appears when the card has turned.
static void fillCard(UI_openBoxItem& card, const OneItem& item) {
    const Itemconfig* row = ItemconfigManager::Instance().GetConfig(item.itemId);
    const int quality = rarity(item);
    card.m_isHero.show(quality <= 0);
    // Qualities start at 1 and pages at 0, so a hero of quality 3 uses page 2.
    if (quality > 0) card.m_Quality->setSelectedIndex(quality - 1);
    card.m_name->setText(row ? UIHepler::GetString(row->name) : "");
    const std::string count = engine::format("{0:N0}", item.count);
    card.m_AddHeroNumText->setVar("num", count)->applyVars();
    card.m_AddNumText->setVar("num", count)->applyVars();
    card.m_isNew.show(OpenBoxProxy::inst().newItems.contains(item.itemId));
}

void OpenBoxView::SetItemType(const OneItem& item) {
    PATCHABLE(OpenBoxView::SetItemType, item);
    UI_openBoxItem& card = *mContentPane()->m_icon;
    fillCard(card, item);
    card.m_ShowInfo.show(Face::back);
    // rarity() is 0 to 3, so the page is 1 to 4, and each rarity has a glow of its own.
    mContentPane()->m_ShowVfx.show(static_cast<Glow>(rarity(item) + 1));
}

void OpenBoxView::OpenChestModelAni(const OneItem& item) {
    PATCHABLE(OpenBoxView::OpenChestModelAni, item);
    if (!m_chest) return;
    static const char* const clips[] = {"general", "general", "rare", "legend"};
    // ShowItem() has already advanced m_next, so it equals the size when this item is the last
    // one.
    const bool isLast = m_next == itemList.size();
    m_chest->setSpeed(currAnimSpeed);
    // The last card plays "open" unless it is rare: a last hero of quality 1 gets "open", but one
    // of quality 2 still gets "rare".
    m_chest->play(isLast && rarity(item) < 2 ? "open" : clips[rarity(item)]);
}

void OpenBoxView::CardShow() {
    PATCHABLE(OpenBoxView::CardShow);
    UI_OpenBoxUI& view = *mContentPane();
    // The chest's message can arrive after the player has skipped to the list. The card must not
    // appear over it then.
    if (view.m_opened.shows(Page::list)) return;
    view.m_icon->setVisible(true);
    view.m_ShowItemCtr.show(true);
    view.m_showVfxCtr.show(true);
    view.m_ShowItem->play();
    // A tap while the lid was still opening has raised the speed already, and the card's
    // transition has to follow it.
    view.m_ShowItem->setTimeScale(currAnimSpeed);
    PlayRewardSound();
}

void OpenBoxView::rotateHalfCallBack() {
    PATCHABLE(OpenBoxView::rotateHalfCallBack);
    UI_OpenBoxUI& view = *mContentPane();
    // The picture is set only now, when the card is seen edge-on, so that its back doesn't give
    // the item away.
    view.m_icon->m_icon->setUrl(UIHepler::GetItemBigIcon(currentItem.itemId));
    view.m_icon->m_ShowInfo.show(Face::face);
    static const char* const effects[] = {"GUI_FX_Card_Common_Open", "GUI_FX_Card_Rare_Open", "GUI_FX_Card_Epic_Open",
                                          "GUI_FX_Card_Legend_Open"};
    ui::Graph* const holders[] = {view.m_assetVfx, view.m_blueCardVfx, view.m_RareVfx, view.m_LegendVfx};
    const int glow = rarity(currentItem);
    // On the list page ClearGlow() has already emptied the holders, and an effect placed now would
    // stay there.
    if (!view.m_opened.shows(Page::list)) UIVfxDatas::Place(holders[glow], effects[glow], {});
}

// The card stays until the player taps, or moves on if they already have.
void OpenBoxView::startMoveCallBack() {
    PATCHABLE(OpenBoxView::startMoveCallBack);
    if (mContentPane()->m_opened.shows(Page::list)) return;
    // A tap before this moment set m_goesOn, and the card leaves without waiting. A legendary card
    // leaves it false, so the speed must return to 1 here, or the card would later fly at the
    // instant speed.
    m_waits = !m_goesOn;
    if (m_waits)
        SetCurrAnimSpeed(1);
    else
        MoveToList();
}

// Adds the item to the list as an invisible card, and lets the large card fly to its place.
// Landed() then swaps the two.
void OpenBoxView::MoveToList() {
    PATCHABLE(OpenBoxView::MoveToList);
    UI_OpenBoxUI& view = *mContentPane();
    m_waits = false;
    view.m_showVfxCtr.show(false);
    ClearGlow();
    MusicManager::inst().PlaySound("GetCards");
    UI_openBoxItem* place = AddItem(currentItem);
    place->setAlpha(0);
    // AddItem() has laid out and scrolled the list, so the new card's position is final. It is
    // converted because the large card moves in the coordinates of the view.
    const Vec2 goal = place->localToWidget(&view, {place->width() / 2, place->height() / 2});
    // The cards in the list are drawn at the list's scale, so the large card has to shrink to the
    // same scale to match.
    const float scale = view.m_ItemList->scaleX();
    moveTween = view.m_icon->moveTo(goal.x, goal.y, 0.2)->timeScale(currAnimSpeed);
    shrinkTween = view.m_icon->scaleTo(scale, scale, 0.2)->timeScale(currAnimSpeed);
    // Both tweens last equally long, so the end of one stands for both.
    shrinkTween->onComplete({this, &OpenBoxView::Landed});
}

void OpenBoxView::Landed() {
    PATCHABLE(OpenBoxView::Landed);
    UI_OpenBoxUI& view = *mContentPane();
    if (view.m_ItemList->numChildren() > 0) view.m_ItemList->children().back()->setAlpha(1);
    view.m_icon->setVisible(false);
    // Reset the speed before ShowItem(), which starts the next clip with it. So a tap hurries one
    // card only.
    SetCurrAnimSpeed(1);
    ShowItem();
}

void OpenBoxView::ClearGlow() {
    PATCHABLE(OpenBoxView::ClearGlow);
    UI_OpenBoxUI& view = *mContentPane();
    view.m_ShowVfx.show(Glow::none);
    for (ui::Graph* holder : {view.m_assetVfx, view.m_blueCardVfx, view.m_RareVfx, view.m_LegendVfx})
        holder->setSceneObject(nullptr);
}

// Continues with the next card. If the current one is still moving, ends its animation immediately. A legendary card
// then waits for another tap.
void OpenBoxView::Tapped() {
    PATCHABLE(OpenBoxView::Tapped);
    constexpr int legend = 3;
    if (m_waits) return MoveToList();
    // While the chest is still growing there is no card to hurry, and once m_goesOn is set a
    // further tap changes nothing.
    if (m_next == 0 || m_goesOn) return;
    m_goesOn = rarity(currentItem) < legend;
    SetCurrAnimSpeed(instantSpeed);
}

// The back key does the same as the visible button.
void OpenBoxView::Back() {
    PATCHABLE(OpenBoxView::Back);
    if (mContentPane()->m_opened.shows(Page::list))
        TakeHome();
    else
        ShowAllItesm();
}

// Changes the speed of all that is running, and keeps it for clips and tweens that start later.
// The tweens are null until the first card flies, and the chest is null if the items are only
// listed.
void OpenBoxView::SetCurrAnimSpeed(double speed) {
    PATCHABLE(OpenBoxView::SetCurrAnimSpeed, speed);
    currAnimSpeed = speed;
    if (moveTween) moveTween->timeScale(speed);
    if (shrinkTween) shrinkTween->timeScale(speed);
    mContentPane()->m_ShowItem->setTimeScale(speed);
    if (m_chest) m_chest->setSpeed(speed);
}

void OpenBoxView::PlayRewardSound() {
    PATCHABLE(OpenBoxView::PlayRewardSound);
    static const char* const ofHeroes[] = {"", "cards", "RareCard", "LegendaryCard"};
    constexpr int gold = 2, gems = 3;
    const Itemconfig* row = ItemconfigManager::Instance().GetConfig(currentItem.itemId);
    // Heroes end here with the sound of their quality. Quality 0 goes on to the checks below, so
    // the empty first entry is never played.
    if (const int quality = rarity(currentItem)) return MusicManager::inst().PlaySound(ofHeroes[quality]);
    if (row && row->type == E_ItemType::HEAD_PORTRAIT) MusicManager::inst().PlaySound("cards");
    if (currentItem.itemId == gold) MusicManager::inst().PlaySound("Coin2");
    if (currentItem.itemId == gems) MusicManager::inst().PlaySound("Gems2");
}

// ---- The list

void OpenBoxView::ShowAllItems() {
    PATCHABLE(OpenBoxView::ShowAllItems);
    ShowAllItesm();
}

void OpenBoxView::ShowDisplayReward() {
    PATCHABLE(OpenBoxView::ShowDisplayReward);
    ClearGlow();
    mContentPane()->m_opened.show(Page::list);
    mContentPane()->m_ShowItemCtr.show(false);
}

void OpenBoxView::ShowAllItesm() {
    PATCHABLE(OpenBoxView::ShowAllItesm);
    MusicManager::inst().PlaySound("ShopFresh");
    UI_OpenBoxUI& view = *mContentPane();
    // Switch the page first, so that a late callback from the chest or the card finds the list and
    // returns.
    ShowDisplayReward();
    // The moving card is in the list already, or is added with the others.
    view.m_ShowItem->stop();
    if (moveTween) moveTween->kill();
    // If this tween ran to its end, Landed() would run and handle a card that is no longer
    // presented.
    if (shrinkTween) shrinkTween->kill();
    view.m_icon->setVisible(false);
    view.m_showVfxCtr.show(false);
    // A card whose flight was cut off is still invisible from MoveToList(), and Landed() won't
    // reveal it any more.
    for (ui::Widget* card : view.m_ItemList->children()) card->setAlpha(1);
    idis = engine::startRoutine(this, ShowItems());
}

engine::Routine OpenBoxView::ShowItems() {
    PATCHABLE_ROUTINE(OpenBoxView::ShowItems);
    constexpr double betweenTwo = 0.1;
    // Continues after the cards that are in the list already. With 5 items and the second one
    // still facing the player, currItemIndex is 1 and 4 cards follow. If the second is flying, it
    // is 2 and 3 follow.
    while (currItemIndex < itemList.size()) {
        // Take the id first, because AddItem() advances currItemIndex to the next item.
        const int itemId = itemList[currItemIndex].itemId;
        UI_openBoxItem* card = AddItem(itemList[currItemIndex]);
        card->m_MoveUp->play();
        co_await engine::Seconds(betweenTwo);
        // The server sends the list first, and then which of its items are new.
        card->m_isNew.show(OpenBoxProxy::inst().newItems.contains(itemId));
    }
    // Scroll a long list back to its start.
    constexpr double pause = 0.5;
    co_await engine::Seconds(pause);
    mContentPane()->m_ItemList->scrollPane()->scrollTop(true);
}

UI_openBoxItem* OpenBoxView::AddItem(const OneItem& item) {
    PATCHABLE(OpenBoxView::AddItem, item);
    auto* card = static_cast<UI_openBoxItem*>(mContentPane()->m_ItemList->addItemFromPool());
    fillCard(*card, item);
    // The card comes from a pool and may have been faded out by TakeHome(), so make it visible
    // again.
    card->setAlpha(1);
    card->m_icon->setUrl(UIHepler::GetItemBigIcon(item.itemId));
    card->m_ShowInfo.show(Face::face);
    UIVfxDatas::ShowShine(card->m_vfx, rarity(item));
    if (isBigPrize(item)) {
        constexpr float cardScale = 12;
        UIVfxDatas::Place(card->m_xingVfx, "ui_dajiang_glow", {}, cardScale);
        UIVfxDatas::Place(card->m_dajiangVfx, "ui_dajiang_flash", {}, cardScale);
    }
    // Without this the new card might not have its place yet, which both the scrolling and
    // MoveToList() need.
    mContentPane()->m_ItemList->ensureBounds();
    // The index of the new card is the count before it, so the count goes up only after its use.
    mContentPane()->m_ItemList->scrollToView(static_cast<int>(currItemIndex++));
    return card;
}

// ---- The items fly to where they are kept

// Returns the widget to which a received item flies, or null if this widget isn't visible.
ui::Widget* OpenBoxView::HomeOf(int itemId) {
    PATCHABLE(OpenBoxView::HomeOf, itemId);
    constexpr int gold = 2, gems = 3, firstRune = 4, lastRune = 7;
    MainView* frame = uiWindowManager::inst().Showing<MainView>();
    BattleMainView* page = uiWindowManager::inst().Showing<BattleMainView>();
    if (!frame) return nullptr;
    if (itemId == gold) return frame->mContentPane()->m_n101;
    if (itemId == gems) return frame->mContentPane()->m_n102;
    // These items and the avatars belong to the lobby page, which can be absent while the main
    // window is showing. Gold and gems need only the main window.
    if (itemId >= firstRune && itemId <= lastRune) return page ? page->mContentPane()->m_ExpeditionBtn : nullptr;
    const Itemconfig* row = ItemconfigManager::Instance().GetConfig(itemId);
    if (row && row->type == E_ItemType::HEAD_PORTRAIT) return page ? page->mContentPane()->m_avatarBtn : nullptr;
    return row && row->type == E_ItemType::HERO ? frame->GetBottomButton(1) : nullptr;
}

void OpenBoxView::TakeHome() {
    PATCHABLE(OpenBoxView::TakeHome);
    // The first call starts the flight. A second one, from a tap or the back key, closes the
    // window without waiting for it.
    if (std::exchange(m_leaves, true)) return ShopSys::inst().HideOpenBoxView();
    if (MainView* frame = uiWindowManager::inst().Showing<MainView>()) frame->RefreshUI();
    UI_OpenBoxUI& view = *mContentPane();
    // No further cards may join the list while its cards are leaving.
    idis.stop();
    view.m_leave->play();
    constexpr double flight = 0.4, betweenTwo = 0.03;
    double delay = 0;
    // This must be a copy, because addChild() below takes cards out of the list during the loop.
    const std::vector<ui::Widget*> cards = view.m_ItemList->children();
    // Card i shows item i, as both follow the same order. There are fewer cards than items if the
    // player leaves before all are listed.
    for (size_t i = 0; i < std::min(cards.size(), itemList.size()); ++i) {
        ui::Widget* card = cards[i];
        ui::Widget* home = HomeOf(itemList[i].itemId);
        card->scaleTo(0.15f, 0.15f, flight)->delay(delay);
        card->fadeTo(0, flight)->delay(delay + flight / 2);
        // A card without a visible home shrinks and fades where it is, and doesn't delay the next
        // one.
        if (!home) continue;
        // Read the position before the card changes its parent, since it is relative to the list
        // until then.
        const Vec2 from = card->localToWidget(&view, {}), half{card->width() / 2, card->height() / 2};
        // Positions refer to the upper left corner, so half the card is subtracted to make the
        // centres meet. For a home centred at (300, 400) and a card of 100 by 140, the goal is
        // (250, 330).
        const Vec2 goal = home->localToWidget(&view, {home->width() / 2, home->height() / 2}) - half;
        view.addChild(card);
        card->setPosition(from.x, from.y);
        engine::Tween::run(card, flight,
                           [card, from, goal](float way) {
                               const Vec2 at = from + (goal - from) * way;
                               card->setPosition(at.x, at.y);
                           })
            ->delay(delay)
            ->ease(engine::Ease::QuadIn);
        delay += betweenTwo;
    }
    // With 3 flying cards, the last starts after 0.06 seconds and arrives at 0.46, and the window
    // closes at 0.49.
    engine::runAfter(this, flight + delay, [] { ShopSys::inst().HideOpenBoxView(); });
}

void OpenBoxView::OnHide() {
    // If a fight has hidden all windows, show the remaining items after it.
    if (uiWindowManager::inst().isHideAllWindow && currItemIndex < itemList.size())
        OpenBoxProxy::inst().later.push_front(*OpenBoxProxy::inst().data);
    // Chests that still wait need their marks for new items. Check this after the step above, so
    // that a request that was just put back keeps its marks too.
    if (OpenBoxProxy::inst().later.empty() && OpenBoxProxy::inst().ofRanks.empty())
        OpenBoxProxy::inst().newItems.clear();
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_OPENCHESTVIEW_HIDE);
    if (BattleMainView* page = uiWindowManager::inst().Showing<BattleMainView>()) {
        page->RefreshPiggy(true);
        GuideSys::inst().OfferStep();
    }
}
