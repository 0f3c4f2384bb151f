#pragma once

#include <any>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/action.h"
#include "engine/base/math.h"
#include "engine/scene/tween.h"

namespace engine {
class Canvas;
class LayoutElement;
}  // namespace engine

namespace engine::ui {

class Component;
class Controller;
class Group;
class ScrollPane;
class Widget;

// A tap or touch. The touched widget's listeners run first, then those of its ancestors.
struct TouchEvent {
    Widget* target = nullptr;  // the innermost widget under the finger
    Widget* sender = nullptr;  // the widget whose listeners are running
    Vec2 position;             // in the root's coordinates
    std::string link;          // target of the link that was tapped in a rich text
};

// The base class of everything in the UI. A widget has a position in its parent, a size and a look, and can be tapped.
// Coordinates are in design units, with y pointing down. A component destroys its children; a widget without a parent
// must be destroyed by the code that created it.
class Widget : public Object {
  public:
    std::string name;
    std::any data;  // for the game; layouts can set it to a std::string

    Component* parent() const { return m_parent; }
    void removeFromParent();
    void dispose() { destroy(); }

    float x() const { return m_x; }
    float y() const { return m_y; }
    float z() const { return m_z; }  // only passed on by worldPosition()
    void setX(float x) { setPosition(x, m_y); }
    void setY(float y) { setPosition(m_x, y); }
    void setPosition(float x, float y);
    void setPosition(float x, float y, float z);
    Vec2 position() const { return {m_x, m_y}; }

    virtual float width() const { return m_width; }
    virtual float height() const { return m_height; }
    void setWidth(float width) { setSize(width, height()); }
    void setHeight(float height) { setSize(width(), height); }
    void setSize(float width, float height);
    // Centres the widget in its parent, or in the root if it has no parent.
    virtual void center();
    // Gives the widget the size of the root, now and whenever that changes.
    void makeFullScreen();

    float scaleX() const { return m_scaleX; }
    float scaleY() const { return m_scaleY; }
    void setScale(float x, float y);
    void setScale(Vec2 scale) { setScale(scale.x, scale.y); }
    float rotation() const { return m_rotation; }
    void setRotation(float degrees);
    // Sets the centre of scaling and rotation, from 0 to 1 of width and height. The position of an anchored widget is
    // that of its pivot instead of its top left corner.
    void setPivot(float x, float y, bool anchored = false);
    Vec2 pivot() const { return {m_pivotX, m_pivotY}; }
    bool anchored() const { return m_anchored; }

    float alpha() const { return m_alpha; }
    void setAlpha(float alpha) { m_alpha = alpha; }
    bool visible() const { return m_visible; }
    void setVisible(bool visible);
    // Returns whether setVisible(), the controllers' pages and the group all allow the widget to be seen. Hidden
    // parents don't count.
    bool shown() const { return m_visible && m_shownByPages && m_shownByGroup; }
    // Returns whether the widget and all its parents are shown.
    bool onScreen() const;
    bool touchable() const { return m_touchable; }
    void setTouchable(bool touchable) { m_touchable = touchable; }
    // Greyed widgets still receive taps.
    bool greyed() const { return m_greyed; }
    void setGreyed(bool greyed) { m_greyed = greyed; }
    // A disabled widget is greyed and can't be tapped.
    bool enabled() const { return !m_greyed && m_touchable; }
    void setEnabled(bool enabled);
    // From -1 (black) to 1 (white).
    float brightness() const { return m_brightness; }
    void setBrightness(float brightness) { m_brightness = brightness; }
    // Progress of an effect in which the widget dissolves: from 0 (intact) to 1 (gone).
    void setDissolve(float dissolve) { m_dissolve = dissolve; }
    float dissolve() const { return m_dissolve; }
    // Colours the widget's own shape. The colour's alpha is the strength of the effect.
    void setFlash(Color color) { m_flash = color; }
    Color flash() const { return m_flash; }

    // Siblings with a higher order are drawn later, that is, on top. Equal ones are drawn in the order of children().
    int sortingOrder() const { return m_sortingOrder; }
    void setSortingOrder(int order);
    Group* group() const { return m_group; }
    void setGroup(Group* group);

    // Convert between the widget's own coordinates and those of the root or another widget.
    Vec2 localToRoot(Vec2 point) const;
    Vec2 rootToLocal(Vec2 point) const;
    Rect localToRoot(const Rect& area) const;
    Vec2 localToWidget(const Widget* other, Vec2 point) const;
    // Convert between the widget's own coordinates and screen pixels.
    Vec2 localToScreen(Vec2 point) const;
    Vec2 screenToLocal(Vec2 point) const;
    // Returns the widget's position in the scene. There the screen is 10 units high, its top left corner is (0, 0), and
    // y points up: the y of a visible point is between 0 and -10.
    Vec3 worldPosition() const;

    // Text and icon, for code that doesn't know the widget's class. A button or label has those of its children "title"
    // and "icon".
    virtual std::string text() const { return {}; }
    virtual void setText(std::string_view text) {}
    virtual std::string icon() const { return {}; }
    virtual void setIcon(std::string_view url) {}
    virtual void setColor(Color color) {}
    virtual Color color() const { return {}; }
    virtual void setFontSize(float size) {}
    virtual float fontSize() const { return 0; }

    // These events keep only one of several equal listeners. set() replaces all listeners.
    DistinctEvent<TouchEvent&> onClick;
    DistinctEvent<TouchEvent&> onTouchBegin;
    DistinctEvent<TouchEvent&> onTouchEnd;
    // Acts like a tap on the widget, even if it is greyed or hidden.
    void click();
    DistinctEvent<> onResized;

    // Ties the widget's position or size to another widget. The rules, such as "right, width", are those of the
    // attribute `relate` in layouts (docs/ui-packages.md).
    void relate(Widget* target, std::string_view rules);
    void unrelate(Widget* target);

    Tween* moveTo(float x, float y, double duration);
    Tween* scaleTo(float x, float y, double duration);
    Tween* fadeTo(float alpha, double duration);
    // Moves the widget to `goal` along a quadratic Bézier curve.
    Tween* curveTo(Vec2 control, Vec2 goal, double duration);

    // The following functions are called by the toolkit itself.
    virtual void setup(const LayoutElement& element);
    virtual void controllerChanged(Controller* controller);
    void draw(Canvas& canvas, const Affine& parentToPixels, const struct DrawStyle& inherited);
    // Returns the innermost widget at this point that accepts touches, or null.
    virtual Widget* hitTest(Vec2 localPoint);
    // Returns whether taps go through the widget to a button below. Taps go through pictures and plain texts, unless
    // these have listeners or can be scrolled.
    bool isDecoration() const;
    // Returns the transform from the widget's coordinates to its parent's, including scrolling.
    Affine transformToParent() const;
    // Returns null if the widget can't scroll its content.
    virtual ScrollPane* scrollPane() const { return nullptr; }
    // Returns the widget's area in its own coordinates.
    Rect localArea() const { return {0, 0, width(), height()}; }
    // The position and size without what relations and groups have added since the layout was read. Pages and
    // transitions read and set these values.
    Vec2 layoutPosition() const { return position() - m_shift; }
    void setLayoutPosition(Vec2 position) { setPosition(position.x + m_shift.x, position.y + m_shift.y); }
    Vec2 layoutSize() const { return Vec2{width(), height()} - m_stretch; }
    void setLayoutSize(Vec2 size);
    // Updates the size of the content now, instead of in the next layout phase.
    virtual void ensureBounds() {}
    // The widget's own reaction to a tap on itself or a child. Runs before the onClick listeners.
    virtual void handleClick(TouchEvent& event) {}
    // Runs when onScreen() has changed.
    virtual void onScreenChanged(bool onScreen) {}
    // Gives the widget its look for the selected pages, without animation. Runs once, after the component is built.
    void applyPages();

  protected:
    Widget() = default;
    ~Widget() override;
    void onDestroy() override;
    // Draws the widget. The canvas already has its transform and its material.
    virtual void drawContent(Canvas& canvas, const Affine& toPixels, const struct DrawStyle& style) {}
    // Runs before listeners and other widgets are notified of the new size.
    virtual void sizeChanged() {}
    virtual Vec2 clampSize(Vec2 size) const { return size; }
    // Runs before listeners and other widgets are notified of the new position.
    virtual void positionChanged(float dx, float dy) {}
    virtual void shownChanged();
    // Sets the size without notifying anybody. Call notifyBoundsChanged() afterwards.
    void setSizeSilently(float width, float height);
    // Notifies listeners, related widgets, the group and the parent.
    void notifyBoundsChanged(bool resized);

    float m_x = 0, m_y = 0, m_z = 0, m_width = 0, m_height = 0;
    float m_scaleX = 1, m_scaleY = 1, m_rotation = 0, m_pivotX = 0, m_pivotY = 0, m_alpha = 1;
    float m_brightness = 0, m_dissolve = 0;
    Color m_flash{1, 1, 1, 0};
    int m_sortingOrder = 0;
    bool m_anchored = false, m_visible = true, m_shownByPages = true, m_shownByGroup = true;
    bool m_touchable = true, m_greyed = false, m_decoration = false;

  private:
    friend class Component;
    friend class Group;
    struct Pages;
    struct Relations;
    float left() const { return m_anchored ? m_x - m_pivotX * width() : m_x; }
    float top() const { return m_anchored ? m_y - m_pivotY * height() : m_y; }
    // Changes one of the three values that shown() depends on.
    void setShownFlag(bool& flag, bool value);
    // Returns whether touches can reach the widget: it is shown, and neither it nor its groups let touches through.
    bool takesTouches() const;

    Component* m_parent = nullptr;
    Group* m_group = nullptr;
    Pages* m_pages = nullptr;          // null if no page changes this widget
    Relations* m_relations = nullptr;  // null if the widget has no relations
    // The distance by which relations and groups have moved the widget, and the size that they have added to it.
    Vec2 m_shift, m_stretch;
};

// Drawing properties that children inherit from their parents.
struct DrawStyle {
    float alpha = 1;
    bool grey = false;
    float brightness = 0, dissolve = 0;
    Color flash{1, 1, 1, 0};
};

}  // namespace engine::ui

namespace ui = engine::ui;
