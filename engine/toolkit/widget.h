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
enum class Property;
struct PropertyValue;

// A tap or touch on its way from the innermost widget to its ancestors.
struct TouchEvent {
    Widget* target = nullptr;  // the innermost widget that was hit
    Widget* sender = nullptr;  // the one whose listeners run
    Vec2 position;             // on the root, design units
    std::string link;          // of a rich text, what was touched
    bool stopped = false;
    void stopPropagation() { stopped = true; }
};

// One thing on the screen: it has a place in its parent, a size, looks, and may be tapped. Units are design units, y
// down. Everything set is readable at once, also while a transition drives it. A component destroys its children;
// a widget without parent belongs to whoever made it.
class Widget : public Object {
  public:
    std::string name;
    std::string id;  // within its component's layout
    std::any data;   // free for the game

    Component* parent() const { return m_parent; }
    void removeFromParent();
    void dispose() { destroy(); }

    float x() const { return m_x; }
    float y() const { return m_y; }
    float z() const { return m_z; }  // kept, changes nothing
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
    // In the middle of the parent, or of the root without one.
    virtual void center();
    // As large as the root, also when that changes.
    void makeFullScreen();

    float scaleX() const { return m_scaleX; }
    float scaleY() const { return m_scaleY; }
    void setScale(float x, float y);
    void setScale(Vec2 scale) { setScale(scale.x, scale.y); }
    float rotation() const { return m_rotation; }
    void setRotation(float degrees);
    // Centre of scaling and turning, 0 to 1 each way. Anchored: the position is where the pivot stands.
    void setPivot(float x, float y, bool anchored = false);
    Vec2 pivot() const { return {m_pivotX, m_pivotY}; }
    bool anchored() const { return m_anchored; }

    float alpha() const { return m_alpha; }
    void setAlpha(float alpha) { m_alpha = alpha; }
    bool visible() const { return m_visible; }
    void setVisible(bool visible);
    // Visible by code, by the controllers' pages and with its group; parents don't count.
    bool shown() const { return m_visible && m_shownByPages && m_shownByGroup; }
    // Also all parents, up to the root.
    bool onScreen() const;
    bool touchable() const { return m_touchable; }
    void setTouchable(bool touchable) { m_touchable = touchable; }
    // A look only: taps still arrive.
    bool greyed() const { return m_greyed; }
    void setGreyed(bool greyed) { m_greyed = greyed; }
    // Off: greyed and without taps.
    bool enabled() const { return !m_greyed && m_touchable; }
    void setEnabled(bool enabled);
    // -1 black to 1 white.
    float brightness() const { return m_brightness; }
    void setBrightness(float brightness) { m_brightness = brightness; }
    // Eaten away from 0 whole to 1 gone.
    void setDissolve(float dissolve) { m_dissolve = dissolve; }
    float dissolve() const { return m_dissolve; }
    // Laid over the widget's own shape by its alpha.
    void setFlash(Color color) { m_flash = color; }
    Color flash() const { return m_flash; }

    // Among siblings: higher is drawn later; equal ones in the order of children.
    int sortingOrder() const { return m_sortingOrder; }
    void setSortingOrder(int order);
    Group* group() const { return m_group; }
    void setGroup(Group* group);

    // Own units to the root's and back, and to another widget's.
    Vec2 localToRoot(Vec2 point) const;
    Vec2 rootToLocal(Vec2 point) const;
    Rect localToRoot(const Rect& area) const;
    Vec2 localTo(const Widget* other, Vec2 point) const;
    // Own units to screen pixels and back.
    Vec2 localToScreen(Vec2 point) const;
    Vec2 screenToLocal(Vec2 point) const;
    // Where it stands in the scene's measure: the screen is 10 high, x from its left edge, y up from its top, so what
    // shows has a y of 0 to -10.
    Vec3 worldPosition() const;

    // Common texts, so that code needn't know the kind: the text of a text field, the title of a button or label.
    virtual std::string text() const { return {}; }
    virtual void setText(std::string_view text) {}
    virtual std::string icon() const { return {}; }
    virtual void setIcon(std::string_view url) {}
    virtual void setColor(Color color) {}
    virtual Color color() const { return {}; }

    // A pair of object and method is held once; set() replaces all.
    DistinctEvent<TouchEvent&> onClick;
    DistinctEvent<TouchEvent&> onTouchBegin;
    DistinctEvent<TouchEvent&> onTouchMove;
    DistinctEvent<TouchEvent&> onTouchEnd;
    // As if it had been tapped; greyed or hidden ones too.
    void click();
    // Raised when its place or size changed.
    DistinctEvent<> onMoved;
    DistinctEvent<> onResized;

    // Keeps a distance to another widget, or grows with it: the words of a layout's `relate` (docs/ui-packages.md).
    void relate(Widget* target, std::string_view words);
    void unrelate(Widget* target);

    Tween* moveTo(float x, float y, double duration);
    Tween* scaleTo(float x, float y, double duration);
    Tween* fadeTo(float alpha, double duration);
    // From where it stands to the goal, on a curve pulled by one control point.
    Tween* curveTo(Vec2 control, Vec2 goal, double duration);

    // What the engine itself calls.
    virtual void setup(const LayoutElement& element);
    virtual void controllerChanged(Controller* controller);
    void draw(Canvas& canvas, const Affine& parentToPixels, const struct Look& inherited);
    // The innermost widget here that takes a tap at this point, or null.
    virtual Widget* hitTest(Vec2 localPoint);
    // Pictures and plain texts let a tap through to a button that they lie over, unless somebody listens to them or the
    // finger can scroll them.
    bool isDecoration() const;
    // Its place within the parent, scrolling included.
    Affine toParent() const;
    // What moves its content by the finger, if anything does, the part of it that shows the content, and that content
    // measured anew.
    virtual ScrollPane* scrollPane() const { return nullptr; }
    virtual Rect viewArea() const { return {0, 0, width(), height()}; }
    virtual void ensureBounds() {}
    // What a kind of widget does itself with a tap on it or on something in it, before its listeners hear of it.
    virtual void clicked(TouchEvent& event) {}
    // Came to the screen or left it, with all above.
    virtual void screenChanged(bool onScreen) {}
    // Sets what controllers' pages say, without gliding; once, when its component has been built.
    void applyPages();

  protected:
    Widget() = default;
    ~Widget() override;
    void onDestroy() override;
    // The canvas has the widget's transform and material already, with its alpha in the tint.
    virtual void drawContent(Canvas& canvas, const Affine& toPixels, const struct Look& look) {}
    // After width or height changed.
    virtual void sizeChanged() {}
    // Bounds of the size, where there are any.
    virtual Vec2 limited(Vec2 size) const { return size; }
    // After it was moved, before anybody hears of it.
    virtual void placeChanged(float dx, float dy) {}
    // After shown() changed.
    virtual void shownChanged();
    void setSizeQuietly(float width, float height);
    // The layout says where it stands, too, so no relation holds an edge.
    void setLayoutSize(Vec2 size);
    // Tells listeners, followers, the group and the parent. Whoever uses setSizeQuietly() calls it afterwards.
    void boundsChanged(bool moved, bool resized);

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
    friend class Transition;
    friend PropertyValue readProperty(const Widget* widget, Property property);
    friend void writeProperty(Widget* widget, Property property, const PropertyValue& value);
    struct Pages;
    struct Relations;
    float left() const { return m_anchored ? m_x - m_pivotX * width() : m_x; }
    float top() const { return m_anchored ? m_y - m_pivotY * height() : m_y; }
    void setShownByPages(bool shown);
    void setShownByGroup(bool shown);

    Component* m_parent = nullptr;
    Group* m_group = nullptr;
    Pages* m_pages = nullptr;          // what controllers' pages change
    Relations* m_relations = nullptr;  // what it follows
    // How far relations and groups have moved and stretched it since the layout.
    Vec2 m_shift, m_stretch;
};

// What children take over from their parents while drawing.
struct Look {
    float alpha = 1;
    bool grey = false;
    float brightness = 0, dissolve = 0;
    Color flash{1, 1, 1, 0};
};

}  // namespace engine::ui

namespace ui = engine::ui;
