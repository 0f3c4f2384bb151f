#pragma once

#include <algorithm>
#include <memory>
#include <typeinfo>

#include "engine/toolkit/widget.h"

namespace engine::ui {

class Controller;
class ScrollPane;
class Transition;
class PackageComponent;

// A widget with children, controllers and transitions. Packages consist of components. Generated classes (UI_...)
// derive from this class, or from a button, label, progress bar or slider, and find their children in
// ConstructFromXML().
class Component : public Widget {
  public:
    Component();
    ~Component() override;

    const std::vector<Widget*>& children() const { return m_children; }
    int numChildren() const { return static_cast<int>(m_children.size()); }
    Widget* childAt(int index) const;  // null if there is none
    Widget* child(std::string_view name) const;
    // Finds a widget by a path of names, such as "rows/0/title". A number is the index of a child.
    Widget* childByPath(std::string_view path) const;
    // Returns null if there is no such child. Throws if it has another class.
    template <class T>
    T* child(std::string_view name) const;
    int childIndex(const Widget* child) const;  // -1 if it isn't a child of this component
    // Adds a child on top of the others. An existing child is moved there.
    Widget* addChild(Widget* child) { return addChildAt(child, numChildren()); }
    Widget* addChildAt(Widget* child, int index);
    void setChildIndex(Widget* child, int index);
    // Unless `dispose` is true, the child isn't destroyed and can be added elsewhere.
    void removeChild(Widget* child, bool dispose = false);
    bool isAncestorOf(const Widget* other) const;

    const std::vector<Controller*>& controllers() const { return m_controllers; }
    Controller* controller(std::string_view name) const;
    Transition* transition(std::string_view name) const;
    Transition* transitionAt(int index) const;

    // An opaque component also receives taps on its empty areas.
    void setOpaque(bool opaque) {
        m_opaque = opaque;
        m_decoration = !opaque;
    }
    bool opaque() const { return m_opaque; }
    ScrollPane* scrollPane() const override { return m_scrollPane; }
    // Returns where the origin of the children's coordinates is in this component. Scrolling moves it.
    Vec2 contentOffset() const;

    // Raised when the finger is released after moving by more than a fifth of the screen's width along x or y. Passes
    // the whole movement.
    DistinctEvent<Vec2> onSwipe;

    // Returns the component of a package from which this one was built, or null.
    const PackageComponent* packageComponent() const { return m_packageComponent.get(); }
    // Runs once, when all children, controllers and transitions exist.
    virtual void ConstructFromXML() {}

    void setup(const LayoutElement& element) override;
    void controllerChanged(Controller* controller) override;
    Widget* hitTest(Vec2 localPoint) override;
    // Builds this component from its layout in a package.
    void construct(const PackageComponent& item);
    // Also starts the transitions that are marked `auto`.
    void onScreenChanged(bool onScreen) override;
    // Updates groups and the size of scrolled content now, instead of in the next layout phase.
    void ensureBounds() override;

  protected:
    void onDestroy() override;
    void drawContent(Canvas& canvas, const Affine& toPixels, const DrawStyle& style) override;
    void sizeChanged() override;
    // Runs when the children exist. Reads the attributes that only this kind of component has.
    virtual void readOwnAttributes(const LayoutElement& root) {}
    virtual void childrenChanged();
    virtual void childBoundsChanged(Widget* child);
    void shownChanged() override;
    Vec2 clampSize(Vec2 size) const override { return {std::max(size.x, 0.f), std::max(size.y, 0.f)}; }
    bool changesChildren(const Controller* controller) const;
    // Calls ensureBounds() in the next layout phase.
    void requestLayout();
    const std::vector<Widget*>& drawingOrder();

    std::vector<Widget*> m_children;
    std::vector<Controller*> m_controllers;
    std::vector<Transition*> m_transitions;
    ScrollPane* m_scrollPane = nullptr;
    Widget* m_mask = nullptr;
    std::shared_ptr<const PackageComponent> m_packageComponent;
    bool m_opaque = false, m_clips = false, m_onScreen = false;

  private:
    friend class Widget;
    friend class Root;
    Widget* createChild(const LayoutElement& element);
    // The children in drawing order. Only used if one of them has a sorting order.
    std::vector<Widget*> m_sorted;
    bool m_hasSortingOrders = false, m_needsSorting = true, m_layoutRequested = false;
};

[[noreturn]] void throwWrongType(const Component* parent, std::string_view child, const char* expected);

template <class T>
T* Component::child(std::string_view name) const {
    Widget* found = child(name);
    if (!found) return nullptr;
    T* typed = dynamic_cast<T*>(found);
    if (!typed) throwWrongType(this, name, typeid(T).name());
    return typed;
}

}  // namespace engine::ui
