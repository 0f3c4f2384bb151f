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

// From where a press becomes a stroke, in design units.
static constexpr float strokeBegins = 24;
// The second tap of a double tap comes within so many seconds, and so near.
static constexpr double secondTap = 0.3;
static constexpr float sameSpot = 80;

// The finger that is down.
struct Root::Touch {
    std::vector<Ref<Widget>> chain;  // the innermost widget and all above it, as they stood at the press
    Ref<Button> button;
    Ref<ScrollPane> scrolling;
    Ref<Component> swiped;
    Vec2 start, last;
    bool down = false;
    bool stroke = false;                  // it has moved too far for a tap on what scrolls
    std::vector<Ref<ScrollPane>> moving;  // panes that were let go and still roll

    Ref<Widget> tapped;  // last
    double tappedAt = -secondTap;
    // The first tap of two took away what both were meant for.
    bool missesItsTarget(Vec2 point) const {
        const Vec2 way = point - start;
        return Clock::sinceStart() - tappedAt < secondTap && std::hypot(way.x, way.y) < sameSpot &&
               !(tapped && tapped->onScreen());
    }

    // What scrolls follows once a frame, however many moves came, so that it knows the finger's speed.
    bool dragged = false;
    void scroll() {
        if (std::exchange(dragged, false) && scrolling) guarded("scrolling", [this] { scrolling->dragMove(last); });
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
    Device::pointer().add([](const PointerEvent& event) { inst().input(event); });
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

std::vector<Ref<Component>>& Root::waitingForLayout() {
    static std::vector<Ref<Component>> waiting;
    return waiting;
}

std::function<void(const std::string&)>& Root::soundPlayer() {
    static std::function<void(const std::string&)> player;
    return player;
}

void Root::layout() {
    fitScreen();
    m_touch->scroll();
    for (const Ref<ScrollPane>& pane : m_touch->moving)
        if (pane) guarded("scrolling", [&] { pane->step(Clock::unscaledDeltaTime()); });
    std::erase_if(m_touch->moving, [](const Ref<ScrollPane>& pane) { return !pane || !pane->moving(); });

    // A layout may change what others stand on; the second round catches that, the rest comes in the next frame.
    for (int round = 0; round < 2 && !waitingForLayout().empty(); ++round) {
        std::vector<Ref<Component>> waiting;
        waiting.swap(waitingForLayout());
        for (const Ref<Component>& one : waiting) {
            if (!one) continue;
            one->m_layoutAsked = false;
            guarded("layout", [&] { one->ensureBounds(); });
        }
    }
}

void Root::paint() {
    if (Device::screenWidth() > 0) draw(Canvas::inst(), Affine::scaling(m_scale, m_scale), {});
}

void Root::drawAlone(Widget* widget, Canvas& canvas, const Affine& toPixels) {
    widget->draw(canvas, toPixels, {});
}

// ---- Windows

void Root::showWindow(Window* window) {
    if (!window || window->isDestroyed() || window->isShowing()) return;
    const Ref<Window> still = window;
    addChild(window);
    if (!window->Init()) return removeChild(window);
    // Its own OnInit may have hidden or disposed it.
    if (still && window->isShowing()) window->DoShowAnimation();
}

void Root::hideWindow(Window* window) {
    if (window && window->isShowing()) window->DoHideAnimation();
}

void Root::hideWindowImmediately(Window* window, bool dispose) {
    if (!window) return;
    if (window->isShowing()) {
        std::erase_if(m_popups, [=](const Ref<Widget>& one) { return !one || one.get() == window; });
        removeChild(window);
        guarded("OnHide", [&] { window->OnHide(); });
    }
    if (dispose || window->disposeWhenHidden) window->dispose();
}

void Root::bringToFront(Window* window) {
    if (window && window->isShowing()) setChildIndex(window, numChildren() - 1);
}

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
    std::erase_if(m_popups, [=](const Ref<Widget>& one) { return !one || one.get() == popup; });
    m_popups.emplace_back(popup);
    if (auto* window = dynamic_cast<Window*>(popup))
        showWindow(window);
    else
        addChild(popup);
    if (!still || popup->parent() != this) return;
    Vec2 at = m_touch->last;
    if (target) at = target->localToRoot(Vec2{0, target->height()});
    // A window's own size is its layout's; what counts here is how large it stands on this screen.
    const Vec2 room{width() - popup->Widget::width(), height() - popup->Widget::height()};
    popup->setPosition(std::clamp(at.x, 0.f, std::max(0.f, room.x)), std::clamp(at.y, 0.f, std::max(0.f, room.y)));
}

bool Root::hasPopup() const {
    for (const Ref<Widget>& one : m_popups)
        if (one && one->parent() == this) return true;
    return false;
}

void Root::hidePopup(Widget* popup) {
    const std::vector<Ref<Widget>> popups = m_popups;
    std::erase_if(m_popups, [=](const Ref<Widget>& one) { return !one || !popup || one.get() == popup; });
    for (const Ref<Widget>& one : popups) {
        if (!one || (popup && one.get() != popup)) continue;
        if (auto* window = dynamic_cast<Window*>(one.get()))
            hideWindow(window);
        else
            one->removeFromParent();
    }
}

// ---- Touches

// A window's background stops taps for what lies below the window, even where it is mere decoration; free-standing
// widgets let them through.
Widget* Root::hitTest(Vec2 point) {
    Widget* weak = nullptr;
    const std::vector<Widget*> order = drawingOrder();
    for (size_t i = order.size(); i-- > 0;) {
        Widget* child = order[i];
        Widget* hit = child->shown() ? child->hitTest(child->toParent().inverse() * point) : nullptr;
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

// What keeps a touch from the scene: a widget that takes it, or the window that it belongs to.
Widget* Root::keeper(Widget* hit) const {
    if (hit && takesTaps(hit)) return hit;
    while (hit && !dynamic_cast<Window*>(hit)) hit = hit->parent();
    return hit;
}

Widget* Root::touchTarget(Vec2 screenPoint) {
    return keeper(hitTest(screenPoint * (1 / m_scale)));
}

void Root::input(const PointerEvent& event) {
    const Vec2 point = event.position * (1 / m_scale);
    if (event.type == PointerEvent::Down)
        press(point);
    else if (event.type == PointerEvent::Move)
        drag(point);
    else
        release(point);
}

static void raiseTouch(const std::vector<Ref<Widget>>& chain, Vec2 point, DistinctEvent<TouchEvent&> Widget::*which) {
    TouchEvent event;
    event.target = chain.empty() ? nullptr : chain.front().get();
    event.position = point;
    const std::vector<Ref<Widget>> widgets = chain;
    for (const Ref<Widget>& one : widgets) {
        if (!one || (one.get()->*which).empty()) continue;
        event.sender = one;
        guarded("touch", [&] { (one.get()->*which).raise(event); });
        if (event.stopped) return;
    }
}

void Root::press(Vec2 point) {
    Touch& touch = *m_touch;
    if (touch.down) {
        // The finger left unseen: that was no tap.
        touch.stroke = true;
        release(touch.last);
    }
    const bool isStray = touch.missesItsTarget(point);
    touch.start = touch.last = point;
    touch.down = true;
    touch.stroke = touch.dragged = false;
    touch.chain.clear();
    touch.button = nullptr;
    touch.scrolling = nullptr;
    touch.swiped = nullptr;

    Widget* hit = hitTest(point);
    m_touched = keeper(hit);
    if (isStray) {
        m_touched = this;
        return;
    }
    InputField* field = InputField::focusedField();
    if (field && field != hit) field->unfocus();

    // Pop-ups above what was touched close; the touch goes on to what it met.
    const std::vector<Ref<Widget>> popups = m_popups;
    for (size_t i = popups.size(); i-- > 0;) {
        Widget* popup = popups[i].get();
        const auto* holder = dynamic_cast<Component*>(popup);
        if (popup && hit && (popup == hit || (holder && holder->isAncestorOf(hit)))) break;
        if (popup) guarded("pop-up", [&] { hidePopup(popup); });
    }

    for (Widget* one = hit; one; one = one->parent()) {
        touch.chain.emplace_back(one);
        if (!touch.button) touch.button = dynamic_cast<Button*>(one);
        auto* component = dynamic_cast<Component*>(one);
        if (component && !touch.swiped && !component->onSwipe.empty()) touch.swiped = component;
        // A finger on rolling rows holds them, and taps none.
        ScrollPane* pane = one->scrollPane();
        if (pane && pane->moving() && !touch.scrolling && pane->touchEffect) {
            touch.scrolling = pane;
            touch.stroke = true;
            touch.scrolling->dragBegin(point);
        }
    }
    if (touch.button && !touch.stroke) touch.button->pressed(true);
    raiseTouch(touch.chain, point, &Widget::onTouchBegin);
}

// Whether a stroke brings something into view that isn't there yet.
static bool hasMore(const ScrollPane& pane, Vec2 way) {
    const bool across = std::abs(way.x) > std::abs(way.y);
    const float at = across ? pane.percX() : pane.percY();
    return (across ? way.x : way.y) > 0 ? at > 0 : at < 1;
}

void Root::drag(Vec2 point) {
    Touch& touch = *m_touch;
    touch.last = point;
    if (!touch.down) return;
    const Vec2 way = point - touch.start;
    if (!touch.stroke && (std::abs(way.x) > strokeBegins || std::abs(way.y) > strokeBegins)) {
        // Of panes within each other the innermost one scrolls that isn't at its end.
        ScrollPane* chosen = nullptr;
        for (const Ref<Widget>& one : touch.chain) {
            ScrollPane* pane = one ? one->scrollPane() : nullptr;
            if (!pane || !pane->touchEffect || !pane->wants(way)) continue;
            const bool moves = hasMore(*pane, way);
            if (!chosen || moves) chosen = pane;
            if (moves) break;
        }
        if (chosen && chosen->dragBegin(touch.start)) {
            touch.scrolling = chosen;
            touch.stroke = true;
            if (touch.button) touch.button->pressed(false);
        }
    }
    if (touch.scrolling) {
        touch.dragged = true;
    } else if (touch.button) {
        // A finger that slides off lets the button up.
        const Vec2 at = touch.button->rootToLocal(point);
        touch.button->pressed(Rect{0, 0, touch.button->width(), touch.button->height()}.contains(at));
    }
    raiseTouch(touch.chain, point, &Widget::onTouchMove);
}

void Root::release(Vec2 point) {
    Touch& touch = *m_touch;
    if (!touch.down) return;
    if (!(point == touch.last)) drag(point);
    touch.scroll();
    touch.down = false;
    m_touched = nullptr;
    const std::vector<Ref<Widget>> chain = std::move(touch.chain);
    touch.chain.clear();
    const Ref<ScrollPane> scrolling = touch.scrolling;
    const Ref<Component> swiped = touch.swiped;
    if (touch.button) touch.button->pressed(false);
    raiseTouch(chain, point, &Widget::onTouchEnd);

    if (touch.stroke) {
        if (!scrolling) return;
        guarded("scrolling", [&] { scrolling->dragEnd(); });
        // One that was caught while it rolled is in the list already.
        if (std::ranges::find(touch.moving, scrolling) == touch.moving.end()) touch.moving.push_back(scrolling);
        return;
    }
    const Vec2 way = point - touch.start;
    const float far = width() / 5;
    if (swiped && (std::abs(way.x) > far || std::abs(way.y) > far)) {
        guarded("swipe", [&] { swiped->onSwipe.raise(way); });
        return;
    }

    // The tap is for the innermost widget that both ends of the touch lie on.
    Widget* end = hitTest(point);
    for (const Ref<Widget>& one : chain) {
        if (!one || one.get() == this) continue;
        const auto* component = dynamic_cast<Component*>(one.get());
        if (one.get() != end && !(component && component->isAncestorOf(end))) {
            // A button that the finger left is not tapped, nor is what holds it.
            if (dynamic_cast<Button*>(one.get())) return;
            continue;
        }
        TouchEvent event;
        event.target = one;
        event.position = point;
        touch.tapped = one;
        touch.tappedAt = Clock::sinceStart();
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
            guarded("button", [&] { button->tapped(); });
        }
        if (!one) continue;
        event.sender = one;
        guarded("click", [&] { one->clicked(event); });
        if (!one || one->onClick.empty()) continue;
        guarded("click", [&] { one->onClick.raise(event); });
        if (event.stopped) return;
    }
}

bool Root::reaches(const Widget* widget) {
    if (!widget || !widget->onScreen()) return false;
    const Vec2 point = widget->localToRoot(Vec2{widget->width() / 2, widget->height() / 2});
    if (!Rect{0, 0, width(), height()}.contains(point)) return false;
    const Widget* hit = hitTest(point);
    const auto* component = dynamic_cast<const Component*>(widget);
    return hit == widget || (component && component->isAncestorOf(hit));
}

bool Root::tap(Widget* widget) {
    if (!reaches(widget)) return false;
    const Vec2 point = widget->localToRoot(Vec2{widget->width() / 2, widget->height() / 2});
    m_touch->tappedAt = -secondTap;  // no practice run taps twice by mistake
    press(point);
    release(point);
    return true;
}

}  // namespace engine::ui
