/*
 * Builds a tree of widgets from the layout in a package and then keeps its children, screen state,
 * drawing and touches in order. construct() creates controllers, children, groups, relations and
 * transitions in that order, since later steps look up the results of earlier ones. setup() then
 * applies what the place of use sets. Changes to the children of a scrolling component queue a
 * layout, in which the content is measured again. Drawing and hit tests use the same order of
 * children from opposite ends.
 */
#include "engine/toolkit/component.h"

#include <algorithm>
#include <cstdlib>
#include <stdexcept>

#include "engine/base/log.h"
#include "engine/base/split.h"
#include "engine/render/canvas.h"
#include "engine/toolkit/controller.h"
#include "engine/toolkit/graph.h"
#include "engine/toolkit/group.h"
#include "engine/toolkit/image.h"
#include "engine/toolkit/input_field.h"
#include "engine/toolkit/layout.h"
#include "engine/toolkit/list.h"
#include "engine/toolkit/loader.h"
#include "engine/toolkit/package.h"
#include "engine/toolkit/pages.h"
#include "engine/toolkit/root.h"
#include "engine/toolkit/scroll_pane.h"
#include "engine/toolkit/text_field.h"
#include "engine/toolkit/transition.h"

namespace engine::ui {

void throwWrongType(const Component* parent, std::string_view child, const char* expected) {
    throw std::runtime_error("child " + std::string(child) + " of " + parent->name + " is not a " + expected);
}

Component::Component() {
    // A new component doesn't hold on to touches: hitTest() prefers other hits below it until
    // setOpaque(true) clears this flag.
    m_decoration = true;
}
Component::~Component() = default;

void Component::onDestroy() {
    Widget::onDestroy();
    // Keep the lists as they are, because running code may still use them until the frame ends.
    const std::vector<Widget*> children = m_children;
    // Goes through a copy, so the loop stays valid if destroying a child changes m_children.
    for (Widget* one : children) one->destroy();
    for (Transition* one : m_transitions) one->destroy();
    for (Controller* one : m_controllers) one->destroy();
    if (m_scrollPane) m_scrollPane->destroy();
}

// ---- Children

Widget* Component::childAt(int index) const {
    return index >= 0 && index < numChildren() ? m_children[static_cast<size_t>(index)] : nullptr;
}

// Names needn't be unique. The first match in child order wins, not the one drawn on top.
Widget* Component::child(std::string_view name) const {
    for (Widget* one : m_children)
        if (one->name == name) return one;
    return nullptr;
}

// For "rows/0/title", this finds "rows", then its child named "0" or else its first child, and in
// that "title". Returns null as soon as a step finds nothing, or if a step before the last has no
// children to search.
Widget* Component::childByPath(std::string_view path) const {
    const Component* at = this;
    while (at) {
        const size_t slash = path.find('/');
        const std::string_view first = path.substr(0, slash);
        Widget* found = at->child(first);
        if (!found && !first.empty() && first.find_first_not_of("0123456789") == std::string_view::npos)
            found = at->childAt(std::atoi(std::string(first).c_str()));
        if (slash == std::string_view::npos || !found) return found;
        path.remove_prefix(slash + 1);
        at = dynamic_cast<Component*>(found);
        // A path goes straight through a loader into the component that it has loaded. If there is
        // none, the loop ends.
        if (const auto* loader = dynamic_cast<Loader*>(found)) at = loader->component();
    }
    return nullptr;
}

int Component::childIndex(const Widget* child) const {
    const auto found = std::ranges::find(m_children, child);
    return found == m_children.end() ? -1 : static_cast<int>(found - m_children.begin());
}

// Returns the child even if it was refused, so the result doesn't tell whether it was added.
Widget* Component::addChildAt(Widget* child, int index) {
    if (!child || child->isDestroyed() || child == this) return child;
    // A cycle of parents would make loops such as the one in isAncestorOf() run forever.
    if (const auto* component = dynamic_cast<Component*>(child); component && component->isAncestorOf(this)) {
        Log::error(child->name + " can't be added to " + name + ", which is one of its descendants");
        return child;
    }
    if (child->m_parent == this) {
        // When addChild() is called for an existing child, the index is one too high, and
        // setChildIndex() clamps it to the last place.
        setChildIndex(child, index);
        return child;
    }
    child->removeFromParent();
    index = std::clamp(index, 0, numChildren());
    m_children.insert(m_children.begin() + index, child);
    child->m_parent = this;
    // Removing the child doesn't clear this flag. From then on, drawingOrder() uses the sorted
    // copy.
    m_hasSortingOrders = m_hasSortingOrders || child->sortingOrder() != 0;
    m_needsSorting = true;
    // If this component was destroyed earlier in this frame, destroy the new child, too.
    if (isDestroyed()) {
        child->destroy();
        return child;
    }
    childrenChanged();
    if (m_onScreen && child->shown()) child->onScreenChanged(true);
    return child;
}

// The index counts without the child itself. Moving A to 1 in A, B, C first leaves B, C and then
// gives B, A, C.
void Component::setChildIndex(Widget* child, int index) {
    const int now = childIndex(child);
    if (now < 0) return;
    index = std::clamp(index, 0, numChildren() - 1);
    if (index == now) return;
    m_children.erase(m_children.begin() + now);
    m_children.insert(m_children.begin() + index, child);
    m_needsSorting = true;
    childrenChanged();
}

void Component::removeChild(Widget* child, bool dispose) {
    // A child of another parent is left alone, and isn't destroyed even if `dispose` is true.
    if (!child || child->m_parent != this) return;
    std::erase(m_children, child);
    m_needsSorting = true;
    child->m_parent = nullptr;
    if (m_onScreen) child->onScreenChanged(false);
    childrenChanged();
    if (dispose) child->destroy();
}

// A component isn't its own ancestor, so addChildAt() checks that case separately.
bool Component::isAncestorOf(const Widget* other) const {
    for (const Widget* one = other; one; one = one->m_parent)
        if (one->m_parent == this) return true;
    return false;
}

// Returns a reference to a member list, so a caller that may change the children while looping
// needs a copy. The sort is stable: children with the orders 0, 5, 0 are drawn as first, third,
// second.
const std::vector<Widget*>& Component::drawingOrder() {
    if (!m_hasSortingOrders) return m_children;
    if (m_needsSorting) {
        m_sorted = m_children;
        std::ranges::stable_sort(m_sorted, {}, &Widget::sortingOrder);
        m_needsSorting = false;
    }
    return m_sorted;
}

void Component::childrenChanged() {
    if (m_scrollPane) requestLayout();
}

void Component::childBoundsChanged(Widget* child) {
    if (m_scrollPane) requestLayout();
}

void Component::requestLayout() {
    // Keeps the component from being queued again while a request is pending.
    if (m_layoutRequested) return;
    m_layoutRequested = true;
    Root::layoutQueue().emplace_back(this);
}

void Component::ensureBounds() {
    // Only groups outside other groups are updated from here.
    for (Widget* one : m_children)
        if (auto* group = dynamic_cast<Group*>(one); group && !group->group()) group->ensureBounds();
    if (!m_scrollPane) return;
    // The content reaches from 0 to the farthest right and bottom edges of shown children.
    // Children at x = 10 with width 100 and at x = 200 with width 50 give a width of 250.
    float width = 0, height = 0;
    for (const Widget* one : m_children) {
        if (!one->shown()) continue;
        width = std::max(width, one->left() + one->width());
        height = std::max(height, one->top() + one->height());
    }
    m_scrollPane->setContentSize(width, height);
}

// ---- Controllers and transitions

Controller* Component::controller(std::string_view name) const {
    for (Controller* one : m_controllers)
        if (one->name() == name) return one;
    return nullptr;
}

Transition* Component::transition(std::string_view name) const {
    for (Transition* one : m_transitions)
        if (one->name() == name) return one;
    return nullptr;
}

Transition* Component::transitionAt(int index) const {
    return index >= 0 && index < static_cast<int>(m_transitions.size()) ? m_transitions[static_cast<size_t>(index)]
                                                                        : nullptr;
}

// A change of an own controller goes to the children. A change of another component's controller
// affects this component only as a widget and isn't passed further down.
void Component::controllerChanged(Controller* controller) {
    if (controller->owner() != this) {
        Widget::controllerChanged(controller);
        return;
    }
    // Uses an index because a child's reaction may change the list, which would invalidate
    // iterators.
    for (size_t i = 0; i < m_children.size(); ++i) m_children[i]->controllerChanged(controller);
}

// Looks only at direct children. Both kinds of link count: properties that change with the page,
// and conditions on it.
bool Component::changesChildren(const Controller* controller) const {
    for (const Widget* one : m_children) {
        if (!one->m_pages) continue;
        for (const Pages::Change& change : one->m_pages->changes)
            if (change.controller.get() == controller) return true;
        for (const Pages::Condition& condition : one->m_pages->conditions)
            if (condition.controller.get() == controller) return true;
    }
    return false;
}

// ---- Construction

Widget* Component::createChild(const LayoutElement& element) {
    const std::string& tag = element.tag;
    if (tag == "image") return new Image;
    if (tag == "text") return new TextField;
    if (tag == "richtext") return new RichTextField;
    if (tag == "graph") return new Graph;
    if (tag == "group") return new Group;
    if (tag == "list") return new List;
    if (tag == "input") return new InputField;
    if (tag == "movieclip") return new MovieClip;
    if (tag == "loader") return Loader::factory() ? Loader::factory()() : new Loader;
    if (tag == "component" || tag == "button" || tag == "label" || tag == "progressbar" || tag == "slider")
        return Package::createObjectFromUrl(element.text("component"));
    element.logError("unknown element <" + tag + ">");
    return nullptr;
}

// Digits are an index unless a page has that name. "2" selects the page named "2" if there is one,
// otherwise the page with index 2.
static void selectPage(Controller* controller, const std::string& page) {
    if (!page.empty() && page.find_first_not_of("0123456789") == std::string::npos && !controller->hasPage(page))
        controller->setSelectedIndex(std::atoi(page.c_str()));
    else
        controller->setSelectedPage(page);
}

void Component::construct(const PackageComponent& item) {
    // Counts nested calls, since creating a child component constructs it in turn. A layout that
    // contains itself would otherwise recurse until the stack is full. The destructor lowers the
    // count even when an exception is thrown.
    static int depth = 0;
    struct Depth {
        Depth() { ++depth; }
        ~Depth() { --depth; }
    } const inside;
    if (depth > 50) throw std::runtime_error("layout: " + item.file + " contains itself");

    // Shares ownership, so the package's component stays alive as long as this one.
    m_packageComponent = item.shared_from_this();
    name = item.name;
    const LayoutElement& root = *item.layout();
    const Vec2 size = root.pair("size"), pivot = root.pair("pivot");
    setSizeSilently(size.x, size.y);
    m_pivotX = pivot.x;
    m_pivotY = pivot.y;
    if (root.has("opaque")) setOpaque(root.flag("opaque"));
    const std::string overflow = root.text("overflow");
    m_clips = overflow == "hidden" || overflow == "scroll";
    if (overflow == "scroll") {
        const std::string way = root.text("scroll", "vertical");
        m_scrollPane = new ScrollPane(this, way != "vertical", way != "horizontal");
    }

    // Controllers come first, because children look them up during their setup, as a linked button
    // does.
    for (const LayoutElement& element : root.children) {
        if (element.tag != "controller") continue;
        auto* controller = new Controller(this, element.text("name"), splitText(element.text("pages"), ','));
        m_controllers.push_back(controller);
        if (element.has("page")) selectPage(controller, element.text("page"));
    }

    // Create all children first, because groups and relations may refer to later ones.
    std::vector<std::pair<Widget*, const LayoutElement*>> made;
    for (const LayoutElement& element : root.children) {
        if (element.tag == "controller" || element.tag == "transition") continue;
        Widget* child = createChild(element);
        if (!child) continue;
        // The parent must be set before setup(), which may search the ancestors.
        child->m_parent = this;
        m_children.push_back(child);
        child->setup(element);
        made.emplace_back(child, &element);
    }
    for (const auto& [child, element] : made) {
        const std::string* group = element->find("group");
        if (!group || group->empty()) continue;
        if (auto* found = dynamic_cast<Group*>(this->child(*group)))
            child->setGroup(found);
        else
            element->logError("there is no group \"" + *group + "\"");
    }
    // Groups need their bounds before the relations are set, because a relation can name a group
    // as its target.
    for (Widget* one : m_children)
        if (auto* group = dynamic_cast<Group*>(one); group && !group->group()) group->ensureBounds();
    for (const auto& [child, element] : made) {
        for (const std::string& rule : splitText(element->text("relate"), ';')) {
            const std::vector<std::string> parts = splitText(rule, ':');
            // A rule has the form "target:relation". "parent" stands for this component, even if a
            // child has that name.
            Widget* target = parts.size() != 2 ? nullptr : parts[0] == "parent" ? this : this->child(parts[0]);
            if (target)
                child->relate(target, parts[1]);
            else
                element->logError("there is no child for \"" + rule + "\"");
        }
    }
    // Translate the texts after the relations are set, as these decide in which direction a field grows.
    for (const auto& [child, element] : made) {
        const std::string* text = Package::translatedText(item, child->name);
        if (!text) continue;
        // Translate only the prompt of an input field: its text is written by the player.
        if (auto* input = dynamic_cast<InputField*>(child))
            input->setPrompt(*text);
        else
            child->setText(*text);
    }
    // If no child has this name, the mask stays null and the content is drawn without one.
    if (const std::string* mask = root.find("mask")) m_mask = child(*mask);
    for (const LayoutElement& element : root.children)
        if (element.tag == "transition") m_transitions.push_back(new Transition(this, element));

    // The order matters. Own attributes need the controllers and children. Pages may then hide
    // children, which ensureBounds() leaves out when it measures. ConstructFromXML() comes last,
    // so that derived classes find everything finished.
    readOwnAttributes(root);
    for (Widget* one : m_children) one->applyPages();
    if (m_scrollPane) ensureBounds();
    ConstructFromXML();
}

// Runs after construct(), so pages given here, such as "tab:1;state:off", replace the start pages
// of the layout.
void Component::setup(const LayoutElement& element) {
    Widget::setup(element);
    for (const std::string& rule : splitText(element.text("pages"), ';')) {
        const std::vector<std::string> parts = splitText(rule, ':');
        Controller* found = parts.size() == 2 ? controller(parts[0]) : nullptr;
        if (found)
            selectPage(found, parts[1]);
        else
            element.logError("there is no controller for \"" + rule + "\"");
    }
}

// ---- Screen

void Component::shownChanged() {
    Widget::shownChanged();
    // A child of a component that is off screen stays off screen, whether it is shown or not.
    if (m_parent && m_parent->m_onScreen) onScreenChanged(shown());
}

void Component::onScreenChanged(bool onScreen) {
    // Repeated calls do nothing, so automatic transitions start once per appearance.
    if (onScreen == m_onScreen) return;
    // Set before the loop, so that a child added meanwhile is told by addChildAt().
    m_onScreen = onScreen;
    if (onScreen)
        for (Transition* one : m_transitions) one->playIfAuto();
    const std::vector<Widget*> children = m_children;
    // Skips children that were removed from this component while the copy was processed.
    for (Widget* one : children)
        if (one->parent() == this) one->onScreenChanged(onScreen && one->shown());
}

void Component::sizeChanged() {
    if (m_scrollPane) requestLayout();
}

Vec2 Component::contentOffset() const {
    return m_scrollPane ? m_scrollPane->offset() : Vec2{};
}

void Component::drawContent(Canvas& canvas, const Affine& toPixels, const DrawStyle& style) {
    if (m_clips) canvas.pushClip(localArea());
    const bool masked = m_mask && m_mask->shown();
    if (masked) {
        // The mask is placed by its own transform. If it isn't an image, only its area is passed,
        // without a picture.
        canvas.setTransform(toPixels * m_mask->transformToParent());
        const Picture* picture = nullptr;
        if (const auto* image = dynamic_cast<Image*>(m_mask)) picture = image->picture();
        canvas.pushMask(picture, m_mask->localArea());
    }
    const Vec2 offset = contentOffset();
    const std::vector<Widget*>& order = drawingOrder();
    for (size_t i = 0; i < order.size(); ++i) {
        Widget* one = order[i];
        if (masked && one == m_mask) continue;
        // Skip children that are out of view. Their content may reach beyond their bounds, by up to their own size.
        if (m_scrollPane && one->m_rotation == 0 && one->m_scaleX == 1 && one->m_scaleY == 1) {
            // In a view 500 wide, an unscaled child 100 wide is skipped if its x is above 600 or
            // below -200. Rotated or scaled children are always drawn, because their width and
            // height don't tell how far they reach.
            const float w = one->width(), h = one->height(), x = one->left() + offset.x, y = one->top() + offset.y;
            if (x > width() + w || y > height() + h || x + 2 * w < 0 || y + 2 * h < 0) continue;
        }
        one->draw(canvas, toPixels, style);
    }
    // Must mirror the pushes above: the mask went on last and comes off first.
    if (masked) canvas.popMask();
    if (m_clips) canvas.popClip();
}

// Searches from the topmost child down. A hit on mere decoration is only remembered, so that a
// button under an ornament still gets the touch. The component itself is the last resort, and only
// if it is opaque, scrolls or listens for swipes.
Widget* Component::hitTest(Vec2 localPoint) {
    const bool inside = localArea().contains(localPoint);
    // Clipped content can't be touched outside the area. Without clipping, children that reach
    // beyond it still can.
    if (!takesTouches() || (m_clips && !inside)) return nullptr;

    Widget* weak = nullptr;
    const std::vector<Widget*> order = drawingOrder();
    for (size_t i = order.size(); i-- > 0;) {
        Widget* child = order[i];
        if (!child->shown() || child == m_mask) continue;
        Widget* hit = child->hitTest(child->transformToParent().inverse() * localPoint);
        if (!hit) continue;
        bool decoration = true;
        // A hit counts as decoration only if it and all its parents below this component do. A
        // text within an opaque button therefore counts as a real hit.
        for (const Widget* one = hit; one && one != this; one = one->parent())
            decoration = decoration && one->isDecoration();
        if (!decoration) return hit;
        // Keeps the topmost decoration for the case that nothing better lies below.
        if (!weak) weak = hit;
    }
    if (weak) return weak;
    return inside && (m_opaque || m_scrollPane || !onSwipe.empty()) ? this : nullptr;
}

}  // namespace engine::ui
