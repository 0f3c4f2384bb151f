#pragma once

#include <memory>
#include <typeinfo>

#include "engine/toolkit/widget.h"

namespace engine::ui {

class Controller;
class ScrollPane;
class Transition;
class PackageItem;

// A widget with children, controllers and transitions; what packages are made of. Generated classes (UI_...) derive
// from it or from a button, label, bar or slider, and bind their children in ConstructFromXML.
class Component : public Widget {
  public:
    Component();
    ~Component() override;

    const std::vector<Widget*>& children() const { return m_children; }
    int numChildren() const { return static_cast<int>(m_children.size()); }
    Widget* childAt(int index) const;  // null outside the range
    Widget* child(std::string_view name) const;
    // By a path of names with '/'; list rows by their index.
    Widget* childByPath(std::string_view path) const;
    template <class T>
    T* child(std::string_view name) const;
    int childIndex(const Widget* child) const;  // -1 when it isn't one
    // One that is here already moves to the end.
    Widget* addChild(Widget* child) { return addChildAt(child, numChildren()); }
    Widget* addChildAt(Widget* child, int index);
    void setChildIndex(Widget* child, int index);
    // The child lives on without parent, unless it is disposed.
    void removeChild(Widget* child, bool dispose = false);
    void removeChildren(bool dispose = false);
    bool isAncestorOf(const Widget* other) const;

    const std::vector<Controller*>& controllers() const { return m_controllers; }
    Controller* controller(std::string_view name) const;
    Transition* transition(std::string_view name) const;
    Transition* transitionAt(int index) const;

    // Empty areas take taps.
    void setOpaque(bool opaque) {
        m_opaque = opaque;
        m_decoration = !opaque;
    }
    bool opaque() const { return m_opaque; }
    ScrollPane* scrollPane() const override { return m_scrollPane; }
    // What the margins leave free; children's places begin at its corner.
    Rect viewArea() const override;
    // Where children's places begin, scrolled as it is.
    Vec2 contentOffset() const;

    // A quick stroke over the component: once, on release, when the finger moved further than a fifth of the screen's
    // width along x or y; gives the whole way.
    DistinctEvent<Vec2> onSwipe;

    // The package item it was built from, or null.
    const PackageItem* item() const { return m_item; }
    // Runs once, after all children exist.
    virtual void ConstructFromXML() {}

    void setup(const LayoutElement& element) override;
    void controllerChanged(Controller* controller) override;
    Widget* hitTest(Vec2 localPoint) override;
    // Builds the children from the item's layout; packages call it.
    void construct(const PackageItem& item);
    // Starts transitions that begin by themselves.
    void screenChanged(bool onScreen) override;
    // Brings groups, relations and scroll bounds up to date now.
    void ensureBounds() override;

  protected:
    void onDestroy() override;
    void drawContent(Canvas& canvas, const Affine& toPixels, const Look& look) override;
    void sizeChanged() override;
    virtual void constructed(const LayoutElement& root) {}
    virtual void childrenChanged();
    virtual void childBoundsChanged(Widget* child);
    void shownChanged() override;
    Vec2 limited(Vec2 size) const override;
    // Whether some page of it changes a child.
    bool changesChildren(const Controller* controller) const;
    // Has ensureBounds() called in this frame's layout phase.
    void layoutLater();
    // Children in the order in which they are drawn.
    const std::vector<Widget*>& drawingOrder();

    std::vector<Widget*> m_children;
    std::vector<Controller*> m_controllers;
    std::vector<Transition*> m_transitions;
    ScrollPane* m_scrollPane = nullptr;
    Widget* m_mask = nullptr;
    const PackageItem* m_item = nullptr;
    Rect m_margin;         // left, top, right, bottom
    Vec2 m_least, m_most;  // bounds of the size; 0: none
    bool m_opaque = false, m_clips = false, m_maskInverted = false, m_onScreen = false;

  private:
    friend class Widget;
    friend class Root;
    Widget* make(const LayoutElement& element);
    // Filled only while some child has a sorting order of its own.
    std::vector<Widget*> m_sorted;
    bool m_hasOrders = false, m_sortedOld = true, m_layoutAsked = false;
};

// A child of the wrong kind is an error at construction; a missing one is null.
[[noreturn]] void wrongKind(const Component* parent, std::string_view child, const char* expected);

template <class T>
T* Component::child(std::string_view name) const {
    Widget* found = child(name);
    if (!found) return nullptr;
    T* typed = dynamic_cast<T*>(found);
    if (!typed) wrongKind(this, name, typeid(T).name());
    return typed;
}

}  // namespace engine::ui
