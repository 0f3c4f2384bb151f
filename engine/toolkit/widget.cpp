/*
 * Gives each widget its place, size, visibility and look, and passes changes on to whatever
 * depends on them. A setter stores its values first and then notifies, so followers, the group and
 * the parent read the new bounds. Groups are not parents: coordinates are converted along the
 * chain of parents, while the chain of groups adds scale, rotation, opacity and touchability on
 * top. Drawing and hit tests compute their results from the current fields on each call. A layout
 * fills the fields through setup(), and tweens later change them through the same setters as other
 * code.
 */
#include "engine/toolkit/widget.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "engine/base/log.h"
#include "engine/render/canvas.h"
#include "engine/toolkit/button.h"
#include "engine/toolkit/component.h"
#include "engine/toolkit/group.h"
#include "engine/toolkit/layout.h"
#include "engine/toolkit/pages.h"
#include "engine/toolkit/relations.h"
#include "engine/toolkit/root.h"
#include "engine/toolkit/scroll_pane.h"

namespace engine::ui {

// onDestroy() still reads m_relations, so it has to run before this.
Widget::~Widget() {
    delete m_pages;
    delete m_relations;
}

void Widget::onDestroy() {
    // Don't remove the widget from a parent that is destroyed as well: until the frame ends, running code may still use
    // the parent's list of children.
    if (m_parent && !m_parent->isDestroyed()) m_parent->removeChild(this);
    if (m_group && !m_group->isDestroyed()) setGroup(nullptr);
    // Both directions have to be untied, or other widgets would keep a pointer to this one. The
    // loops end because each removal takes the last entry out of the list.
    if (!m_relations) return;
    while (!m_relations->followers.empty()) Relations::remove(m_relations->followers.back(), this);
    while (!m_relations->targets.empty()) Relations::remove(this, m_relations->targets.back().widget);
}

void Widget::removeFromParent() {
    if (m_parent) m_parent->removeChild(this);
}

void Widget::setPosition(float x, float y) {
    if (x == m_x && y == m_y) return;
    // The distance must be computed before the fields are overwritten.
    const float dx = x - m_x, dy = y - m_y;
    m_x = x;
    m_y = y;
    positionChanged(dx, dy);
    notifyBoundsChanged(false);
}

// Stores z without notifying. If x and y stay the same, nothing else happens.
void Widget::setPosition(float x, float y, float z) {
    m_z = z;
    setPosition(x, y);
}

void Widget::setSize(float width, float height) {
    // Clamping comes before the comparison, so a request that is clamped to the current size
    // causes no notifications.
    const Vec2 size = clampSize({width, height});
    if (size.x == m_width && size.y == m_height) return;
    m_width = size.x;
    m_height = size.y;
    sizeChanged();
    notifyBoundsChanged(true);
}

// Keeps relations from correcting the position afterwards, because pages and transitions set that, too.
void Widget::setLayoutSize(Vec2 size) {
    // Remembers the previous flag instead of clearing it afterwards, so a nested call doesn't end
    // the adjusting of the outer one. The stretch is added to the layout's size: 100 with a
    // stretch of 20 gives 120.
    const bool before = m_relations && std::exchange(m_relations->isAdjusting, true);
    setSize(size.x + m_stretch.x, size.y + m_stretch.y);
    if (m_relations) m_relations->isAdjusting = before;
}

// Skips clamping, sizeChanged() and all notifications, so the caller has to take care of whatever
// depends on the size.
void Widget::setSizeSilently(float width, float height) {
    m_width = width;
    m_height = height;
}

void Widget::notifyBoundsChanged(bool resized) {
    if (resized && m_relations) Relations::keepTiedEdge(this);
    if (m_relations && !m_relations->followers.empty()) {
        // Loops over a copy, because following a target runs code that may change the list.
        // Children don't follow a mere move of their parent, since their positions are relative to
        // it and they move along anyway.
        const std::vector<Widget*> followers = m_relations->followers;
        for (Widget* one : followers)
            if (resized || one->m_parent != this) Relations::followTarget(one, this);
    }
    if (m_group) m_group->memberChanged();
    if (m_parent) m_parent->childBoundsChanged(this);
    if (resized) onResized.raise();
}

// If the widget is anchored, its position is that of its pivot, so the pivot's offset is added. In
// a parent 800 wide, a widget 200 wide gets x 300, or 400 if it is anchored at pivot 0.5.
void Widget::center() {
    const Widget* around = m_parent ? m_parent : static_cast<const Widget*>(&Root::inst());
    // Use m_width instead of width(), which for a window returns the size in the layout.
    setPosition((around->m_width - width()) / 2 + (m_anchored ? m_pivotX * width() : 0),
                (around->m_height - height()) / 2 + (m_anchored ? m_pivotY * height() : 0));
}

void Widget::makeFullScreen() {
    Root& root = Root::inst();
    // Drops earlier ties to the root first, so that they neither react to the new size nor add up
    // when this is called again.
    unrelate(&root);
    setSize(root.width(), root.height());
    relate(&root, "width, height");
}

// Needs no notification for drawing, because transformToParent() reads the scale each time.
// Relations, the group and the parent aren't told, unlike after setSize().
void Widget::setScale(float x, float y) {
    m_scaleX = x;
    m_scaleY = y;
}

void Widget::setRotation(float degrees) {
    m_rotation = degrees;
}

void Widget::setPivot(float x, float y, bool anchored) {
    m_pivotX = x;
    m_pivotY = y;
    m_anchored = anchored;
}

void Widget::setVisible(bool visible) {
    setShownFlag(m_visible, visible);
}

// Expects a flag that shown() takes into account. Comparing the overall result means that hiding a
// widget that is already hidden for another reason triggers nothing.
void Widget::setShownFlag(bool& flag, bool value) {
    const bool before = shown();
    flag = value;
    if (shown() != before) shownChanged();
}

void Widget::shownChanged() {
    if (m_group) m_group->memberChanged();
}

// Looks just one level up, so it depends on the parent's m_onScreen being up to date. Without a
// parent, the result is false.
bool Widget::onScreen() const {
    return m_parent && m_parent->m_onScreen && shown();
}

void Widget::setEnabled(bool enabled) {
    setGreyed(!enabled);
    setTouchable(enabled);
}

void Widget::setSortingOrder(int order) {
    if (order == m_sortingOrder) return;
    m_sortingOrder = order;
    if (m_parent) {
        // Just marks the parent; the children aren't reordered here.
        m_parent->m_hasSortingOrders = true;
        m_parent->m_needsSorting = true;
    }
}

void Widget::setGroup(Group* group) {
    if (group == m_group) return;
    // Walks outwards from the new group. A cycle would make the loops over m_group in this file
    // endless.
    for (const Widget* one = group; one; one = one->m_group)
        if (one == this) return Log::error("group " + name + " can't contain itself");
    if (m_group) {
        std::erase(m_group->m_members, this);
        m_group->memberChanged();
    }
    m_group = group;
    if (group) {
        group->m_members.push_back(this);
        group->memberChanged();
    }
    // Comes after both groups were updated. A widget that leaves its group no longer depends on
    // whether that group is shown.
    setShownFlag(m_shownByGroup, !group || group->shown());
}

Affine Widget::transformToParent() const {
    const float w = width(), h = height();
    Affine place;
    if (m_scaleX == 1 && m_scaleY == 1 && m_rotation == 0) {
        place = Affine::translation(left(), top());
    } else {
        // Scales and rotates around the pivot, which stays in place. With left 10, width 100,
        // pivot 0.5 and scale 2, the pivot stays at 60 and the edges land at -40 and 160.
        const float px = m_pivotX * w, py = m_pivotY * h;
        place = Affine::translation(left() + px, top() + py);
        if (m_rotation != 0) place = place * Affine::rotation(m_rotation);
        place = place * Affine::scaling(m_scaleX, m_scaleY) * Affine::translation(-px, -py);
    }
    // Applies the groups from the innermost to the outermost. A member's position is already in
    // the parent's coordinates, so the group's position serves only to find its pivot, and a group
    // without scale or rotation changes nothing.
    for (const Group* group = m_group; group; group = group->group()) {
        if (group->m_scaleX == 1 && group->m_scaleY == 1 && group->m_rotation == 0) continue;
        const float px = group->m_x + group->m_pivotX * group->m_width;
        const float py = group->m_y + group->m_pivotY * group->m_height;
        place = Affine::translation(px, py) * Affine::rotation(group->m_rotation) *
                Affine::scaling(group->m_scaleX, group->m_scaleY) * Affine::translation(-px, -py) * place;
    }
    if (m_parent) {
        // Added last, so that the offset isn't scaled or rotated.
        const Vec2 offset = m_parent->contentOffset();
        place.tx += offset.x;
        place.ty += offset.y;
    }
    return place;
}

Vec2 Widget::localToRoot(Vec2 point) const {
    for (const Widget* one = this; one; one = one->m_parent) point = one->transformToParent() * point;
    return point;
}

Vec2 Widget::rootToLocal(Vec2 point) const {
    Affine all;
    // Builds the same chain as localToRoot(), with outer transforms on the left, and inverts it
    // once at the end.
    for (const Widget* one = this; one; one = one->m_parent) all = one->transformToParent() * all;
    return all.inverse() * point;
}

// Returns the upright box around the four transformed corners, which can be larger than the area
// if it is rotated. An area of 100 by 20, turned by 90 degrees, gives 20 by 100.
Rect Widget::localToRoot(const Rect& area) const {
    const Vec2 corners[4] = {localToRoot(Vec2{area.x, area.y}), localToRoot(Vec2{area.x + area.width, area.y}),
                             localToRoot(Vec2{area.x, area.y + area.height}),
                             localToRoot(Vec2{area.x + area.width, area.y + area.height})};
    Vec2 least = corners[0], most = corners[0];
    for (const Vec2& one : corners) {
        least = {std::min(least.x, one.x), std::min(least.y, one.y)};
        most = {std::max(most.x, one.x), std::max(most.y, one.y)};
    }
    return {least.x, least.y, most.x - least.x, most.y - least.y};
}

Vec2 Widget::localToWidget(const Widget* other, Vec2 point) const {
    const Vec2 onRoot = localToRoot(point);
    return other ? other->rootToLocal(onRoot) : onRoot;
}

Vec2 Widget::localToScreen(Vec2 point) const {
    return localToRoot(point) * Root::inst().scale();
}
Vec2 Widget::screenToLocal(Vec2 point) const {
    return rootToLocal(point * (1 / Root::inst().scale()));
}

Vec3 Widget::worldPosition() const {
    // Maps the root's height to 10 units and turns y upwards. With a height of 1000, the point
    // (500, 250) becomes (5, -2.5). The lower limit of 1 avoids a division by zero.
    const Vec2 at = localToRoot(Vec2{}) * (10 / std::max(1.f, Root::inst().height()));
    return {at.x, -at.y, m_z};
}

void Widget::click() {
    TouchEvent event;
    event.target = this;
    event.sender = this;
    // The widget's centre, in root coordinates.
    event.position = localToRoot(Vec2{width() / 2, height() / 2});
    Root::dispatchClick(this, event);
}

void Widget::relate(Widget* target, std::string_view rules) {
    Relations::add(this, target, rules);
}

void Widget::unrelate(Widget* target) {
    if (target) Relations::remove(this, target);
}

// Starts from the value that the widget has at the first step, which may come after a delay.
template <class Read, class Write>
static Tween* tweenFromCurrent(Widget* widget, double duration, Read read, Write write) {
    // The lambda is mutable because it keeps the start value between steps. At t 0.25, a move from
    // 100 to 300 is at 150.
    return Tween::run(widget, duration, [=, from = std::optional<decltype(read())>()](float t) mutable {
        if (!from) from = read();
        write(*from, t);
    });
}

Tween* Widget::moveTo(float x, float y, double duration) {
    return tweenFromCurrent(
        this, duration, [this] { return position(); },
        [this, x, y](Vec2 from, float t) { setPosition(from.x + (x - from.x) * t, from.y + (y - from.y) * t); });
}

Tween* Widget::scaleTo(float x, float y, double duration) {
    return tweenFromCurrent(
        this, duration,
        [this] {
            return Vec2{m_scaleX, m_scaleY};
        },
        [this, x, y](Vec2 from, float t) { setScale(from.x + (x - from.x) * t, from.y + (y - from.y) * t); });
}

Tween* Widget::fadeTo(float alpha, double duration) {
    return tweenFromCurrent(
        this, duration, [this] { return m_alpha; },
        [this, alpha](float from, float t) { setAlpha(from + (alpha - from) * t); });
}

Tween* Widget::curveTo(Vec2 control, Vec2 goal, double duration) {
    return tweenFromCurrent(
        this, duration, [this] { return position(); },
        [this, control, goal](Vec2 from, float t) {
            // A quadratic Bézier curve, which is pulled towards the control point without
            // generally passing through it. At t 0.5 the weights are 0.25, 0.5 and 0.25.
            const Vec2 place = from * ((1 - t) * (1 - t)) + control * (2 * t * (1 - t)) + goal * (t * t);
            setPosition(place.x, place.y);
        });
}

void Widget::setup(const LayoutElement& element) {
    // Text that doesn't start with a number gives 0.
    const auto number = [](const std::string& text) { return std::strtof(text.c_str(), nullptr); };
    const auto yes = [](const std::string& text) { return text == "yes"; };
    m_decoration = m_decoration || element.tag == "image" || element.tag == "movieclip" || element.tag == "text";
    bool visible = true;
    for (const auto& [key, value] : element.attributes) {
        if (key == "name") {
            name = value;
        } else if (key == "at") {
            const Vec2 at = element.pair("at");
            setPosition(at.x, at.y);
        } else if (key == "size") {
            const Vec2 size = element.pair("size");
            setSize(size.x, size.y);
        } else if (key == "scale") {
            setScale(element.pair("scale", {1, 1}));
        } else if (key == "turn") {
            m_rotation = number(value);
        } else if (key == "pivot") {
            const Vec2 pivot = element.pair("pivot");
            // The anchor is read only together with a pivot; without one, it has no effect here.
            setPivot(pivot.x, pivot.y, element.flag("anchor", m_anchored));
        } else if (key == "alpha") {
            m_alpha = number(value);
        } else if (key == "visible") {
            visible = yes(value);
        } else if (key == "touchable") {
            m_touchable = yes(value);
        } else if (key == "grey") {
            m_greyed = yes(value);
        } else if (key == "data") {
            data = value;
        }
    }
    // Read after the loop, when the widget already has its values from the layout, except for
    // visibility.
    m_pages = Pages::read(this, element);
    bool byPages = false;
    if (m_pages) {
        for (Pages::BaseValue& base : m_pages->baseValues) {
            if (base.property != Property::Visible) continue;
            // If pages control the visibility, the layout's value becomes their base value and
            // m_visible stays true, so that it can't keep the widget hidden on a page that shows
            // it.
            base.value.n[0] = visible;
            byPages = true;
        }
    }
    m_visible = visible || byPages;
}

void Widget::controllerChanged(Controller* controller) {
    if (m_pages) m_pages->apply(this, controller);
}

void Widget::applyPages() {
    if (m_pages) m_pages->apply(this, nullptr);
}

// Evaluated on each call, so an image stops being a decoration as soon as it gets a click or touch
// callback.
bool Widget::isDecoration() const {
    return m_decoration && onClick.empty() && onTouchBegin.empty() && onTouchEnd.empty() &&
           !(scrollPane() && scrollPane()->canScroll());
}

// One untouchable group in the chain is enough to block the widget.
bool Widget::takesTouches() const {
    for (const Widget* one = this; one; one = one->m_group)
        if (!one->m_touchable) return false;
    return shown();
}

Widget* Widget::hitTest(Vec2 localPoint) {
    return takesTouches() && localArea().contains(localPoint) ? this : nullptr;
}

void Widget::draw(Canvas& canvas, const Affine& parentToPixels, const DrawStyle& inherited) {
    if (!shown()) return;
    DrawStyle style = inherited;
    // Starts with the widget and goes outwards through its groups. Opacity multiplies, so 0.5
    // inherited, 0.5 own and 0.5 from a group give 0.125. Brightness adds up, the strongest
    // dissolve counts, and the flash of the outermost group that has one wins.
    for (const Widget* one = this; one; one = one->m_group) {
        style.alpha *= one->m_alpha;
        style.grey = style.grey || one->m_greyed;
        style.brightness += one->m_brightness;
        style.dissolve = std::max(style.dissolve, one->m_dissolve);
        if (one->m_flash.a > 0) style.flash = one->m_flash;
    }
    if (style.alpha < 0.002f) return;
    const Affine toPixels = parentToPixels * transformToParent();
    canvas.setTransform(toPixels);
    Material material;
    material.tint = {1, 1, 1, style.alpha};
    material.grey = style.grey ? 1 : 0;
    // Clamped just for the material; drawContent() receives the unclamped sum in the style.
    material.brightness = std::clamp(style.brightness, -1.f, 1.f);
    material.dissolve = style.dissolve;
    material.flash = style.flash;
    canvas.setMaterial(material);
    drawContent(canvas, toPixels, style);
}

}  // namespace engine::ui
