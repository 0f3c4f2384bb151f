#include "engine/toolkit/root.h"

#include <algorithm>
#include <cmath>

#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "engine/device/device.h"
#include "engine/render/canvas.h"
#include "engine/toolkit/button.h"
#include "engine/toolkit/input_field.h"
#include "engine/toolkit/scroll_pane.h"
#include "engine/toolkit/window.h"

namespace engine::ui {

// A touch scrolls after moving farther than this, in design units.
static constexpr float scrollThreshold = 24;
// Two taps are a double tap if they are at most this many seconds and design units apart.
static constexpr double doubleTapSeconds = 0.3;
static constexpr float doubleTapDistance = 80;

// The state of the current touch, and the previous tap.
struct Root::Touch {
    std::vector<Ref<Widget>> chain;  // the touched widget and its ancestors at the time of the press
    Ref<Button> button;
    Ref<ScrollPane> scrolling;
    Ref<Component> swipeTarget;
    Vec2 start, last;
    bool down = false;
    bool isScrolling = false;                    // the touch scrolls, so it isn't a tap
    std::vector<Ref<ScrollPane>> releasedPanes;  // panes that still move after they were released

    Ref<Widget> tapped;
    double lastTapAt = -doubleTapSeconds;
    // Returns whether this is the second tap of a double tap whose first one made the tapped widget disappear. The
    // second tap must not hit the widget that is now in its place.
    bool isStraySecondTap(Vec2 point) const {
        const Vec2 movement = point - start;
        return Clock::sinceStart() - lastTapAt < doubleTapSeconds &&
               std::hypot(movement.x, movement.y) < doubleTapDistance && !(tapped && tapped->onScreen());
    }

    // Scrolls only once a frame, even if the finger's position was reported several times. Otherwise the measured speed
    // would be wrong.
    bool hasMoved = false;
    void scrollByPendingDrag() {
        if (std::exchange(hasMoved, false) && scrolling) tryOrLog("scrolling", [this] { scrolling->dragMove(last); });
    }
};

static Root* root = nullptr;
static bool started = false;

Root& Root::inst() {
    if (!root) {
        root = new Root;
        root->fitScreen();
    }
    return *root;
}

Root::Root() : m_touch(new Touch) {
    name = "root";
    m_onScreen = true;
}

Root::~Root() {
    delete m_touch;
}

void Root::start() {
    inst().fitScreen();
    if (started) return;
    started = true;
    Device::pointerEvents().add([](const PointerEvent& event) { inst().handlePointer(event); });
    Loop::at(Phase::Layout).add([] { inst().layout(); });
    Loop::at(Phase::DrawUi).add([] { inst().paint(); });
}

void Root::end() {
    if (!root) return;
    Root* last = root;
    last->destroy();
    root = nullptr;
}

void Root::fitScreen() {
    const int width = Device::screenWidth(), height = Device::screenHeight();
    const float w = width > 0 ? static_cast<float>(width) : 1080, h = height > 0 ? static_cast<float>(height) : 1920;
    m_scale = std::min(w / 1080, h / 1920);
    setSize(w / m_scale, h / m_scale);
}

std::vector<Ref<Component>>& Root::layoutQueue() {
    static std::vector<Ref<Component>> waiting;
    return waiting;
}

std::function<void(const std::string&)>& Root::soundPlayer() {
    static std::function<void(const std::string&)> player;
    return player;
}

void Root::layout() {
    fitScreen();
    m_touch->scrollByPendingDrag();
    for (const Ref<ScrollPane>& pane : m_touch->releasedPanes)
        if (pane) tryOrLog("scrolling", [&] { pane->step(Clock::unscaledDeltaTime()); });
    std::erase_if(m_touch->releasedPanes, [](const Ref<ScrollPane>& pane) { return !pane || !pane->isMoving(); });

    // A component may affect the layout of others. A second round updates these. Further changes wait for the next
    // frame.
    for (int round = 0; round < 2 && !layoutQueue().empty(); ++round) {
        std::vector<Ref<Component>> waiting;
        waiting.swap(layoutQueue());
        for (const Ref<Component>& one : waiting) {
            if (!one) continue;
            one->m_layoutRequested = false;
            tryOrLog("layout", [&] { one->ensureBounds(); });
        }
    }
}

void Root::paint() {
    if (Device::screenWidth() > 0) draw(Canvas::inst(), Affine::scaling(m_scale, m_scale), {});
}

void Root::drawWidget(Widget* widget, Canvas& canvas, const Affine& toPixels) {
    widget->draw(canvas, toPixels, {});
}

// ---- Windows

Window* Root::topWindow() const {
    Window* top = nullptr;
    for (Widget* one : m_children) {
        auto* window = dynamic_cast<Window*>(one);
        if (window && (!top || window->sortingOrder() >= top->sortingOrder())) top = window;
    }
    return top;
}

void Root::showPopup(Widget* popup, Widget* target) {
    if (!popup || popup->isDestroyed()) return;
    const Ref<Widget> still = popup;
    std::erase(m_popups, still);
    m_popups.push_back(still);
    if (auto* window = dynamic_cast<Window*>(popup))
        window->Show();
    else
        addChild(popup);
    if (!still || popup->parent() != this) return;
    Vec2 at = m_touch->last;
    if (target) at = target->localToRoot(Vec2{0, target->height()});
    // Call Widget::width(), because a window's own width() returns the size in the layout.
    const Vec2 room{width() - popup->Widget::width(), height() - popup->Widget::height()};
    popup->setPosition(std::clamp(at.x, 0.f, std::max(0.f, room.x)), std::clamp(at.y, 0.f, std::max(0.f, room.y)));
}

void Root::hidePopup(Widget* popup) {
    std::erase(m_popups, Ref<Widget>(popup));
    if (auto* window = dynamic_cast<Window*>(popup))
        window->Hide();
    else
        popup->removeFromParent();
}

// Forgets the pop-ups that other code has closed.
void Root::childrenChanged() {
    std::erase_if(m_popups, [this](const Ref<Widget>& one) { return !one || one->parent() != this; });
    Component::childrenChanged();
}

// ---- Touches

// A window stops all taps, even on its pictures and texts. Pictures and texts outside of windows let taps through to
// the widgets below.
Widget* Root::hitTest(Vec2 point) {
    Widget* weak = nullptr;
    const std::vector<Widget*> order = drawingOrder();
    for (size_t i = order.size(); i-- > 0;) {
        Widget* child = order[i];
        Widget* hit = child->shown() ? child->hitTest(child->transformToParent().inverse() * point) : nullptr;
        if (!hit) continue;
        if (dynamic_cast<Window*>(child)) return weak && !takesTaps(hit) ? weak : hit;
        if (takesTaps(hit)) return hit;
        if (!weak) weak = hit;
    }
    return weak;
}

bool Root::takesTaps(const Widget* hit) const {
    for (const Widget* one = hit; one && one != this; one = one->parent()) {
        if (!one->isDecoration()) return true;
        if (const auto* component = dynamic_cast<const Component*>(one); component && !component->onSwipe.empty())
            return true;
    }
    return false;
}

// Returns the widget that keeps a touch from the scene: the touched one if it reacts to taps, or else its window.
// Returns null if there is none.
Widget* Root::touchOwner(Widget* hit) const {
    if (hit && takesTaps(hit)) return hit;
    while (hit && !dynamic_cast<Window*>(hit)) hit = hit->parent();
    return hit;
}

Widget* Root::touchTarget(Vec2 screenPoint) {
    return touchOwner(hitTest(screenPoint * (1 / m_scale)));
}

void Root::handlePointer(const PointerEvent& event) {
    const Vec2 point = event.position * (1 / m_scale);
    if (event.type == PointerEvent::Down)
        press(point);
    else if (event.type == PointerEvent::Move)
        drag(point);
    else
        release(point);
}

static void raiseTouch(const std::vector<Ref<Widget>>& chain, Vec2 point,
                       DistinctEvent<TouchEvent&> Widget::*listeners) {
    TouchEvent event;
    event.target = chain.empty() ? nullptr : chain.front().get();
    event.position = point;
    const std::vector<Ref<Widget>> widgets = chain;
    for (const Ref<Widget>& one : widgets) {
        if (!one || (one.get()->*listeners).empty()) continue;
        event.sender = one;
        tryOrLog("touch", [&] { (one.get()->*listeners).raise(event); });
    }
}

void Root::press(Vec2 point) {
    Touch& touch = *m_touch;
    if (touch.down) {
        // The end of the previous touch wasn't reported. Don't treat it as a tap.
        touch.isScrolling = true;
        release(touch.last);
    }
    const bool isStray = touch.isStraySecondTap(point);
    touch.start = touch.last = point;
    touch.down = true;
    touch.isScrolling = touch.hasMoved = false;
    touch.chain.clear();
    touch.button = nullptr;
    touch.scrolling = nullptr;
    touch.swipeTarget = nullptr;

    Widget* hit = hitTest(point);
    m_touchedWidget = touchOwner(hit);
    if (isStray) {
        m_touchedWidget = this;
        return;
    }
    InputField* field = InputField::focusedField();
    if (field && field != hit) field->unfocus();

    // Close the pop-ups above the touched widget. The widget still gets the touch.
    const std::vector<Ref<Widget>> popups = m_popups;
    for (size_t i = popups.size(); i-- > 0;) {
        Widget* popup = popups[i].get();
        const auto* holder = dynamic_cast<Component*>(popup);
        if (popup && hit && (popup == hit || (holder && holder->isAncestorOf(hit)))) break;
        if (popup) tryOrLog("pop-up", [&] { hidePopup(popup); });
    }

    for (Widget* one = hit; one; one = one->parent()) {
        touch.chain.emplace_back(one);
        if (!touch.button) touch.button = dynamic_cast<Button*>(one);
        auto* component = dynamic_cast<Component*>(one);
        if (component && !touch.swipeTarget && !component->onSwipe.empty()) touch.swipeTarget = component;
        // A touch on content that is still moving stops it and isn't a tap.
        ScrollPane* pane = one->scrollPane();
        if (pane && pane->isMoving() && !touch.scrolling && pane->scrollsByTouch) {
            touch.scrolling = pane;
            touch.isScrolling = true;
            touch.scrolling->dragBegin(point);
        }
    }
    if (touch.button && !touch.isScrolling) touch.button->setPressed(true);
    raiseTouch(touch.chain, point, &Widget::onTouchBegin);
}

// Returns whether the pane can still scroll in the direction of this movement.
static bool canScrollFurther(const ScrollPane& pane, Vec2 movement) {
    const bool across = std::abs(movement.x) > std::abs(movement.y);
    const float at = across ? pane.fractionX() : pane.fractionY();
    return (across ? movement.x : movement.y) > 0 ? at > 0 : at < 1;
}

void Root::drag(Vec2 point) {
    Touch& touch = *m_touch;
    touch.last = point;
    if (!touch.down) return;
    const Vec2 movement = point - touch.start;
    if (!touch.isScrolling && (std::abs(movement.x) > scrollThreshold || std::abs(movement.y) > scrollThreshold)) {
        // If panes are nested, scroll the innermost one that isn't at its end.
        ScrollPane* chosen = nullptr;
        for (const Ref<Widget>& one : touch.chain) {
            ScrollPane* pane = one ? one->scrollPane() : nullptr;
            if (!pane || !pane->scrollsByTouch || !pane->canScrollAlong(movement)) continue;
            const bool moves = canScrollFurther(*pane, movement);
            if (!chosen || moves) chosen = pane;
            if (moves) break;
        }
        if (chosen && chosen->dragBegin(touch.start)) {
            touch.scrolling = chosen;
            touch.isScrolling = true;
            if (touch.button) touch.button->setPressed(false);
        }
    }
    if (touch.scrolling) {
        touch.hasMoved = true;
    } else if (touch.button) {
        // The button looks pressed only while the finger is on it.
        touch.button->setPressed(touch.button->localArea().contains(touch.button->rootToLocal(point)));
    }
}

void Root::release(Vec2 point) {
    Touch& touch = *m_touch;
    if (!touch.down) return;
    if (!(point == touch.last)) drag(point);
    touch.scrollByPendingDrag();
    touch.down = false;
    m_touchedWidget = nullptr;
    const std::vector<Ref<Widget>> chain = std::move(touch.chain);
    touch.chain.clear();
    const Ref<ScrollPane> scrolling = touch.scrolling;
    const Ref<Component> swipeTarget = touch.swipeTarget;
    if (touch.button) touch.button->setPressed(false);
    raiseTouch(chain, point, &Widget::onTouchEnd);

    if (touch.isScrolling) {
        if (!scrolling) return;
        tryOrLog("scrolling", [&] { scrolling->dragEnd(); });
        // The list already has this pane if the touch has stopped its movement.
        if (std::ranges::find(touch.releasedPanes, scrolling) == touch.releasedPanes.end())
            touch.releasedPanes.push_back(scrolling);
        return;
    }
    const Vec2 movement = point - touch.start;
    const float minSwipe = width() / 5;
    if (swipeTarget && (std::abs(movement.x) > minSwipe || std::abs(movement.y) > minSwipe)) {
        tryOrLog("swipe", [&] { swipeTarget->onSwipe.raise(movement); });
        return;
    }

    // The tap goes to the innermost widget in which the touch both began and ended.
    Widget* end = hitTest(point);
    for (const Ref<Widget>& one : chain) {
        if (!one || one.get() == this) continue;
        const auto* component = dynamic_cast<Component*>(one.get());
        if (one.get() != end && !(component && component->isAncestorOf(end))) {
            // If the finger has left a button, neither the button nor its parents are tapped.
            if (dynamic_cast<Button*>(one.get())) return;
            continue;
        }
        TouchEvent event;
        event.target = one;
        event.position = point;
        touch.tapped = one;
        touch.lastTapAt = Clock::sinceStart();
        dispatchClick(one, event);
        return;
    }
}

void Root::dispatchClick(Widget* widget, TouchEvent& event) {
    std::vector<Ref<Widget>> chain;
    for (Widget* one = widget; one; one = one->parent()) chain.emplace_back(one);
    bool tapped = false;
    for (const Ref<Widget>& one : chain) {
        if (!one) continue;
        if (auto* button = dynamic_cast<Button*>(one.get()); button && !tapped) {
            tapped = true;
            tryOrLog("button", [&] { button->handleTap(); });
        }
        if (!one) continue;
        event.sender = one;
        tryOrLog("click", [&] { one->handleClick(event); });
        if (!one || one->onClick.empty()) continue;
        tryOrLog("click", [&] { one->onClick.raise(event); });
    }
}

bool Root::canTap(const Widget* widget) {
    if (!widget || !widget->onScreen()) return false;
    const Vec2 point = widget->localToRoot(Vec2{widget->width() / 2, widget->height() / 2});
    if (!localArea().contains(point)) return false;
    const Widget* hit = hitTest(point);
    const auto* component = dynamic_cast<const Component*>(widget);
    return hit == widget || (component && component->isAncestorOf(hit));
}

bool Root::tap(Widget* widget) {
    if (!canTap(widget)) return false;
    const Vec2 point = widget->localToRoot(Vec2{widget->width() / 2, widget->height() / 2});
    m_touch->lastTapAt = -doubleTapSeconds;  // tests may tap quickly, which isn't a double tap
    press(point);
    release(point);
    return true;
}

}  // namespace engine::ui
