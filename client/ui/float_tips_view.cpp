/*
 * Shows tips in two ways that share Play() and Place(). ShowTips() opens the window if necessary
 * and reuses one tip, tipItem, so a new text replaces the old one. Texts in tipsQueue go another
 * way: a routine that starts when the window is shown takes out one every half second and plays it
 * in an item of its own, so several can be on screen together. Vanish() ends both ways: it hides
 * tipItem, but puts a queue item into FloatingShowItemList for the next text.
 */
#include "client/ui/float_tips_view.h"

#include <algorithm>

#include "client/config/text_id.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "engine/toolkit/root.h"
#include "engine/toolkit/text_field.h"

REGISTER_WINDOW(FloatTipsView, Layer::Tips);

void FloatTipsController::ShowTips(const std::string& text) {
    ShowView();
    if (FloatTipsView* view = uiWindowManager::inst().GetWindow<FloatTipsView>()) view->ShowFloatingItem(text);
}

void FloatTipsController::ShowRefusal(const std::string& message) {
    static const TextId notPossible = 11022;
    ShowTips(message.empty() ? std::string(notPossible) : message);
}

void FloatTipsController::ShowView() {
    if (!uiWindowManager::inst().IsAlreadyShowed<FloatTipsView>()) uiWindowManager::inst().ShowWindow<FloatTipsView>();
}

// Asks only for a window that is showing, so clearing the tips doesn't open it.
void FloatTipsController::ClearTipsItem() {
    if (FloatTipsView* view = uiWindowManager::inst().Showing<FloatTipsView>()) view->ClearTipsItem();
}

bool FloatTipsController::IsTipShowing() const {
    const FloatTipsView* view = uiWindowManager::inst().Showing<FloatTipsView>();
    return view && view->IsTipShowing();
}

void FloatTipsView::OnInit() {
    setTouchable(false);
    tipItem = Item::CreateInstance();
    if (!tipItem) return;
    tipItem->name = "tip";
    tipItem->setVisible(false);
    mContentPane()->addChild(tipItem);
}

// A window of the box layer that is hidden doesn't count.
static bool isMessageBoxOpen() {
    return std::ranges::any_of(ui::Root::inst().children(), [](const ui::Widget* window) {
        return window->sortingOrder() == static_cast<int>(Layer::Box) && window->visible();
    });
}

// Places a tip in the middle of the screen or over the free widget, and at the top while a message box is open.
void FloatTipsView::Place(Item& item) {
    PATCHABLE(FloatTipsView::Place, item);
    constexpr float topPosition = 110;
    // Centres the tip both ways first. The cases below keep this x and change only y.
    item.center();
    const auto& freePlace = FloatTipsController::inst().FreePlace;
    const ui::Widget* freeWidget = freePlace ? freePlace() : nullptr;
    // An open message box goes before the free widget.
    if (isMessageBoxOpen()) return item.setPosition(item.x(), topPosition);
    if (!freeWidget) return;
    const engine::Rect freeArea =
        freeWidget->localToRoot(engine::Rect{0, 0, freeWidget->width(), freeWidget->height()});
    // Centres the tip in the height of the area: with y 200, height 100 and a tip 40 high, y
    // becomes 230. Callers run Play() first, so the new text is set before the height is read.
    item.setPosition(item.x(), freeArea.y + (freeArea.height - item.m_n0->height()) / 2);
}

// Moves only tipItem. Tips of the queue stay where Step() placed them.
void FloatTipsView::MakeRoom() {
    PATCHABLE(FloatTipsView::MakeRoom);
    if (tipItem) Place(*tipItem);
}

void FloatTipsView::ShowFloatingItem(const std::string& text) {
    PATCHABLE(FloatTipsView::ShowFloatingItem, text);
    if (!tipItem) return;
    BringToFront();
    // Vanish() or ClearTipsItem() may have hidden the item since the last tip.
    tipItem->setVisible(true);
    Play(tipItem, text);
    Place(*tipItem);
}

void FloatTipsView::Play(Item* item, const std::string& text) {
    PATCHABLE(FloatTipsView::Play, item, text);
    // Show the text as long as it takes to read. A Chinese character has three bytes, and takes as long as three
    // letters.
    constexpr double secondsPerByte = 0.05, maxSeconds = 4;
    // 10 letters would give 0.5 and are raised to 1 second, 40 give 2, 20 Chinese characters (60
    // bytes) give 3, and from 80 bytes on it stays at 4.
    const double stay = std::clamp(secondsPerByte * static_cast<double>(text.size()), 1.0, maxSeconds);
    const engine::Ref<ui::Transition> show = item->m_Show;
    // An earlier tip may have been interrupted between the two hooks, which would leave the
    // animation slowed down.
    show->setTimeScale(1);
    // Stretches only the part between the hooks: at a stay of 2 the scale is 0.5, so that part
    // takes twice as long. Appearing and leaving keep their normal speed.
    show->setHook("stays", [show, stay] { show->setTimeScale(1 / stay); });
    show->setHook("leaves", [show] { show->setTimeScale(1); });
    item->m_tips->setText(text);
    item->m_Show->play([this, item = engine::Ref<Item>(item)] {
        if (item) Vanish(item);
    });
}

void FloatTipsView::Vanish(Item* item) {
    PATCHABLE(FloatTipsView::Vanish, item);
    if (item == tipItem) return item->setVisible(false);
    // The item leaves the window before it is stored, as Step() adds it again when it reuses it.
    mContentPane()->removeChild(item);
    FloatingShowItemList.push_back(item);
}

void FloatTipsView::ClearTipsItem() {
    PATCHABLE(FloatTipsView::ClearTipsItem);
    if (tipItem) tipItem->setVisible(false);
}

// Tells only of tipItem. Tips of the queue don't count.
bool FloatTipsView::IsTipShowing() const {
    PATCHABLE(FloatTipsView::IsTipShowing);
    return tipItem && tipItem->visible();
}

void FloatTipsView::OnShown() {
    engine::startRoutine(this, ShowQueue());
}

engine::Routine FloatTipsView::ShowQueue() {
    PATCHABLE_ROUTINE(FloatTipsView::ShowQueue);
    for (;;) {
        Step();
        co_await engine::Seconds(0.5);
    }
}

void FloatTipsView::Step() {
    PATCHABLE(FloatTipsView::Step);
    std::vector<std::string>& waiting = FloatTipsController::inst().tipsQueue;
    if (waiting.empty()) return;
    // Takes the text out before erase() destroys its place in the queue.
    const std::string text = std::move(waiting.front());
    waiting.erase(waiting.begin());
    Item* item = nullptr;
    if (FloatingShowItemList.empty()) {
        item = Item::CreateInstance();
    } else {
        item = FloatingShowItemList.back();
        FloatingShowItemList.pop_back();
    }
    if (!item) return;
    BringToFront();
    mContentPane()->addChild(item);
    Play(item, text);
    Place(*item);
}

void FloatTipsView::onDestroy() {
    // Stored items are no longer children of the window, so they must be disposed of here.
    for (Item* item : FloatingShowItemList) item->dispose();
    FloatingShowItemList.clear();
    UIWindowBase::onDestroy();
}

OFFER(FloatTipsController::ShowTips);
OFFER(FloatTipsController::ShowRefusal);
OFFER(FloatTipsController::ShowView);
OFFER_FIELD(FloatTipsController::tipsQueue);
