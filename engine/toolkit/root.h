#pragma once

#include <functional>

#include "engine/toolkit/component.h"

namespace engine {
struct PointerEvent;
}

namespace engine::ui {

class Window;

// The whole screen's UI: windows and pop-ups in their order. Its top left is (0, 0); the scale is the smaller of screen
// width / 1080 and height / 1920, the size is the screen's over it. It is drawn always, above the scene.
class Root : public Component {
  public:
    static Root& inst();
    // Hooks touches, transitions, layout and drawing into the frame loop; once, after the device is open.
    static void start();
    // Destroys all widgets, before the program ends.
    static void end();

    // Pixels a design unit.
    float scale() const { return m_scale; }
    void fitScreen();

    void showWindow(Window* window);
    void hideWindow(Window* window);
    void hideWindowImmediately(Window* window, bool dispose = false);
    void bringToFront(Window* window);
    Window* topWindow() const;
    // Closes at a touch outside. Without a place it stands below the target, or where the finger is.
    void showPopup(Widget* popup, Widget* target = nullptr);
    void hidePopup(Widget* popup = nullptr);
    bool hasPopup() const;

    // The widget under a point (screen pixels) that takes taps, or the window over whose pictures and texts it lies.
    // Null: the press belongs to the scene.
    Widget* touchTarget(Vec2 screenPoint);
    // True while a finger that began on the UI is down.
    bool touching() const { return static_cast<bool>(m_touched); }

    // Whether a tap in the middle of a widget would reach it, and nothing that lies above.
    bool reaches(const Widget* widget);
    // Taps there; false when the tap would reach another widget. For practice runs.
    bool tap(Widget* widget);

    // Runs the click: the innermost button's own work first, then the listeners of the widget and its ancestors.
    static void dispatchClick(Widget* widget, TouchEvent& event);
    // Plays the effects that buttons and transitions name. The game sets it, since it knows the player's volume.
    static std::function<void(const std::string& name)>& soundPlayer();
    // Components whose ensureBounds() runs in this frame's layout phase.
    static std::vector<Ref<Component>>& waitingForLayout();

    // Draws one widget alone, for pictures of components.
    static void drawAlone(Widget* widget, Canvas& canvas, const Affine& toPixels);

  private:
    Root();
    ~Root() override;
    void press(Vec2 point);
    void drag(Vec2 point);
    void release(Vec2 point);
    void input(const PointerEvent& event);
    void layout();
    void paint();
    Widget* hitTest(Vec2 point) override;
    // Whether it, or anything above it, does something with a tap.
    bool takesTaps(const Widget* hit) const;
    Widget* keeper(Widget* hit) const;
    float m_scale = 1;
    std::vector<Ref<Widget>> m_popups;
    Ref<Widget> m_touched;
    struct Touch;
    Touch* m_touch;
};

}  // namespace engine::ui
