#pragma once

#include <functional>

#include "engine/toolkit/component.h"

namespace engine {
struct PointerEvent;
}

namespace engine::ui {

class Window;

// The root of all widgets. It holds the windows and pop-ups, and is always drawn above the scene. Its scale is the
// smaller of screen width / 1080 and screen height / 1920. Its size is that of the screen divided by the scale, and its
// top left corner is (0, 0).
class Root : public Component {
  public:
    static Root& inst();
    // Connects touches, layout and drawing to the frame loop. Must be called after the device is open.
    static void start();
    // Destroys all widgets. Must be called before the program ends.
    static void end();

    // Screen pixels per design unit.
    float scale() const { return m_scale; }
    void fitScreen();

    Window* topWindow() const;
    // Shows a widget that closes when the player touches anything else. It appears below `target`, or near the finger
    // if there is no target.
    void showPopup(Widget* popup, Widget* target = nullptr);

    // Returns the widget that takes a touch at this point (in screen pixels). That is a widget that reacts to taps, or
    // else the window around the touched picture or text. Returns null if the touch belongs to the scene.
    Widget* touchTarget(Vec2 screenPoint);
    // Returns whether a finger is down that touched the UI first, and not the scene.
    bool hasActiveTouch() const { return static_cast<bool>(m_touchedWidget); }

    // Returns whether a tap on the widget's centre would reach it, because no other widget is above.
    bool canTap(const Widget* widget);
    // Taps the widget's centre. Returns false if another widget is above. For tests.
    bool tap(Widget* widget);

    // Handles a click: first the innermost button's own action, then the listeners of the widget and its ancestors.
    static void dispatchClick(Widget* widget, TouchEvent& event);
    // Plays the sounds that buttons and transitions name. Set by the game, which knows the player's volume.
    static std::function<void(const std::string& name)>& soundPlayer();
    // The components whose ensureBounds() runs in the next layout phase.
    static std::vector<Ref<Component>>& layoutQueue();

    // Draws a widget without its parents, for example to make a picture of it.
    static void drawWidget(Widget* widget, Canvas& canvas, const Affine& toPixels);

  private:
    Root();
    ~Root() override;
    void press(Vec2 point);
    void drag(Vec2 point);
    void release(Vec2 point);
    void handlePointer(const PointerEvent& event);
    void hidePopup(Widget* popup);
    void layout();
    void paint();
    void childrenChanged() override;
    Widget* hitTest(Vec2 point) override;
    // Returns whether the widget or one of its ancestors reacts to taps.
    bool takesTaps(const Widget* hit) const;
    Widget* touchOwner(Widget* hit) const;
    float m_scale = 1;
    std::vector<Ref<Widget>> m_popups;
    Ref<Widget> m_touchedWidget;
    struct Touch;
    Touch* m_touch;
};

}  // namespace engine::ui
